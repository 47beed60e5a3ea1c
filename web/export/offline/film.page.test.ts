/*
 * Runs whole exports in a browser and checks what comes out of them. The tests build small scenes
 * on a fresh stage, export them, and read the encoded file back with mediabunny or Web Audio, or
 * catch the drawn pictures through a sink of their own. Lengths, cuts and keyframes count in
 * frames of 1/30 s, whatever rate the film has. Tests of failing and cancelling mostly look at the
 * bare result of a run; the others go through a helper that throws unless the export succeeds.
 */
import { createImageEncoder } from "@canvas/offline";
import {
  addAsset,
  addClip,
  addScene,
  animate,
  createStage,
  type Stage,
  toneFile,
} from "@canvas/offline/testing";
import type { AssetRecord, StoredFileHandle } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  PaintKind,
  setComponent,
} from "@document/world/core";
import {
  addShaderEffect,
  addShaderPaint,
  defaultEffectParams,
  findLayerEffect,
  getEffectByKey,
  setShaderParamKeyAtPlayhead,
  writeEffectParams,
} from "@picture/effects";
import { fixtureAsset, paintedNumber } from "@picture/media/testing/fixtures";
import { FAMILIES } from "@templates/families/index";
import { mountTemplatePreset } from "@templates/programs";
import { ALL_FORMATS, BlobSource, CanvasSink, Input } from "mediabunny";
import { expect, onTestFinished, test, vi } from "vitest";
import {
  type ExportProgressSample,
  type ExportResult,
  exportSceneVideo,
  type FrameSink,
  type SceneExportOptions,
} from ".";
import { sceneGround } from "./range";

type World = Stage["world"];

/**
 * An export takes two steps: preparing the job, then rendering it. A failure in preparing rejects
 * here, while one that render() reports comes back as a result, so callers have to reckon with
 * both.
 */
async function run(world: World, options: SceneExportOptions): Promise<ExportResult> {
  return (await exportSceneVideo(world, options)).render();
}
async function film(world: World, options: SceneExportOptions): Promise<Blob> {
  const result = await run(world, options);
  // The export's own error is thrown on, so that tests can look for its message. A cancelled
  // export carries none, and its type becomes the message.
  if (result.type !== "success") throw result.type === "error" ? result.error : new Error(result.type);
  // The cast suits only exports without a target: with one, the film goes to that file and the
  // data is null.
  return result.data as Blob;
}

/** Every frame's colours at some points, as they come out of the renderer. */
async function frames(world: World, options: SceneExportOptions, points: [number, number][]) {
  // One entry a picture, with the points in the order given: two blue points give "0,0,255
  // 0,0,255". The points are pixels of the film, not units of the scene, and alpha is dropped.
  const seen: string[] = [];
  const sink: FrameSink = {
    start() {},
    add(context) {
      const colours = points.map(([x, y]) =>
        [...context.getImageData(x, y, 1, 1).data.subarray(0, 3)].join(),
      );
      seen.push(colours.join(" "));
    },
    finish: () => seen,
    cancel() {},
  };
  // Comes last in the object so that it wins over a sink in the options. No lossy codec stands
  // between here, which is why callers can compare colours exactly.
  await film(world, { ...options, velkFrameSink: sink });
  return seen;
}

test("a film shows at each time what the canvas shows, at twice the frame rate", async () => {
  const { world } = await createStage();
  // The scene lies away from the canvas's origin, and its film must not be shifted by that: the
  // points below count from the scene's own corner.
  const scene = addScene(world, { x: 500, y: 40, fill: 0xffffff, length: 30 });
  const square = addClip(world, scene, { width: 100, height: 100, y: 100, fill: 0xff0000 }, 0, 30);
  // 540 in 30 frames is 18 a frame, so frame 15, at 0.5 s, has the square at 270.
  animate(world, square, "position.x", { 0: 0, 30: 540 });
  const input = new Input({
    formats: ALL_FORMATS,
    source: new BlobSource(await film(world, { scene, video: { fps: 60, resolution: 360 } })),
  });
  const track = (await input.getPrimaryVideoTrack())!;
  const { packetCount } = await track.computePacketStats();
  expect([await track.getDisplayWidth(), await track.getDisplayHeight(), packetCount]).toEqual([
    640, 360, 60,
  ]);
  expect((await input.getMetadataTags()).comment).toMatch(/^Made with Velk v\d/);
  const { canvas } = (await new CanvasSink(track).getCanvas(0.5))!;
  const copy = new OffscreenCanvas(640, 360);
  const context = copy.getContext("2d")!;
  context.drawImage(canvas, 0, 0);
  // Half-way, the square begins at 270.
  const green = [266, 274, 366, 374].map((x) => context.getImageData(x, 150, 1, 1).data[1]! > 127);
  // The square is 100 wide and covers 270 to 370, so the points lie 4 pixels outside and inside of
  // both edges. White has green in it and red has none; the 4 pixels leave room for the codec's
  // blur.
  expect(green).toEqual([true, false, false, true]);
  // Players that don't look for the range take it for this one.
  expect(await track.getColorSpace()).toMatchObject({ matrix: "bt709", fullRange: false });
  // This point is in the middle of the square. Pixels converted with one matrix or range but
  // labelled with another would come back as a duller red, or with green or blue in it.
  const [red, ...others] = context.getImageData(320, 150, 1, 1).data;
  expect([red! > 250, others[0]! < 5, others[1]! < 5]).toEqual([true, true, true]);
});

