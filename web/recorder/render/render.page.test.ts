/*
 * Renders one edited take in two ways and compares the pixels at three moments. The first way is
 * renderTake, whose canvases are caught as they are turned into video frames; the second mounts
 * the template on a stage and encodes images from it. Both get the same edit, so a difference
 * means that the film no longer looks like the project.
 */
import { createImageEncoder } from "@canvas/offline";
import { createStage } from "@canvas/offline/testing";
import { fixtureAsset } from "@picture/media/testing/fixtures";
import { createRecordingEdit } from "@templates/families/recording/edit";
import { screenrec01 } from "@templates/families/recording/family";
import { decodeCursorTrack, encodeCursorTrack } from "@templates/families/recording/pointer-track";
import type { ZoomRegion } from "@templates/families/recording/zoom";
import { mountTemplatePreset } from "@templates/programs";
import { expect, test, vi } from "vitest";
import { studioLook } from "../delivery/studio";
import { renderTake } from "./render-take";

const FILM = { width: 320, height: 180 };
/**
 * At 30 frames a second these lie at 333, 2500 and 4333 ms: before the zooms, within the first,
 * and within the second, which is tilted.
 */
const FRAMES = [10, 75, 130];

test("a take is drawn as its project shows it", async () => {
  const film = await fixtureAsset("frames.mp4", { ...FILM, frameRate: 30, duration: 10 });
  const at = (timeMs: number, cx: number, cy: number) => ({ timeMs, cx, cy });
  const zoom: ZoomRegion = {
    id: "a",
    startMs: 2000,
    endMs: 4000,
    depth: 3,
    focus: { cx: 0.3, cy: 0.6 },
    focusMode: "manual",
    source: "manual",
    tilt: "none",
  };
  const fresh = createRecordingEdit({
    ...FILM,
    id: "recording",
    name: "Recording",
    durationMs: 5000,
    hasAudio: false,
    mimeType: "video/mp4",
    recordedAt: 0,
    // As exactly as projects keep it.
    cursor: decodeCursorTrack(encodeCursorTrack([at(0, 0.2, 0.2), at(2500, 0.5, 0.7), at(5000, 0.8, 0.3)])),
  });
  const background = { kind: "color" as const, color: "#ffcc88" };
  const edit = {
    ...fresh,
    // The screen's sides lie between pixels, and what shines through its edges differs from it.
    frame: { ...fresh.frame, padding: 0.333, background },
    zooms: [zoom, { ...zoom, id: "b", startMs: 4050, endMs: 5000, tilt: "iso" as const }],
  };

  /** By their time in microseconds. */
  const drawn = new Map<number, ImageData>();
  // Copies the pixels of each canvas that becomes a video frame, before the encoder can change
  // them. Frames made from anything else, such as decoded ones, are built as usual and not kept.
  const construct = (frame: typeof VideoFrame, [source, init]: [OffscreenCanvas, VideoFrameInit]) => {
    if (source instanceof OffscreenCanvas) {
      drawn.set(init.timestamp!, source.getContext("2d")!.getImageData(0, 0, source.width, source.height));
    }
    return new frame(source, init);
  };
  // A proxy, so that static members and instanceof go on working while only the constructor is
  // watched.
  vi.stubGlobal("VideoFrame", new Proxy(VideoFrame, { construct }));
  await renderTake(edit, await film.handle!.getFile(), {
    id: "drawntwice",
    signal: new AbortController().signal,
    background: null,
    onProgress() {},
  });
  // Undone before the stage draws, so that the map holds pictures of the film alone.
  vi.unstubAllGlobals();

  const { world } = await createStage();
  world.assets.set(film.id, film);
  const look = studioLook(edit, { ...FILM, durationMs: 5000 });
  const preset = {
    slug: "screen-recording",
    name: "Recording",
    params: {
      ...screenrec01.defaults,
      ...look.params,
      background: "custom",
      backgroundColor: background.color,
    },
  };
  const frame = await mountTemplatePreset(world, screenrec01, preset, {
    images: [film.id],
    size: look.frame,
  });
  const encoder = await createImageEncoder(world, { eid: frame, frames: FRAMES, blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  for (const [index, { blob }] of result.data.entries()) {
    // The same rounding as where the film's frames get their time, or the key would miss: frame 10
    // is 333,333 microseconds.
    const own = drawn.get(Math.round((FRAMES[index]! / 30) * 1e6))!;
    const shown = await createImageBitmap(blob!);
    // The bytes are compared by their place, which means something only at equal sizes.
    expect([shown.width, shown.height]).toEqual([own.width, own.height]);
    const context = new OffscreenCanvas(own.width, own.height).getContext("2d")!;
    context.drawImage(shown, 0, 0);
    const { data } = context.getImageData(0, 0, own.width, own.height);
    // The largest difference of any colour or alpha byte, not an average, so one wrong spot is
    // enough to fail. Up to 2 of 255 is let through as rounding.
    const off = data.reduce((most, value, place) => Math.max(most, Math.abs(value - own.data[place]!)), 0);
    expect(off, `frame ${FRAMES[index]}`).toBeLessThanOrEqual(2);
  }
});
