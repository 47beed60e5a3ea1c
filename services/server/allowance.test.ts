import { expect, it, vi } from "vitest";
import { Allowances } from "./allowance";

it("says how long somebody has to wait who takes too much, and nobody else", () => {
  vi.useFakeTimers();
  const allowances = new Allowances({ atOnce: 10, aSecond: 2 });
  expect(allowances.take("mallory", 10)).toBe(0);
  expect(allowances.take("mallory", 4)).toBe(2000);
  expect(allowances.take("ada", 1)).toBe(0);
  vi.advanceTimersByTime(3000);
  expect(allowances.take("mallory", 1)).toBe(0);
  // However long somebody was away, there is no more than at first.
  vi.advanceTimersByTime(60_000);
  expect(allowances.take("mallory", 12)).toBe(1000);
  vi.useRealTimers();
});