test("a flat colour is as even in a film's first picture as later on", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { x: 0, y: 0, fill: 0xf8f0e3, length: 15 });
  const square = addClip(world, scene, { width: 90, height: 90, y: 60, fill: 0xe8743b }, 0, 15);
  animate(world, square, "position.x", { 0: 100, 15: 300 });
  const film15 = await film(world, { scene, video: { resolution: 360 } });
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(film15) });
  const sink = new CanvasSink((await input.getPrimaryVideoTrack())!);
  const tones = new Set<string>();
  for await (const { canvas } of sink.canvases()) {
    const context = new OffscreenCanvas(640, 360).getContext("2d")!;
    context.drawImage(canvas, 0, 0);
    for (const x of [20, 320, 600])
      for (const y of [20, 200, 340]) tones.add(context.getImageData(x, y, 1, 1).data.join());
  }
  // The set spans all nine points of every picture, so a single step of one colour anywhere, even
  // between the first picture and the second, makes a second entry.
  expect([...tones]).toHaveLength(1);
});

test("what moved away leaves nothing behind", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 640, height: 360, fill: 0x336699, length: 60 });
  for (let at = 0; at < 160; at++) {
    // The multipliers scatter the patches but give the same ones in each run: patch 7 lies at 679
    // % 600 = 79 and 427 % 330 = 97. That makes a busy ground on which traces of the card would
    // stay.
    const [x, y] = [(at * 97) % 600, (at * 61) % 330];
    const fill = 0x204060 + ((at * 0x070b13) % 0x404040);
    const patch = addClip(
      world,
      scene,
      { width: 20 + ((at * 7) % 50), height: 9 + ((at * 11) % 60), x, y, fill },
      0,
      60,
    );
    setComponent(world, patch, world.components.Rotation, at * 17);
  }
  const card = addClip(world, scene, { width: 160, height: 110, y: 100, fill: 0xe09020 }, 0, 60);
  setComponent(world, card, world.components.Rotation, 17);
  // The card crosses at 19 a frame, from wholly outside the left edge to wholly outside the right
  // one at frame 50. The pictures at 0 s and at 1.9 s, which is frame 57, should therefore be
  // alike.
  animate(world, card, "position.x", { 0: -250, 50: 700 });
  const source = new BlobSource(await film(world, { scene, video: { fps: 30, resolution: 360 } }));
  const input = new Input({ formats: ALL_FORMATS, source });
  const sink = new CanvasSink((await input.getPrimaryVideoTrack())!);
  const pixels = async (seconds: number) => {
    const { canvas } = (await sink.getCanvas(seconds))!;
    return (canvas as OffscreenCanvas).getContext("2d")!.getImageData(0, 0, 640, 360).data;
  };
  const [before, after] = [await pixels(0), await pixels(1.9)];
  // Counts colour values, not pixels, so one spoilt pixel can add up to three. Differences up to
  // 40 pass as the codec's ordinary loss.
  const specks = before.filter((value, at) => Math.abs(value - after[at]!) > 40).length;
  // Encoded plainly there are ten times as many.
  expect(specks).toBeLessThan(60);
});

// With blocks of 16 pixels, a side of 360 holds 22 of them and 8 pixels more, so the last row and
// column are cut as well as the corner.
test("where only colours change, they do so everywhere", async () => {
  const { world } = await createStage();
  // The corner's block is a quarter of one.
  const scene = addScene(world, { width: 360, height: 360, fill: 0xcc5577, length: 45 });
  const shade = addClip(world, scene, { width: 360, height: 360, fill: 0x3f8f5c }, 0, 45);
  // The shade covers the whole scene, so each picture is one flat colour while that colour changes
  // from frame 5 to frame 40. Any spread within a picture is a part that didn't follow.
  animate(world, shade, "opacity", { 5: 0, 40: 1 });
  const source = new BlobSource(await film(world, { scene, video: { fps: 30, resolution: 360 } }));
  const track = (await new Input({ formats: ALL_FORMATS, source }).getPrimaryVideoTrack())!;
  let widest = 0;
  for await (const { canvas } of new CanvasSink(track).canvases()) {
    const { data } = (canvas as OffscreenCanvas).getContext("2d")!.getImageData(0, 0, 360, 360);
    for (const colour of [0, 1, 2]) {
      // The data runs red, green, blue, alpha, so the remainder by 4 picks out one colour.
      const values = data.filter((_, at) => at % 4 === colour);
      // Starts with the ends swapped, so that the first value sets both: 100 and then 104 give
      // [100, 104], a spread of 4.
      const ends = values.reduce(
        ([least, most], one) => [Math.min(least!, one), Math.max(most!, one)],
        [255, 0],
      );
      // Keeps the worst spread of all pictures and colours. An average would hide a single block
      // that lags for a few frames.
      widest = Math.max(widest, ends[1]! - ends[0]!);
    }
  }
  expect(widest).toBeLessThan(12);
});

