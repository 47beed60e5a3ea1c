/*
 * Tries the pool with fake time and a hand-made observer, and the film components with fixture
 * films in a browser. The pool's test needs no film: it logs what is selected and ended. The
 * others mount one component, poll until the film has got somewhere or has failed, and look at the
 * element or the alert. `page` holds what is mounted, so that it is disposed after the test.
 */
import "@ui/theme/theme.css";
import { show } from "@ui/kit/testing";
import { createSignal, Show } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import { page as browserPage, commands, userEvent } from "vitest/browser";
import type { MediaItem } from "../client/record";
import { createFilms } from "./films";
import { pickStartLevel } from "./hls";
import { createVideoPool } from "./pool";
import { LoopingVideoTile, WarmPreviewVideo } from "./surfaces";

let page: ReturnType<typeof show> | undefined;
afterEach(() => page?.dispose());
const film = (src: string, more = {}): MediaItem => ({
  ...{ id: src.slice(-20), mediaType: "video", title: "Film", src, previewUrl: src },
  ...{ width: 16, height: 9, aspectRatio: 16 / 9, dominantColor: "#000000" },
  ...more,
});
const video = () => document.querySelector("video");

it("lets a few films on screen play, and those that have left it end first", () => {
  vi.useFakeTimers();
  let tell!: IntersectionObserverCallback;
  const observer = { observe() {}, unobserve() {}, disconnect() {} } as unknown as IntersectionObserver;
  const observe = (callback: IntersectionObserverCallback) => {
    tell = callback;
    return observer;
  };
  const pool = createVideoPool(observe, 2, 100);
  const tiles = Array.from({ length: 5 }, () => document.createElement("i"));
  const log: string[] = [];
  const release = tiles.map((tile, at) => pool.watch(tile, (isOn) => log.push(`${isOn ? "+" : "-"}${at}`)));
  const see = (...seen: number[]) =>
    tell(
      tiles.map((target, at) => {
        const isIntersecting = seen.includes(at);
        return { target, isIntersecting, intersectionRatio: Number(isIntersecting) } as never;
      }),
      observer,
    );
  // Empties the log as it reads it, so an expectation sees just what its own step caused.
  const after = (act: () => void, ms = 100) => {
    act();
    vi.advanceTimersByTime(ms);
    return log.splice(0).join(" ");
  };
  expect(after(() => see(1, 2, 3), 50)).toBe("");
  // Film 3 has rested as long, but the limit of two is reached.
  expect(after(() => {})).toBe("+1 +2");
  pool.moved();
  expect(after(() => see(2, 3, 4), 50)).toBe("-1");
  pool.moved();
  // The second move starts the rest again: after 60 milliseconds nothing begins, after 100 film 3
  // does. Film 2 has played all along and keeps its place.
  expect([after(() => {}, 60), after(() => {})]).toEqual(["", "+3"]);
  expect(after(() => release[2]!())).toBe("-2 +4");
  expect(after(() => pool.enable(false))).toBe("-3 -4");
  // Enabling counts as a new arrival, so both rest their 100 milliseconds again.
  expect(after(() => pool.enable(true))).toBe("+3 +4");
  expect(after(() => pool.dispose())).toBe("-3 -4");
  vi.useRealTimers();
});

it("goes on where a film was when it comes back", async () => {
  const item = film(await commands.fixtureAddress("frames.webm"));
  const [isThere, setThere] = createSignal(true);
  const Tile = () => {
    // Made outside `Show`, so what it remembers outlives the first element.
    const films = createFilms();
    return (
      <Show when={isThere()}>
        <WarmPreviewVideo item={item} films={films} />
      </Show>
    );
  };
  page = show(() => <Tile />);
  await expect.poll(() => video()!.currentTime).toBeGreaterThan(0.5);
  const before = video()!;
  const { currentTime } = before;
  setThere(false);
  expect([before.paused, before.getAttribute("src")]).toEqual([true, null]);
  setThere(true);
  await expect.poll(() => video()!.currentTime).toBeGreaterThanOrEqual(currentTime);
});

it("plays a playlist through the library, whatever the browser says of itself", async () => {
  const item = film(await commands.fixtureAddress("film.m3u8"), { streamUid: "stream" });
  page = show(() => <LoopingVideoTile item={item} width={320} films={createFilms()} />);
  await expect.poll(() => video()!.currentTime).toBeGreaterThan(0.2);
  // The library feeds the element through a media source; by itself the browser would keep the
  // playlist's address here.
  expect(video()!.src).toMatch(/^blob:/);
  // At nine tenths, a place of 300 by 600 needs 270 by 540, for which 360 by 640 is enough.
  // Neither level fills 2000 by 4000, so the largest is taken. Both answers have index 1 in their
  // lists.
  expect([
    pickStartLevel(
      [
        { width: 720, height: 1280 },
        { width: 360, height: 640 },
      ],
      300,
      600,
    ),
    pickStartLevel(
      [
        { width: 360, height: 640 },
        { width: 720, height: 1280 },
      ],
      2000,
      4000,
    ),
    pickStartLevel([], 1, 1),
  ]).toEqual([1, 1, -1]);
});

it("is wound on its line and by keys", async () => {
  const item = film(await commands.fixtureAddress("frames.webm"));
  page = show(() => <LoopingVideoTile item={item} width={320} films={createFilms()} />);
  const line = browserPage.getByLabelText("Position in the video");
  // Three quarters of a tile 320 wide. The press also focuses the line, from where the later key
  // reaches the tile's handler.
  await userEvent.click(line, { position: { x: 240, y: 10 } });
  await expect.poll(() => video()!.currentTime).toBeGreaterThan(7);
  video()!.pause();
  const { currentTime } = video()!;
  await userEvent.keyboard("{ArrowLeft}");
  // 5 seconds back brings the sum to 0, as in 2.5 - 7.5 + 5.
  await expect.poll(() => Math.abs(video()!.currentTime - currentTime + 5)).toBeLessThan(0.5);
});

it("says when a film can’t be played", async () => {
  const item = film("/none.webm");
  page = show(() => <LoopingVideoTile item={item} width={320} films={createFilms()} />);
  const told = () => document.querySelector("[role=alert]")?.textContent;
  await expect.poll(told).toMatch(/^Could not play this video. Try again./);
});
