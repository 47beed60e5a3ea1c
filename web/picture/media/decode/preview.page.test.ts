/*
 * Runs the preview and export sources on real fixture films in a browser page. Most films carry
 * their frame number painted into the picture, so a test seeks, reads the number back from the
 * bitmap and compares it. Previews answer at once with whatever they have, so tests poll until the
 * right frame appears; where a test reads without polling, the immediate answer is the point.
 * Exports are awaited and must be exact straight away. Sources put into `open` are disposed after
 * each test, so that decoders don't pile up.
 */
import { loadPrimaryVideoTrack } from "@document/sources";
import { afterEach, describe, expect, test, vi } from "vitest";
import { fixtureAsset, paintedNumber, pixelAt } from "../testing/fixtures";
import { FrameCacheAtlas } from "./atlas";
import { VideoExportSource } from "./export";
import { FilmCanvas } from "./film-canvas";
import { filmPictures, holdFilmPictures } from "./film-pictures";
import { FilmSeeker } from "./film-seeker";
import { FrameTimes } from "./frame-times";
import { VideoPreviewSource } from "./preview";

/**
 * 300 frames in all, so 299 is the last one that can be sought.
 */
const film = { width: 320, height: 180, frameRate: 30, duration: 10 };
const open: { dispose(): void }[] = [];

async function preview(name: string, fields = {}) {
  const source = new VideoPreviewSource(await fixtureAsset(name, { ...film, ...fields }));
  open.push(source);
  await source.initialized;
  return source;
}

afterEach(() => {
  // `splice(0)` empties the list while handing it over, so the next test starts with none.
  for (const source of open.splice(0)) source.dispose();
});

const shows = (source: VideoPreviewSource, frame: number) =>
  vi.waitFor(() => expect(paintedNumber(source.toBitmap())).toBe(frame), { interval: 30 });

test("a film whose file has come is read, also while somebody still reads what was there before", async () => {
  const whole = await fixtureAsset("frames.mp4", film);
  // A file that never arrives. The first load is therefore not awaited; the second must not be
  // made to wait for it.
  const noFile = { getFile: () => new Promise<File>(() => {}) } as unknown as typeof whole.handle;
  void loadPrimaryVideoTrack({ ...whole, handle: noFile, velkGap: { reason: "pending" } });
  expect(await loadPrimaryVideoTrack(whole)).not.toBeNull();
});