// Both numbers run from 0 to 255: the green value and the alpha expected for white at an opacity
// of 0.5. Where the film keeps alpha, white stays 255 with an alpha of 128; where it doesn't, the
// layer is laid on black, which gives 0.5 × 255, about 128, and is solid.
test.each([
  ["vp9", 255, 128],
  // Players would show the layer as a solid one.
  ["av1", 128, 255],
] as const)("a half-clear layer looks as it is in a film of %s", async (codec, shade, opacity) => {
  const { world } = await createStage();
  const scene = addScene(world, { length: 2 });
  const veil = addClip(world, scene, { width: 640, height: 360, fill: 0xffffff }, 0, 2);
  setComponent(world, veil, world.components.Appearance, { opacity: 0.5 });
  const blob = await film(world, { scene, format: "webm", video: { codec, resolution: 360 } });
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(blob) });
  const track = (await input.getPrimaryVideoTrack())!;
  expect(await track.canBeTransparent()).toBe(opacity < 255);
  // Without this option the sink draws on an opaque ground, and the alpha would read 255 for
  // either codec.
  const { canvas } = (await new CanvasSink(track, { alpha: true }).getCanvas(0))!;
  const copy = new OffscreenCanvas(640, 360).getContext("2d")!;
  copy.drawImage(canvas, 0, 0);
  // The gaps skip red and blue, which equal green in white and grey.
  const [, green, , seen] = copy.getImageData(300, 150, 1, 1).data;
  expect(Math.abs(green! - shade)).toBeLessThan(6);
  expect(Math.abs(seen! - opacity)).toBeLessThan(6);
});

test("effects are there from the first frame, with their keyframes", async () => {
  const { world } = await createStage();
  // Eleven frames, so that frame 10, which holds the last key, is still in the film.
  const scene = addScene(world, { fill: 0xffffff, length: 11 });
  const layer = addClip(world, scene, { width: 640, height: 360, fill: 0xffcc00 }, 0, 11);
  const vignette = findLayerEffect("vignette")!;
  const effect = addShaderEffect(world, layer, vignette, vignette.presets[1]);
  for (const [frame, amount] of [
    [0, 1],
    [10, 0],
  ]) {
    // The key is set at the layer's local time. Nothing plays here to move that on, so it is
    // written by hand before each key; otherwise both would land on the same frame.
    world.components.Computed.localTime[layer] = frame!;
    setShaderParamKeyAtPlayhead(world, effect, vignette, "amount", amount!);
  }
  const seen = await frames(world, { scene, video: { resolution: 360 } }, [[4, 4]]);
  // At the corner an amount of 1 leaves black and 0 leaves the layer's own 255,204,0. Frame 5 is
  // half-way between the keys and shows half of each value, 128,102,0.
  expect([seen[0], seen[5], seen[10]]).toEqual(["0,0,0", "128,102,0", "255,204,0"]);
});

test.each([
  [405, 720, 720],
  [333, 333, 167],
])(
  "a scene of %i × %i reaches the edges of a film of %i lines, and of a still",
  async (width, height, resolution) => {
    const { world } = await createStage();
    const scene = addScene(world, { width, height, fill: 0xff0000, length: 1 });
    const scale = resolution / height;
    // The film's sides are even numbers. A width of 405 gives 2 × 203 = 406 columns, the last of
    // which is 405, and 167 lines become 168. The scene has to fill the added column or line as
    // well, or a dark edge shows.
    const [right, bottom] = [2 * Math.round((width * scale) / 2) - 1, 2 * Math.round(resolution / 2) - 1];
    const corners: [number, number][] = [
      [0, 0],
      [right, 0],
      [0, bottom],
      [right, bottom],
    ];
    expect(await frames(world, { scene, video: { resolution } }, corners)).toEqual([
      Array(4).fill("255,0,0").join(" "),
    ]);
    const still = await createImageEncoder(world, { eid: scene, frames: [0], scale, blob: true });
    const result = await still.render();
    if (result.type !== "success") throw new Error(result.type);
    const bitmap = await createImageBitmap(result.data[0]!.blob!);
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
    context.drawImage(bitmap, 0, 0);
    // The still's last pixel is found from its own size. Its alpha must be 255 too: an edge
    // covered only in part would be red but half clear.
    const corner = context.getImageData(bitmap.width - 1, bitmap.height - 1, 1, 1).data;
    expect([...corner]).toEqual([255, 0, 0, 255]);
  },
);

