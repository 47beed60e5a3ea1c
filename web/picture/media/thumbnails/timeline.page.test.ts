/*
 * Draws waveforms and film strips onto offscreen canvases in a browser and judges them by the
 * pixels that come out. Peaks and pictures are made in the background while a drawing shows what
 * is there so far, so most tests draw or ask again inside `vi.waitFor` until the result is right.
 * Each test gets a new world with one scene and one clip, but the caches outlive a world and are
 * emptied in between.
 */
import type { AssetRecord } from "@document/sources";
import {
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { clearPeakCaches, drawAudioClipWaveform } from "../audio";
import { fixtureAsset, paintedNumber } from "../testing/fixtures";
import {
  clearThumbnailCaches,
  drawVideoClipThumbnails,
  pictureMoment,
  requestClipThumbnails,
  type ThumbnailRequest,
  thumbnailAt,
} from ".";

const WIDTH = 600;
let audio: AudioContext;
let world: EditorWorld;
let clip: number;

beforeEach(() => {
  audio = new AudioContext();
  world = createEditorWorld(crypto.randomUUID(), audio, createInertStore());
  const scene = createEntity(world);
  world.selection.scene = scene;
  // Two pixels a frame, so a clip of 300 frames fills `WIDTH` exactly.
  world.components.Timeline.resolution[scene] = 2;
  world.components.Timeline.scrollX[scene] = 0;
  clip = createEntity(world);
});
afterEach(async () => {
  await audio.close();
  clearPeakCaches();
  clearThumbnailCaches();
});

/**
 * Writes the computed times directly. Start and delay aren't touched; the strip takes missing ones
 * for 0.
 */
function spanClip(frames: number) {
  const { Computed } = world.components;
  Object.assign(Computed.end, { [clip]: frames });
  Object.assign(Computed.duration, { [clip]: frames });
}

/** For each pixel column, how many pixels the sound covers there. */
function drawnBars(asset: AssetRecord, rowHeight = 60): number[] {
  const canvas = new OffscreenCanvas(WIDTH, rowHeight);
  const ctx = canvas.getContext("2d", { willReadFrequently: true })!;
  drawAudioClipWaveform(world, { ctx, rowHeight, width: WIDTH }, clip, {
    asset,
    color: "#fff",
    offsetY: 0,
    padding: 0,
  });
  const { data } = ctx.getImageData(0, 0, WIDTH, rowHeight);
  return Array.from({ length: WIDTH }, (_, x) => {
    let covered = 0;
    // The fourth byte of a pixel is its opacity. The canvas is new and clear, so whatever is more
    // than half opaque was drawn by the waveform.
    for (let y = 0; y < rowHeight; y++) if (data[4 * (y * WIDTH + x) + 3]! > 127) covered++;
    return covered;
  });
}

test("a clip's waveform shows where its sound is, at its speed and trim", async () => {
  // Half a second of sound and half a second of silence in turns on either channel.
  const asset = await fixtureAsset("pulses.wav", {
    type: "AUDIO",
    duration: 10,
    sampleRate: 48_000,
    channels: 1,
  });
  spanClip(300);
  // 60 pixels a second: sound in the first half of each.
  const isLoud = (bars: number[], x: number) => bars[x]! > 10;
  await vi.waitFor(() => expect(isLoud(drawnBars(asset), 570)).toBe(true));
  const bars = drawnBars(asset);
  // Column 10 is 0.17 s and 70 is 1.17 s, both in sound; 50 and 110 are 0.83 s and 1.83 s, both in
  // silence.
  expect([10, 50, 70, 110].map((x) => isLoud(bars, x))).toEqual([true, false, true, false]);

  setComponent(world, clip, world.components.PlaybackRate, 2);
  setComponent(world, clip, world.components.Trim, { start: 30, end: 120 });
  await vi.waitFor(() => {
    const quick = drawnBars(asset);
    // At double speed a second of the source takes 30 columns, and the trim leaves its seconds 1
    // to 4, columns 30 to 120. Column 130 would be 4.33 s, in sound, so its silence proves the
    // trim.
    expect([20, 35, 50, 65, 115, 130].map((x) => quick[x]! > 0 && isLoud(quick, x))).toEqual([
      false,
      true,
      false,
      true,
      false,
      false,
    ]);
  });
});

test("another page that empties the store only delays the waveform", async () => {
  const asset = await fixtureAsset("pulses.wav", {
    type: "AUDIO",
    duration: 10,
    sampleRate: 48_000,
    channels: 1,
  });
  spanClip(300);
  const loud = () => expect(drawnBars(asset)[10]).toBeGreaterThan(10);
  await vi.waitFor(loud);
  const { openDB } = await import("idb");
  const store = await openDB("peak-cache-db", 1);
  await store.clear("data");
  store.close();
  world.components.Timeline.resolution[world.selection.scene!] = 3;
  // At three pixels a frame the first half second takes 45 columns, so the first 40 must be loud
  // without a gap.
  const loudAtNewZoom = () =>
    expect(
      drawnBars(asset)
        .slice(0, 40)
        .every((bar) => bar > 10),
    ).toBe(true);
  await vi.waitFor(loudAtNewZoom);
});

test("a sound that can't be read is not read again in every frame", async () => {
  const facts = { type: "AUDIO", duration: 10, sampleRate: 48_000, channels: 1 } as const;
  const asset = await fixtureAsset("pulses.wav", facts);
  const getFile = vi.fn(() => Promise.reject(new Error("lost")));
  asset.handle = { kind: "file", name: "lost.wav", getFile };
  spanClip(300);
  for (let frame = 0; frame < 10; frame++) {
    drawnBars(asset);
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  // Once, not merely at most once: the draws must have tried the file, then left it alone.
  expect(getFile).toHaveBeenCalledOnce();
});

test("a video clip shows its frames over its whole row, and only what is left of it", async () => {
  const asset = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
  spanClip(300);
  const draw = () => {
    const canvas = new OffscreenCanvas(WIDTH, 90);
    const ctx = canvas.getContext("2d", { willReadFrequently: true })!;
    drawVideoClipThumbnails(world, { ctx, rowHeight: 90, width: WIDTH }, clip, { asset, color: "#fff" });
    return canvas;
  };
  // Each picture is 160 pixels or 80 frames wide.
  const numberOf = (picture: number) => {
    // One picture wide, with the strip shifted left so that the wanted picture fills it. A strip
    // still empty reads as 0, so the first picture's number alone proves nothing.
    const cut = new OffscreenCanvas(160, 90);
    cut.getContext("2d")!.drawImage(draw(), -picture * 160, 0);
    return paintedNumber(cut);
  };
  const numbers = () => [0, 1, 2].map(numberOf);
  // Pictures lie 2.67 s apart, which gives steps of one second: 0, 2.67 and 5.33 s become 0, 3 and
  // 5 s, or frames 0, 90 and 150.
  await vi.waitFor(() => expect(numbers()).toEqual([0, 90, 150]), { interval: 100 });

  setComponent(world, clip, world.components.Trim, { start: 30, end: 300 });
  // Until the picture at 1 s is made, the nearest one, frame 0, stands in for it.
  await vi.waitFor(() => expect(numbers()[0]).toBeGreaterThanOrEqual(30), { interval: 100 });
  expect(numbers().slice(1)).toEqual([90, 150]);
});

test("pictures that were made for one clip serve another one, at any scale", async () => {
  const asset = await fixtureAsset("edited.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
  const size = { asset, width: 80, height: 45 };
  const fine = { ...size, clipId: 1, interval: 1, moments: [0, 1, 2, 3, 4, 5, 6, 7, 8, 9] };
  const shown = (request: ThumbnailRequest) =>
    request.moments.map((moment) => thumbnailAt(request, moment)?.timestamp.toFixed(1));
  const own = fine.moments.map((moment) => moment.toFixed(1));
  await vi.waitFor(() => {
    requestClipThumbnails(fine);
    expect(shown(fine)).toEqual(own);
  });
  // Never requested, so its pictures can only be those made for clip 1. The step here is 2 s,
  // which turns 4.5 s into 4 s.
  const coarse = {
    ...size,
    clipId: 2,
    interval: 4.5,
    moments: [0, 4.5].map((at) => pictureMoment(at, 4.5)),
  };
  expect(shown(coarse)).toEqual(["0.0", "4.0"]);
});

test("a film that can't be read to its end keeps no other film's pictures back", async () => {
  onTestFinished(() => void vi.useRealTimers());
  const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, duration: 10 });
  const handle = { ...film.handle, getFile: () => new Promise<File>(() => {}) };
  const size = { width: 80, height: 45, interval: 1, moments: [0] };
  const request = { ...size, clipId: 1, asset: film };
  // Must come before the first request, which starts its time limit at once; a real timer wouldn't
  // heed the advance below.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Asked first, so it is being made, and never ends, when the readable film joins the queue.
  requestClipThumbnails({ ...size, clipId: 2, asset: { ...film, id: "stuck", handle } });
  requestClipThumbnails(request);
  // Beyond the ten seconds that one film may hold up the others.
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(thumbnailAt(request, 0)).not.toBeNull());
});