describe("the picture at the playhead", () => {
  test.each([
    { name: "frames.webm", sought: [150, 149, 299] },
    { name: "frames.mp4", sought: [150, 100, 298, 299, 0] },
  ])("of $name is the frame sought, wherever the playhead goes", async ({ name, sought }) => {
    const source = await preview(name);
    // The lists hold a single step back (150 to 149), long jumps both ways and the ends of the
    // film.
    for (const frame of sought) {
      source.seekTo(frame, 30);
      await shows(source, frame);
    }
  });

  test("follows playback without gaps", async () => {
    const source = await preview("frames.mp4");
    source.seekTo(60, 30);
    await shows(source, 60);
    // Spied on only after frame 60 is shown, since the first seek may well drain the queue.
    const drain = vi.spyOn(source.queue, "drain");
    for (let frame = 61; frame < 120; frame++) {
      source.seekTo(frame, 30);
      // A picture may trail by two frames. No readable number counts as −99, which is late for
      // every frame here.
      const isLate = () => Math.abs((paintedNumber(source.toBitmap()) ?? -99) - frame) > 2;
      await vi.waitFor(() => expect(isLate()).toBe(false), { interval: 5 });
    }
    // The decoder reads on. Starting it anew from a key frame would stop the picture.
    expect(drain).not.toHaveBeenCalled();
  });

  test("is a key frame while scrubbing and the exact one after the pointer rests", async () => {
    const source = await preview("frames.mp4");
    source.seekTo(10, 30);
    await shows(source, 10);
    // Back and forth behind the key frame at 180, never resting.
    const scrub = () => {
      // Polling calls this every 40 ms, so the seeks themselves keep the pointer moving. Once
      // polling ends, the rest begins and the exact frame has to follow.
      for (const frame of [190, 220]) source.seekTo(frame, 30);
      return paintedNumber(source.toBitmap());
    };
    await vi.waitFor(() => expect(scrub()).toBe(180), { interval: 40 });
    await shows(source, source.currentFrame);
  });

  test("while scrubbing is a key frame as soon as that is decoded", async () => {
    // Tiles of 16 pixels match the 4 × 4 picture below. No decoder takes part: the test calls
    // `frameCallback` itself.
    const cache = new FrameCacheAtlas({ pixels: 16, count: 30 });
    const screen = new FilmCanvas();
    const seeker = new FilmSeeker(new FrameTimes(30), cache, screen);
    // As a graphics card or a film with transparency gives them: small at once.
    const picture = await createImageBitmap(new ImageData(4, 4));
    const decode = (frame: number) => seeker.frameCallback(picture, frame, null);
    seeker.showFrame(10);
    decode(10);
    screen.show(cache.findTile(10)!);
    // Reset by hand, so that a dirty screen at the end can only come from frame 180.
    screen.isDirty = false;
    seeker.pendingScrub.add(180);
    decode(180);
    cache.dispose();
    expect([seeker.displayFrame, screen.isDirty]).toEqual([180, true]);
  });

  test("never stands for frames that a broken-off reading left out", async () => {
    const source = await preview("frames.mp4");
    const stretched = new Set<number>();
    for (let i = 0; i < 40; i++) {
      // Long jumps in quick succession: each takes the decoder away from the last.
      source.seekTo(i % 2 ? 20 + i : 130 + 3 * i, 30);
      await new Promise((done) => setTimeout(done, 15 + 7 * (i % 20)));
      // A tile whose `lastFrame` lies beyond its own frame stands for several frames. In this film
      // each frame has its own number, so that would show a wrong one.
      for (const tile of source.cache.tiles)
        if (tile.lastFrame > tile.frameIndex) stretched.add(tile.frameIndex);
    }
    expect([...stretched]).toEqual([]);
  });

  test("of a recording that skips unchanged frames is the last one before the playhead", async () => {
    const source = await preview("screen.mp4", { frameRate: 60 });
    // Recorded are the first 20 frames of each 120 and the multiples of 47. Sought 100 thus gives
    // 94, 93 gives 47, 500 gives 499 and 599 gives 564.
    const recorded = Array.from({ length: 600 }, (_, n) => n).filter((n) => n % 120 < 20 || n % 47 === 0);
    for (const frame of [10, 100, 93, 500, 599]) {
      source.seekTo(frame, 60);
      await shows(source, recorded.findLast((n) => n <= frame)!);
    }
  });
});

test("a film filmed upright stands upright", async () => {
  const source = await preview("rotated.mp4", { width: 180, height: 320 });
  source.seekTo(1, 30);
  // The only set bit was on the left and is now at the top.
  await vi.waitFor(() => expect(pixelAt(source.toBitmap()!, 0.5, 0.02)[0]).toBeGreaterThan(127));
  expect(source.toBitmap()).toMatchObject({ width: 180, height: 320 });
  expect(pixelAt(source.toBitmap()!, 0.02, 0.5)[0]).toBeLessThan(127);
});

test("transparent parts stay transparent", async () => {
  const source = await preview("alpha.webm", { width: 160, height: 90, duration: 2 });
  source.seekTo(20, 30);
  await vi.waitFor(() => expect(source.toBitmap()).not.toBeNull());
  const [red, , , opaque] = pixelAt(source.toBitmap()!, 0.25, 0.5);
  expect(red).toBeGreaterThan(200);
  expect(opaque).toBeGreaterThan(250);
  // The left half is opaque red and the right half clear; the fourth value is the opacity. The
  // small pictures for lists must keep the same split.
  expect(pixelAt(source.toBitmap()!, 0.75, 0.5)[3]).toBeLessThan(5);
  const track = await loadPrimaryVideoTrack(source.asset);
  for await (const { canvas } of filmPictures(track!, { width: 80, height: 45 }, [0, 1]))
    expect([0.25, 0.75].map((x) => pixelAt(canvas as OffscreenCanvas, x, 0.5)[3]! > 127)).toEqual([
      true,
      false,
    ]);
});