test("an export neither changes nor stores anything of the project, and leaves deleted layers out", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 2 });
  const gone = addClip(world, scene, { width: 50, height: 50, fill: 0xff0000 }, 0, 2);
  // A child of the layer that is deleted next: it must be left out along with its parent.
  addClip(world, gone, { width: 50, height: 50, fill: 0x0000ff }, 0, 2);
  deleteEntity(world, gone);
  // Watched only from here on, so that building the scene doesn't count as the export's doing. The
  // number of undo steps is taken at this point for the same reason.
  const queue = vi.spyOn(world.store.queue, "scheduleWrite");
  const steps = world.history.undoCount;
  const seen = await frames(world, { scene, video: { resolution: 360 } }, [[20, 20]]);
  // Red would mean that the deleted layer was drawn, blue that its child was.
  expect(seen).toEqual(["255,255,255", "255,255,255"]);
  expect(queue).not.toHaveBeenCalled();
  expect(world.history.undoCount).toBe(steps);
});

test.each([24, 15, 50])("clips that touch go on touching at %i frames a second", async (fps) => {
  const { world } = await createStage();
  const scene = addScene(world, { length: 60 });
  // Few of these cuts fall on a film frame. At 24 a second, film frame 6 falls at 7.5, within the
  // clip that lasts from 7 to 8; at 50, frame 55 falls exactly on the cut at 33. Neither may find
  // a gap or miss both neighbours.
  const cuts = [0, 7, 8, 19, 26, 33, 41, 47, 60];
  for (let at = 1; at < cuts.length; at++) {
    addClip(world, scene, { width: 640, height: 360, fill: 0xff0000 }, cuts[at - 1]!, cuts[at]!);
  }
  const seen = await frames(world, { scene, video: { fps, resolution: 36 } }, [[20, 20]]);
  // 60 frames of the scene are 2 s.
  expect(seen).toHaveLength(fps * 2);
  // The scene has no fill of its own, so a moment that no clip covers comes out in another colour
  // than red.
  expect(seen.filter((colour) => colour !== "255,0,0")).toEqual([]);
});

test("what lasts a frame gives a frame, and layers without a length of their own stay as long", async () => {
  const { world } = await createStage();
  const short = addScene(world, { fill: 0xffffff, length: 1 });
  // One frame of 1/30 s is only half a frame at 15 a second, yet the film must not be empty.
  expect(await frames(world, { scene: short, video: { fps: 15, resolution: 36 } }, [[2, 2]])).toHaveLength(1);
  const scene = addScene(world, { length: 120 });
  addClip(world, scene, { width: 640, height: 360, fill: 0xff0000 }, 0, 120);
  const { Trim } = world.components;
  const endless = addClip(world, scene, { width: 20, height: 20, fill: 0x0000ff }, 0, 1);
  // Without Trim the clip has no length of its own, and the single frame given above no longer
  // counts: it must stay to the scene's end.
  detachComponent(world, endless, Trim);
  const seen = await frames(world, { scene, video: { fps: 60, resolution: 360 } }, [[5, 5]]);
  // 120 frames are 4 s, so 240 pictures at 60 a second. A single colour among them, blue, shows
  // that the small layer never leaves the red one bare.
  expect([seen.length, new Set(seen).size, seen[0]]).toEqual([240, 1, "0,0,255"]);
});

test("silence between sounds keeps its length", async () => {
  const { world } = await createStage();
  const { AssetId, Audio } = world.components;
  const scene = addScene(world, { length: 90 });
  const id = addAsset(world, toneFile(1, [[0, 1]]), {
    type: "AUDIO",
    duration: 1,
    channels: 1,
    sampleRate: 48_000,
  });
  // Two clips of one second with a second of nothing between them, 3 s in all. If the gap were
  // skipped, the second tone would start at 1 s.
  for (const from of [0, 60]) {
    const clip = addClip(world, scene, {}, from, from + 30);
    attachComponent(world, clip, Audio);
    setComponent(world, clip, AssetId, id);
  }
  const file = await film(world, { scene, format: "ogg" });
  // The context's length of one sample doesn't limit what is decoded; only its rate matters. The
  // sound is resampled to 48,000 a second, so an index divided by that is a time in seconds.
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await file.arrayBuffer());
  expect(Math.abs(sound.duration - 3)).toBeLessThan(0.05);
  const samples = sound.getChannelData(0);
  // The highest peak between two times in seconds.
  const loudness = (from: number, to: number) =>
    samples
      .subarray(from * 48_000, to * 48_000)
      .reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  // The windows keep 50 ms away from each cut, where the codec may smear the sound.
  const loud = [loudness(0, 0.95), loudness(1.05, 1.95), loudness(2.05, 2.95)].map((level) => level > 0.1);
  expect(loud).toEqual([true, false, true]);
  // 240 samples are 5 ms. A delay that the encoder puts before the sound must not be heard as a
  // late start.
  expect(samples.findIndex((sample) => Math.abs(sample) > 0.05)).toBeLessThan(240);
  // The codec rings on for a moment.
  expect(loudness(1.1, 1.9)).toBeLessThan(0.001);
});

