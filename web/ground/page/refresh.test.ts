/*
 * Drives `watchForRefresh` on a fake clock, with bare event targets as page and document, while
 * visibility, connection and need are switched off in turn.
 */
import { expect, it, vi } from "vitest";
import { watchForRefresh } from "./refresh";

it("refreshes when the person comes back or each minute, never twice a second nor for nobody", () => {
  vi.useFakeTimers();
  const document = Object.assign(new EventTarget(), { visibilityState: "visible" });
  // Built once the fake timers are on, so the `setInterval` copied here obeys the fake clock.
  const page = Object.assign(new EventTarget(), { document, setInterval, clearInterval });
  let [isOnline, isWanted, count] = [true, true, 0];
  const stop = watchForRefresh(
    () => count++,
    () => isWanted,
    { page: page as unknown as Window, isOnline: () => isOnline },
  );
  const comeBack = () => {
    vi.advanceTimersByTime(1000);
    page.dispatchEvent(new Event("focus"));
    // No time has passed since the focus event, so a pair of events counts once.
    document.dispatchEvent(new Event("visibilitychange"));
    return count;
  };
  expect([comeBack(), comeBack()]).toEqual([1, 2]);
  document.visibilityState = "hidden";
  expect(comeBack()).toBe(2);
  document.visibilityState = "visible";
  isOnline = false;
  expect(comeBack()).toBe(2);
  [isOnline, isWanted] = [true, false];
  expect(comeBack()).toBe(2);
  isWanted = true;
  // Five `comeBack` calls took 5 s; this runs on to 65 s and meets one tick, at 60 s.
  vi.advanceTimersByTime(60_000);
  expect(count).toBe(3);
  stop();
  expect(comeBack()).toBe(3);
  vi.useRealTimers();
});
