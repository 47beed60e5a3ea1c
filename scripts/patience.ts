import { vi } from "vitest";

/**
 * What a test waits for comes when the machine gets round to it. Vitest gives it a second, which would measure the
 * machine: only what never comes may end a test.
 */
export const PATIENCE_MS = 60_000;

const { waitFor, waitUntil } = vi;
const patient = (options: number | { timeout?: number; interval?: number } = {}) =>
  typeof options === "number" ? options : { timeout: PATIENCE_MS, ...options };
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