test("a scene that slides into another one late has a film of its own", async () => {
  const { world } = await createStage();
  const outer = addScene(world, { fill: 0xffffff, length: 120 });
  const inner = addScene(world, { width: 320, height: 180, fill: 0x0000ff, length: 30 });
  // The delay, the slide and the turn place the scene within the outer one. In its own film it
  // starts at once, upright and at the corner.
  setComponent(world, inner, world.components.Delay, 60);
  appendChild(world, inner, outer);
  addClip(world, inner, { width: 320, height: 90, fill: 0xff0000 }, 10, 30);
  animate(world, inner, "position.x", { 0: -400, 20: 100 });
  animate(world, inner, "rotation", { 0: 45, 20: 0 });
  const seen = await frames(world, { scene: inner, video: { resolution: 180 } }, [
    [2, 2],
    [317, 177],
  ]);
  // The red clip covers the upper half from frame 10 on: the first point turns red there, while
  // the one at the bottom right stays blue for all 30 frames.
  expect(seen).toEqual([...Array(10).fill("0,0,255 0,0,255"), ...Array(20).fill("255,0,0 0,0,255")]);
});

test("a scene is clear where nothing covers it, at any time", async () => {
  const { world } = await createStage();
  const { Cache, CornerRadius } = world.components;
  const grounds = () => {
    const scene = addScene(world, { fill: 0xffffff, length: 10 });
    // The ground is asked for through a function because the scenes are changed after this: the
    // answer has to come from their final state.
    return { scene, ground: () => sceneGround(world, scene) };
  };
  const [plain, round, fading, faint] = [grounds(), grounds(), grounds(), grounds()];
  setComponent(world, round.scene, CornerRadius, 20);
  animate(world, Cache.fills[fading.scene]![0]!, "opacity", { 0: 0, 10: 1 });
  setComponent(world, Cache.fills[faint.scene]![0]!, world.components.Appearance, { opacity: 0.5 });
  // Rounded corners leave bits uncovered and a fixed opacity of 0.5 covers nothing fully, so both
  // are clear. An animated opacity has an answer of its own, as the scene is covered at some times
  // only.
  expect([plain, round, fading, faint].map(({ ground }) => ground())).toEqual([
    "opaque",
    "clear",
    "fading",
    "clear",
  ]);
});

/** Numbered pictures, as the fixtures of films have them. */
async function numberedFolder(count: number): Promise<Partial<AssetRecord>> {
  const context = new OffscreenCanvas(320, 180).getContext("2d")!;
  const files: StoredFileHandle[] = [];
  for (let number = 0; number < count; number++) {
    for (let bit = 0; bit < 16; bit++) {
      // Each of the 16 bits is a bar 20 pixels wide, the lowest at the left, white for 1. Picture
      // 5 has white bars at 0 and 40.
      context.fillStyle = number & (2 ** bit) ? "#fff" : "#000";
      context.fillRect(20 * bit, 0, 20, 180);
    }
    // The names have no leading zeros, so sorting them as text would put 100.png before 99.png and
    // the numbers read back would be wrong.
    const file = new File([await context.canvas.convertToBlob()], `${number}.png`);
    files.push({ kind: "file", name: file.name, getFile: async () => file });
  }
  // Only `values()` exists on this handle, hence the cast: code that reads a folder in another way
  // fails here.
  return { type: "SEQUENCE", directoryHandle: { values: () => files } as never };
}