test("a copy shows what the other layer has of the film while its own decoder gets ready", async () => {
  const source = await preview("frames.mp4");
  source.seekTo(150, 30);
  await shows(source, 150);
  const copy = new VideoPreviewSource(source.asset);
  open.push(copy);
  copy.seekTo(150, 30);
  // Read without polling and before the copy is initialized, so the picture can't come from a
  // decoder of its own.
  expect(paintedNumber(copy.toBitmap())).toBe(150);
  await copy.initialized;
  copy.seekTo(170, 30);
  await shows(copy, 170);
});

test("a film begins with the nearest of the small pictures that were made of it", async () => {
  const asset = await fixtureAsset("frames.mp4", film);
  const track = await loadPrimaryVideoTrack(asset);
  // The empty loop runs the generator to its end, which makes the pictures at 0, 5 and 9 seconds:
  // frames 0, 150 and 270.
  for await (const _ of filmPictures(track!, film, [0, 5, 9]));
  const source = new VideoPreviewSource(asset);
  open.push(source);
  await source.initialized;
  source.seekTo(170, 30);
  // Frame 170 is 20 away from 150 and 100 away from 270. Polling here would hide a film that
  // begins empty.
  expect(paintedNumber(source.toBitmap())).toBe(150);
  await shows(source, 170);
});

test("pictures for lists wait while they are held, but not what is shown", async () => {
  const track = await loadPrimaryVideoTrack(await fixtureAsset("frames.webm", film));
  const letCome = holdFilmPictures();
  // The list film is VP9 and the shown one is not, so the codec tells whose decoder was
  // configured.
  const opened = vi.spyOn(VideoDecoder.prototype, "configure");
  let isMade = false;
  // A generator does nothing until `next` is called; the flag records whether it got past the
  // hold.
  const made = filmPictures(track!, film, [5])
    .next()
    .then(() => {
      isMade = true;
    });
  const source = await preview("frames.mp4");
  source.seekTo(150, 30);
  await shows(source, 150);
  expect(isMade).toBe(false);
  expect(opened.mock.calls.map(([{ codec }]) => codec.slice(0, 4))).not.toContain("vp09");
  letCome();
  await made;
});

test("copies at the same time share one decoder, and go their own ways", async () => {
  const source = await preview("frames.mp4");
  const copy = new VideoPreviewSource(source.asset);
  open.push(copy);
  await copy.initialized;
  const seek = (frame: number, ofCopy = frame) => {
    source.seekTo(frame, 30);
    copy.seekTo(ofCopy, 30);
  };
  seek(40);
  await shows(copy, 40);
  // Both show frame 40, but only the first has a living queue. The seeks to 42 and 44 then check
  // that sharing doesn't tie the copies to one time.
  expect([source, copy].map(({ queue }) => queue.isAlive)).toEqual([true, false]);
  seek(42, 44);
  await shows(copy, 44);
  await shows(source, 42);
  seek(60);
  // Disposed right after the seek, so the copy has to reach frame 60 without the source it shared
  // with.
  source.dispose();
  await shows(copy, 60);
});

test("many copies at different times each show their own frame, also after they played and jumped", async () => {
  const { asset } = await preview("frames.mp4");
  const copies = Array.from({ length: 12 }, () => new VideoPreviewSource(asset));
  open.push(...copies);
  await Promise.all(copies.map(({ initialized }) => initialized));
  const seek = (from: number) => {
    // Copies stand 20 frames apart: from 70 they reach 290, still inside the 300 frames.
    for (const [i, copy] of copies.entries()) copy.seekTo(from + 20 * i, 30);
  };
  const show = async (from: number) => {
    for (const [i, copy] of copies.entries()) await shows(copy, from + 20 * i);
  };
  seek(5);
  await show(5);
  for (let frame = 6; frame < 40; frame++) {
    seek(frame);
    await new Promise((done) => setTimeout(done, 16));
    // Reads the bitmaps as a drawing loop would; the frames in between may be late and aren't
    // checked.
    for (const copy of copies) copy.toBitmap();
  }
  await show(39);
  seek(70);
  await show(70);
}, 30_000);

