/*
 * Drives the feed with a scripted client and fake timers, so that the delays after failures, the
 * dropping of known pictures and the end of loading show in the requests it made. The change
 * callback calls ensure, so one load leads to the next.
 */
import { afterEach, expect, it, vi } from "vitest";
import type { MediaItem } from "../client";
import { createSpaceFeed } from "./feed";

afterEach(() => void vi.useRealTimers());

it("waits longer after each failure, takes each picture once, and stops where nothing new comes", async () => {
  vi.useFakeTimers();
  const page = (from: number) =>
    Array.from(
      { length: 10 },
      (_, at) => ({ id: String(from + at), src: "/a", aspectRatio: 1 }) as MediaItem,
    );
  // Three failures, ten new pictures, five known and five new ones, then nothing new although
  // hasMore is true.
  const answers = [null, null, null, page(0), page(5), page(0)];
  const asked: unknown[] = [];
  const feed = createSpaceFeed(
    {
      async feed({ cursor, seed }) {
        asked.push([cursor, seed]);
        const items = answers.shift();
        if (!items) throw new Error("503");
        return { items, seed: 0.25, hasMore: true, nextCursor: `after ${asked.length}` };
      },
    },
    () => "ada",
    () => feed.ensure(),
  );
  feed.ensure();
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return asked.length;
  };
  // Retries fall due at 1000 ms and at 1000 + 2000 = 3000 ms, the next at 7000 ms.
  expect([await after(990), await after(20), await after(1980), await after(20)]).toEqual([1, 2, 2, 3]);
  expect([feed.failed(), feed.count()]).toEqual([true, 0]);
  await after(4000);
  expect([feed.failed(), feed.count(), feed.hasMore(), feed.loading()]).toEqual([false, 15, false, false]);
  expect(asked.slice(3)).toEqual([
    [null, null],
    ["after 4", 0.25],
    ["after 5", 0.25],
  ]);
});