test.each([
  ["footage", 60, 1],
  ["footage", 60, 0.5],
  ["footage", 120, 0.25],
  ["a folder of pictures", 60, 1],
  ["a folder of pictures", 60, 0.5],
])(
  "%s at %i frames a second and %f × speed shows each picture as long as it lasts, and none from beyond its cut",
  async (kind, fps, speed) => {
    const { world } = await createStage();
    const { AssetId, Cache, Delay, Paint, PlaybackRate, Trim } = world.components;
    const scene = addScene(world, { width: 320, height: 180, length: 10 / speed });
    const clip = addClip(world, scene, { width: 320, height: 180, fill: 0 }, 0, 10);
    setComponent(world, clip, PlaybackRate, speed);
    // Pictures 100 to 109 of the source are used. The delay moves the clip back by the time that
    // 100 pictures take at this speed, so the film opens on picture 100: at half speed, −200
    // frames.
    setComponent(world, clip, Trim, { start: 100, end: 110 });
    setComponent(world, clip, Delay, -100 / speed);
    const isFolder = kind !== "footage";
    // The later fields win, so the folder's type replaces that of the film. For footage `false` is
    // spread, which adds nothing.
    const asset = await fixtureAsset("frames.mp4", {
      ...{ width: 320, height: 180, frameRate: 30, duration: 10 },
      ...(isFolder && (await numberedFolder(120))),
    });
    world.assets.set(asset.id, asset);
    const fill = Cache.fills[clip]![0]!;
    setComponent(world, fill, Paint, isFolder ? PaintKind.SEQUENCE : PaintKind.VIDEO);
    setComponent(world, fill, AssetId, asset.id);
    const numbers: (number | null)[] = [];
    const velkFrameSink: FrameSink = {
      start() {},
      add: ({ canvas }) => void numbers.push(paintedNumber(canvas)),
      finish() {},
      cancel() {},
    };
    await film(world, { scene, video: { fps, resolution: 180 }, velkFrameSink });
    // How many film frames each picture lasts: 60 / 30 / 1 = 2 at full speed, and 120 / 30 / 0.25
    // = 16 at a quarter.
    const times = fps / 30 / speed;
    // At 2 frames a picture this is 100, 100, 101, 101 and so on up to 109. Picture 110 lies
    // beyond the cut and would show up as a wrong last entry; a picture that can't be read gives
    // null.
    expect(numbers).toEqual(
      Array.from({ length: 10 * times }, (_, frame) => 100 + Math.floor(frame / times)),
    );
  },
);

test("a film shows the files that its project had when it began", async () => {
  const { world } = await createStage();
  const { AssetId, Cache, Paint } = world.components;
  const scene = addScene(world, { width: 320, height: 180, length: 10 });
  const film320 = { width: 320, height: 180, frameRate: 30, duration: 10 };
  // Two assets of the same file: the second is first shown at frame 5, long after the project has
  // lost it.
  const films = [await fixtureAsset("frames.mp4", film320), await fixtureAsset("frames.mp4", film320)];
  for (const [index, asset] of films.entries()) {
    const clip = addClip(world, scene, { width: 320, height: 180, fill: 0 }, 5 * index, 5 * index + 5);
    world.assets.set(asset.id, asset);
    const fill = Cache.fills[clip]![0]!;
    setComponent(world, fill, Paint, PaintKind.VIDEO);
    setComponent(world, fill, AssetId, asset.id);
  }
  const numbers: (number | null)[] = [];
  const velkFrameSink: FrameSink = {
    start() {},
    add({ canvas }) {
      numbers.push(paintedNumber(canvas));
      // As somebody else removes one and replaces the other.
      world.assets.clear();
    },
    finish() {},
    cancel() {},
  };
  await film(world, { scene, video: { resolution: 180 }, velkFrameSink });
  // Both clips start at the beginning of their own file, so the count restarts at the cut. The
  // assets are gone after the first picture, and all the later ones must still come.
  expect(numbers).toEqual([0, 1, 2, 3, 4, 0, 1, 2, 3, 4]);
});

test("a paint that is worked out from a film's picture follows the film", async () => {
  const { world } = await createStage();
  const { AssetId, Cache, Paint } = world.components;
  const scene = addScene(world, { width: 320, height: 180, length: 8 });
  const clip = addClip(world, scene, { width: 320, height: 180, fill: 0 }, 0, 8);
  const asset = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
  world.assets.set(asset.id, asset);
  const fill = Cache.fills[clip]![0]!;
  setComponent(world, fill, Paint, PaintKind.VIDEO);
  setComponent(world, fill, AssetId, asset.id);
  const heatmap = getEffectByKey("heatmap")!;
  const paint = addShaderPaint(world, clip, heatmap);
  // A speed of 0 stops the paint's own motion, so that differences between the pictures can come
  // only from the film beneath.
  writeEffectParams(world, paint, heatmap, { ...defaultEffectParams(heatmap), speed: 0 });
  const pictures = new Set<string>();
  const velkFrameSink: FrameSink = {
    start() {},
    add: (context) => void pictures.add(context.getImageData(0, 0, 320, 180).data.join()),
    finish() {},
    cancel() {},
  };
  await film(world, { scene, video: { resolution: 180 }, velkFrameSink });
  // Eight frames show eight different pictures; a paint that kept an earlier one would repeat
  // itself and make the set smaller.
  expect(pictures.size).toBe(8);
});