test("many films hold fewer pictures each, also those that were there before", () => {
  // Each is allowed 30 pictures, 480 in all. Both bounds matter: the upper one shows that the
  // early atlases shrank too, the lower one that none was starved.
  const films = Array.from({ length: 16 }, () => new FrameCacheAtlas({ pixels: 1280 * 720, count: 30 }));
  for (const film of films)
    for (let frame = 0; frame < 30; frame++) film.insert(new OffscreenCanvas(4, 4), frame);
  const held = films.map((film) => film.velkTileCount());
  for (const film of films) film.dispose();
  expect(Math.max(...held)).toBeLessThan(15);
  expect(Math.min(...held)).toBeGreaterThan(8);
});

test("ten quiet seconds free the decoder and keep the picture", async () => {
  const source = await preview("frames.webm");
  source.seekTo(33, 30);
  await shows(source, 33);
  // Faked only after frame 33 was shown, as decoding needs real time. The seek comes afterwards,
  // so the rest timer it sets runs on the fake clock.
  vi.useFakeTimers();
  try {
    source.seekTo(34, 30);
    vi.advanceTimersByTime(10_000);
  } finally {
    // Must happen even on failure, or later waits in real time would never end.
    vi.useRealTimers();
  }
  expect(source.mode).toBe("idle");
  // The cache is empty, yet frame 33 can still be read below, so the shown picture doesn't depend
  // on the tiles.
  expect(source.cache.velkTileCount()).toBe(0);
  expect(source.queue.decoder).toBeNull();
  // Beside the playhead it rests on, however often it is brought there.
  source.seekTo(34, 30);
  expect(source.mode).toBe("idle");
  expect(paintedNumber(source.toBitmap())).toBe(33);
  await shows(source, 34);
});

test("export gives each frame exactly, forwards and back", async () => {
  const source = new VideoExportSource(await fixtureAsset("frames.mp4", film));
  open.push(source);
  // Read directly after the awaited seek: an export has no second chance to correct a frame.
  for (const frame of [0, 1, 2, 50, 49, 299]) {
    await source.seekTo(frame, 30);
    expect(paintedNumber(source.toBitmap())).toBe(frame);
  }
});

test("export gives a recorded window each of its sizes", async () => {
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d")!;
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: "video/webm;codecs=vp8" });
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  const show = async (width: number, height: number) => {
    Object.assign(canvas, { width, height });
    for (let step = 0; step < 15; step++) {
      // The colour changes at each step because a canvas stream only delivers a frame when
      // something was painted.
      context.fillStyle = `rgb(${16 * step} 0 0)`;
      context.fillRect(0, 0, width, height);
      await new Promise((next) => setTimeout(next, 33));
    }
  };
  context.fillRect(0, 0, 1, 1);
  Object.assign(canvas, { width: 320, height: 180 });
  recorder.start();
  await show(320, 180);
  await show(180, 320);
  // Listened for before stopping. The recorder hands over its last data before the stop event, so
  // `pieces` is complete after the wait.
  const stopped = new Promise((done) => recorder.addEventListener("stop", done));
  recorder.stop();
  await stopped;
  const file = new File(pieces, "window.webm");
  const asset = await fixtureAsset("frames.webm", film);
  const source = new VideoExportSource({ ...asset, handle: { ...asset.handle, getFile: async () => file } });
  open.push(source);
  const sizes: string[] = [];
  // Each size lasts 15 steps of 33 ms, about 15 frames at 30 a second, so frame 2 falls into the
  // first and frame 26 into the second.
  for (const frame of [2, 26]) {
    await source.seekTo(frame, 30);
    sizes.push(`${source.canvas.width} × ${source.canvas.height}`);
  }
  expect(sizes).toEqual(["320 × 180", "180 × 320"]);
});

test("an export that is left while it reads on lets go of what it reads", async () => {
  const source = new VideoExportSource(await fixtureAsset("screen.mp4", { ...film, frameRate: 60 }));
  await source.seekTo(19, 60);
  const iterator = source.iterator!;
  // Bound before the spy takes its place, so the replacement reaches the real reading.
  const next = iterator.next.bind(iterator);
  vi.spyOn(iterator, "next").mockImplementationOnce(() => {
    const reading = next();
    // Disposed while the read is under way. After frame 19 the film's next is 47, beyond the 30
    // sought, so it would be kept in `next` if the source were still open.
    source.dispose();
    return reading;
  });
  // The next frame comes much later, and would wait for its turn.
  await source.seekTo(30, 60);
  expect(source).toMatchObject({ next: [] });
});
