/*
 * Runs the page loader on fake timers against a scripted client, to show that it keeps asking for
 * a film that is still processing.
 */
import { createRoot, createSignal } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import type { MediaItem } from "../client";
import { createMediaPageLoader } from "./page-loader";

afterEach(() => vi.useRealTimers());

it("plays a film that was opened from a list as soon as it is ready", async () => {
  vi.useFakeTimers();
  const film = {
    ...{ id: "film", mediaType: "video", title: "A", src: "/a", previewUrl: "/a", dominantColor: "#000000" },
    ...{ width: 4, height: 3, aspectRatio: 4 / 3, status: "processing" },
  } as MediaItem;
  // The answers in order. The failure in the middle must not end the asking.
  const told = [film, new TypeError("Failed to fetch"), { ...film, status: "ready" }];
  const image = async () => {
    const next = told.shift();
    if (next instanceof Error) throw next;
    return next;
  };
  const [id, open] = createSignal<string | null>(null);
  const cached = () => (id() ? film : undefined);
  const [loader, end] = createRoot((end) => [
    createMediaPageLoader({ image } as never, () => ({ id: "ada" }), id, cached),
    end,
  ]);
  open(film.id);
  // The wall's copy suffices at first, so the requests fall at 5, 10 and 15 seconds.
  await vi.advanceTimersByTimeAsync(20_000);
  // An empty list proves that all three answers were used.
  expect([loader.item()?.status, told]).toEqual(["ready", []]);
  end();
});