test("a volume counts from its own frame", async () => {
  const { world } = await createStage();
  const { AssetId, Audio } = world.components;
  const scene = addScene(world, { length: 60 });
  const clip = addClip(world, scene, {}, 0, 60);
  attachComponent(world, clip, Audio);
  const fields = { type: "AUDIO", duration: 2, channels: 1, sampleRate: 48_000 } as const;
  setComponent(world, clip, AssetId, addAsset(world, toneFile(2, [[0, 2]]), fields));
  animate(world, clip, "volume", { 0: 0, 30: 0, 31: -60 });
  const file = await film(world, { scene, format: "ogg" });
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await file.arrayBuffer());
  const lastLoud = sound.getChannelData(0).findLastIndex((sample) => Math.abs(sample) > 0.1);
  // Two decimals allow 5 ms, less than a frame's 33 ms. The volume of frame 30 has to hold right
  // up to 31 / 30 = 1.033 s, without fading towards the next key.
  expect(lastLoud / 48_000).toBeCloseTo(31 / 30, 2);
});

test("a sound ends with the scene that it lies in", async () => {
  const { world } = await createStage();
  const { AssetId, Audio } = world.components;
  const scene = addScene(world, { length: 60 });
  const inner = addScene(world, { length: 30 });
  appendChild(world, inner, scene);
  // The clip and its tone would both go on for 2 s; only the inner scene's 30 frames end them at 1
  // s.
  const clip = addClip(world, inner, {}, 0, 60);
  attachComponent(world, clip, Audio);
  const fields = { type: "AUDIO", duration: 2, channels: 1, sampleRate: 48_000 } as const;
  setComponent(world, clip, AssetId, addAsset(world, toneFile(2, [[0, 2]]), fields));
  const file = await film(world, { scene, format: "ogg" });
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await file.arrayBuffer());
  const lastLoud = sound.getChannelData(0).findLastIndex((sample) => Math.abs(sample) > 0.1);
  expect(lastLoud / 48_000).toBeCloseTo(1, 2);
});

test("a film on a device is heard in a sound file, too", async () => {
  const { world } = await createStage();
  const footage = { width: 640, height: 360, frameRate: 25, duration: 4, channels: 1 };
  const asset = await fixtureAsset("clip.mp4", footage);
  world.assets.set(asset.id, asset);
  const family = FAMILIES.get("mockup01")!;
  // The footage comes in through the template's pictures and not as a sound clip, so the export
  // has to find its sound wherever the template puts it.
  const scene = await mountTemplatePreset(
    world,
    family,
    { slug: "universal-01", name: "Universal 01", params: { ...family.defaults, cardMaterial: "flat" } },
    { images: [asset.id], size: { width: 320, height: 180 } },
  );
  const file = await film(world, { scene, format: "ogg" });
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await file.arrayBuffer());
  expect(sound.getChannelData(0).some((sample) => Math.abs(sample) > 0.05)).toBe(true);
});

test("a sound that begins after the film's last picture is heard whole", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { length: 38 });
  const clip = addClip(world, scene, {}, 34, 38);
  attachComponent(world, clip, world.components.Audio);
  const fields = { type: "AUDIO", duration: 2, channels: 1, sampleRate: 48_000 } as const;
  setComponent(world, clip, world.components.AssetId, addAsset(world, toneFile(2, [[0, 2]]), fields));
  // Pictures come at 1.1 s and before, and the film ends at 1.267 s.
  const file = await film(world, { scene, format: "ogg", video: { fps: 10 } });
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await file.arrayBuffer());
  const first = sound.getChannelData(0).findIndex((sample) => Math.abs(sample) > 0.1);
  // The sound starts at 1.133 s, 33 ms after the last picture. Looked for only when a picture is
  // due, it would never start, and findIndex would give −1.
  expect(first / 48_000).toBeCloseTo(34 / 30, 2);
});

test.each(["its group", "a keyframe"])(
  "a sound that %s silences is silent at once where it begins between two frames of the film",
  async (by) => {
    const { world } = await createStage();
    const { AssetId, Audio, Group, Muted } = world.components;
    const scene = addScene(world, { length: 60 });
    const group = createEntity(world);
    attachComponent(world, group, Group);
    appendChild(world, group, scene);
    // Frame 10 is at 0.333 s, between the film's pictures at 0.3 s and 0.4 s. A volume read only
    // with the pictures would let the tone through for up to 67 ms.
    const clip = addClip(world, group, {}, 10, 60);
    attachComponent(world, clip, Audio);
    if (by === "its group") attachComponent(world, group, Muted);
    else animate(world, clip, "volume", { 0: -60 });
    const fields = { type: "AUDIO", duration: 2, channels: 1, sampleRate: 48_000 } as const;
    setComponent(world, clip, AssetId, addAsset(world, toneFile(2, [[0, 2]]), fields));
    const file = await film(world, { scene, format: "ogg", video: { fps: 10 } });
    const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await file.arrayBuffer());
    // The loudest sample of the whole film, so even a short burst at the start fails.
    expect(Math.max(...sound.getChannelData(0).map(Math.abs))).toBeLessThan(0.01);
  },
);

