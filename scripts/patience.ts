import { inject, vi } from "vitest";

declare module "vitest" {
  interface ProvidedContext {
    patienceMs: number;
  }
}

/**
 * What a test waits for comes when the machine gets round to it. Vitest gives it a second, which would measure the
 * machine: only what never comes may end a test.
 */
const PATIENCE_MS = inject("patienceMs");

const { waitFor, waitUntil } = vi;
const patient = (options: number | { timeout?: number; interval?: number } = {}) =>
  typeof options === "number" ? options : { timeout: PATIENCE_MS, ...options };
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
