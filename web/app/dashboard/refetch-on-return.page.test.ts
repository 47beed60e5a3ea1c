/*
 * Runs `useRefetchOnReturn` on a faked clock and counts the calls to its `refetch`. `watch` hands
 * out one list with a state object the tests change by hand; as the mock fetches nothing, a test
 * reports each outcome itself through `list.settled`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RefetchState, useRefetchOnReturn } from "./refetch-on-return";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function watch(offline: boolean) {
  const state: RefetchState = { loading: false, offline };
  const refetch = vi.fn();
  const list = useRefetchOnReturn(refetch, () => state);
  const countAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return refetch.mock.calls.length;
  };
  return { state, list, countAfter };
}

test("a list that can't be had is asked for again, less and less often, and at once when the person returns", () => {
  const { state, list, countAfter } = watch(true);
  list.settled(true);
  expect([countAfter(1999), countAfter(1)]).toEqual([0, 1]);
  list.settled(true);
  expect([countAfter(4999), countAfter(1)]).toEqual([1, 2]);
  list.settled(true);
  vi.advanceTimersByTime(1000);
  dispatchEvent(new Event("focus"));
  expect(countAfter(0)).toBe(3);
  list.settled(true);
  // The focus above cleared the 15 s wait and set the steps back to the start, so this failure is
  // retried after 2 s.
  expect(countAfter(2000)).toBe(4);
  state.offline = false;
  list.settled(false);
  expect(countAfter(120_000)).toBe(4);
  list.dispose();
});

test("a good list is fetched again on a return after a minute, and never once it is gone", () => {
  const { list, countAfter } = watch(false);
  vi.advanceTimersByTime(59_000);
  dispatchEvent(new Event("focus"));
  expect(countAfter(1000)).toBe(0);
  dispatchEvent(new Event("focus"));
  // Focus fetched at 60 s, and this event follows 0 ms later, inside the 1 s gap, so the count
  // stays at 1.
  dispatchEvent(new Event("online"));
  expect(countAfter(0)).toBe(1);
  list.dispose();
  vi.advanceTimersByTime(120_000);
  dispatchEvent(new Event("focus"));
  expect(countAfter(0)).toBe(1);
});