test("cancelling leaves the file that was to be replaced, and the next export runs", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 20 });
  const folder = await navigator.storage.getDirectory();
  const target = await folder.getFileHandle("film-test.mp4", { create: true });
  const writable = await target.createWritable();
  await writable.write("old");
  await writable.close();
  const options: SceneExportOptions = { scene, target, video: { resolution: 360 }, audio: { enabled: true } };
  // `job` is declared on the next line, which works because progress above 0 comes only once
  // render() runs, after it is set.
  const onProgress = ({ progress }: ExportProgressSample) => void (progress > 0 && job.cancel());
  const job = await exportSceneVideo(world, { ...options, onProgress });
  expect(await job.render()).toEqual({ type: "canceled" });
  // The film must not reach the target before it is complete: a cancelled one leaves every byte of
  // the old file.
  expect(await (await target.getFile()).text()).toBe("old");
  // The same target is used again, so the cancelled job must not have kept hold of it. The data is
  // null because the film went into the file.
  expect(await run(world, options)).toEqual({ type: "success", data: null });
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(await target.getFile()) });
  // 20 frames, so the second export wrote the film whole.
  expect((await (await input.getPrimaryVideoTrack())!.computePacketStats()).packetCount).toBe(20);
  // This storage outlives the page, so the file would otherwise stay for later runs.
  await folder.removeEntry("film-test.mp4");
});

test("an export whose encoder has stopped answering can be cancelled", async () => {
  const { world } = await createStage();
  // Prepared before the encoder is replaced, so that only the rendering meets the one that doesn't
  // answer.
  const job = await exportSceneVideo(world, { scene: addScene(world, { fill: 0xff0000, length: 30 }) });
  // As after a reset of the graphics card.
  const encode = vi.spyOn(VideoEncoder.prototype, "encode").mockImplementation(() => {});
  // A queue that stays at 99 looks full for ever: an export that waits for room would wait without
  // end unless cancelling wakes it.
  vi.spyOn(VideoEncoder.prototype, "encodeQueueSize", "get").mockReturnValue(99);
  // The prototypes are shared by the whole page. Restoring them here happens even when a check
  // fails, so later tests get a working encoder.
  onTestFinished(() => void vi.restoreAllMocks());
  const result = job.render();
  // Cancels only once a picture has been handed over; before that, the test would show no more
  // than an ordinary cancel.
  await vi.waitFor(() => expect(encode).toHaveBeenCalled());
  job.cancel();
  expect(await result).toEqual({ type: "canceled" });
});

test("a film doesn't go on without the pictures that went with the graphics card", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xff0000, length: 30 });
  const sink: FrameSink = {
    start() {},
    // Only the event is sent and the canvas stays intact, so the export has to act on the event
    // itself and can't rely on a failing draw call.
    add: ({ canvas }) => void canvas.dispatchEvent(new Event("contextlost")),
    finish: () => null,
    cancel() {},
  };
  expect(await run(world, { scene, velkFrameSink: sink })).toMatchObject({ type: "error" });
});

test("a picture that can't be read ends the export with its name", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { length: 5 });
  const layer = addClip(world, scene, { fill: 0 }, 0, 5);
  const { AssetId, Cache, Paint } = world.components;
  const [fill] = Cache.fills[layer]!;
  setComponent(world, fill!, Paint, PaintKind.IMAGE);
  // The bytes are plain text under a picture's name, so reading the file works and decoding it
  // fails.
  setComponent(world, fill!, AssetId, addAsset(world, new File(["no picture"], "torn.png"), {}));
  const result = await run(world, { scene, video: { resolution: 36 } });
  // With another kind of result the left side is false, and the check fails on that too.
  expect(result.type === "error" && result.error.message).toContain("torn.png");
});

test("a film that is too thin for its codec is not told to get smaller", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 4, height: 360, fill: 0xffffff, length: 5 });
  // The film is 4 pixels wide. The advice appears only where the codec works at the reference size
  // of 1280 × 720; on a device without it, the message is about the codec instead.
  await expect(film(world, { scene, video: { resolution: 360 } })).rejects.toThrow("Choose a larger Size");
});

test("a sound that can't be read ends the export with its name, but not a film without sound", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 5 });
  const clip = addClip(world, scene, {}, 0, 5);
  attachComponent(world, clip, world.components.Audio);
  const file = new File(["no sound"], "torn.wav");
  setComponent(world, clip, world.components.AssetId, addAsset(world, file, { type: "AUDIO" }));
  // Keeps an expected failure out of the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const video = { resolution: 36 };
  // The audio option is left out, so sound is on by default and the torn file is needed.
  await expect(film(world, { scene, video })).rejects.toThrow("torn.wav");
  // The same scene again: with sound turned off, the unreadable file must not stand in the film's
  // way.
  expect(await film(world, { scene, video, audio: { enabled: false } })).toBeInstanceOf(Blob);
});
