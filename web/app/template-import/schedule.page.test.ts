/*
 * Checks with faked timers that the search for saved templates waits until one person has stayed
 * signed in long enough.
 */
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, test, vi } from "vitest";
import { installTemplateImport } from "./schedule";

afterEach(() => {
  signInHere(null);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("looks for saved templates once somebody has stayed, and only for them", async () => {
  const askers: unknown[] = [];
  fakeService({
    "POST /backend/data": ({ init }) => {
      askers.push((init.headers as Record<string, string>).Authorization);
      return { data: [] };
    },
  });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  installTemplateImport();
  signInHere("ada");
  // Just short of the 4000 ms delay, so Ada's import must never ask.
  vi.advanceTimersByTime(3900);
  signInHere("bea");
  vi.advanceTimersByTime(3900);
  // A renewed sign-in is nobody new.
  signInHere("bea", { accessToken: "another token of bea" });
  // Bea's timer, started at her first sign-in, runs out here and asks once, with the renewed
  // token.
  vi.advanceTimersByTime(4000);
  vi.useRealTimers();
  await expect.poll(() => askers).toEqual(["Bearer another token of bea"]);
});
