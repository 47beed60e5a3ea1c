/*
 * Runs clips, fills and their decoders in a real browser page and checks what is heard, held or
 * painted. Nearly every case builds a world with one scene, adds assets as clips, moves the
 * playhead and calls syncEntityMedia, which opens, seeks and drops decoders. The playhead must be
 * set and updateLocalTimes run before a sync, or the clips still have the times of the last
 * position. In the offline modes a sync leaves its unfinished work in world.promises, so a case
 * empties that list, syncs and awaits it before it reads a result.
 */
import "@canvas/run/parts";
import type { AssetRecord } from "@document/sources";
import { updateLocalTimes } from "@document/time";
import {
  appendChild,
  attachComponent,
  ChildOf,
  createEditorWorld,
  createEntity,
  createInertStore,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  moveToParent,
  noneOf,
  PaintKind,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { afterEach, describe, expect, test, vi } from "vitest";
import type { AudioClipDecoder } from "../audio";
import { shownPictureOf, type VideoPreviewSource } from "../decode";
import { insertAssetIntoScene } from "../import";
import { fixtureAsset, paintedNumber } from "../testing/fixtures";
import {
  detectSvgTint,
  ensureVideoDecoder,
  FrameSequenceDecoder,
  getEntityAudioBus,
  getImageDecoder,
  syncEntityMedia,
} from ".";

/**
 * The audio contexts made with it and the sample arithmetic share this rate, so second 2 of a
 * rendered sound begins at sample 96,000.
 */
const RATE = 48_000;
const picture = { type: "IMAGE", width: 800, height: 600, mimeType: "image/png" } as const;

/**
 * The scene is selected before any clip is added, because insertAssetIntoScene gets only the world
 * and the asset, while addClip looks for the result among this scene's children. The casts let
 * offline contexts and plain objects serve as the audio clock.
 */
function createScene(audio: BaseAudioContext): { world: EditorWorld; scene: number } {
  const world = createEditorWorld(crypto.randomUUID(), audio as AudioContext, createInertStore());
  const scene = createEntity(world);
  setComponent(world, scene, world.components.Geometry, GeometryKind.RECT);
  attachComponent(world, scene, world.components.Scene);
  world.selection.scene = scene;
  return { world, scene };
}

/**
 * The asset has to be registered under its id before it is inserted, since entities refer to it by
 * id alone.
 */
async function addClip(world: EditorWorld, scene: number, asset: AssetRecord): Promise<number> {
  world.assets.set(asset.id, asset);
  await insertAssetIntoScene(world, asset);
  const { Geometry, Deleted } = world.components;
  // A scene may hold earlier clips, so this relies on the query listing the newest child last. The
  // assertion hides an empty result, which would come back as undefined.
  return queryEntities(world, [Geometry, noneOf(Deleted), ChildOf(scene)]).at(-1)!;
}

/** Plays a scene into memory, as an export does. */
async function renderSound(
  asset: AssetRecord,
  seconds: number,
  setUp: (world: EditorWorld, clip: number) => void,
): Promise<Float32Array> {
  // One channel is enough to measure, and the length is counted in samples: 3 seconds are 144,000.
  const context = new OfflineAudioContext(1, seconds * RATE, RATE);
  const { world, scene } = createScene(context);
  const clip = await addClip(world, scene, asset);
  // The clip gets its speed, trim or delay before the first sync, so that no sound is scheduled
  // from its old timing.
  setUp(world, clip);
  world.mode = "offline-audio";
  const { Computed, Playback } = world.components;
  Playback.playing[scene] = 1;
  // The playhead goes on by five frames a step, a sixth of a second at 30 frames per second, so 3
  // seconds take 18 steps. The context does not run meanwhile; the steps only schedule sound in
  // it.
  for (let frame = 0; frame < seconds * world.frameRate; frame += 5) {
    Computed.localTime[scene] = frame;
    updateLocalTimes(world, scene, scene);
    // The first pass may only have opened the file.
    for (let pass = 0; pass < 2; pass++) {
      // A fresh list for each pass makes the wait cover just the work that this pass began, and
      // the second pass finds the file open.
      world.promises = [];
      syncEntityMedia(world, scene, scene);
      await Promise.all(world.promises);
    }
  }
  // Rendering starts after the last step, because an offline context runs through its whole length
  // at once and sound scheduled later would be missing.
  return (await context.startRendering()).getChannelData(0);
}

/**
 * Root mean square of the samples between two times in seconds: silence gives 0, and a steady tone
 * gives its peak divided by the square root of two.
 */
const loudness = (samples: Float32Array, from: number, to: number) =>
  Math.sqrt(
    samples.subarray(from * RATE, to * RATE).reduce((sum, v) => sum + v * v, 0) / ((to - from) * RATE),
  );

/**
 * Counts the upward passes through zero per second. A 440 Hz tone makes 704 of them between 0.2
 * and 1.8, and 704 / 1.6 is 440. The start times RATE has to be a whole number, since a typed
 * array read at a fraction gives undefined and nothing would be counted.
 */
function pitch(samples: Float32Array, from: number, to: number): number {
  let crossings = 0;
  for (let i = from * RATE + 1; i < to * RATE; i++) if (samples[i - 1]! < 0 && samples[i]! >= 0) crossings++;
  return crossings / (to - from);
}

describe("the sound of a clip", () => {
  const tone = { type: "AUDIO", duration: 4, sampleRate: 48_000, channels: 1 } as const;

  test.each(["tone.webm", "tone.wav"])(
    "of %s at twice its speed lasts half as long at the same pitch",
    async (name) => {
      // Four seconds at double speed last two, so a render of three leaves a second in which
      // silence can be checked.
      const sound = await renderSound(await fixtureAsset(name, tone), 3, (world, clip) =>
        setComponent(world, clip, world.components.PlaybackRate, 2),
      );
      // Sound that was merely played faster would come out at 880 Hz. The window stays 0.2 seconds
      // away from both ends, where a partial block could disturb the count.
      expect(Math.abs(pitch(sound, 0.2, 1.8) - 440)).toBeLessThan(5);
      expect(loudness(sound, 0.2, 1.8)).toBeGreaterThan(0.05);
      expect(loudness(sound, 2.1, 3)).toBeLessThan(0.001);
    },
  );

  // Both rows use the same file and differ only in the duration declared for it, 400 seconds
  // against 4, which is what selects the way of playing.
  test.each([
    ["streamed", { duration: 400 }],
    ["played from memory", {}],
  ])("%s begins at its delay and keeps to its trim without a break", async (_way, fields) => {
    const asset = await fixtureAsset("tone.wav", { ...tone, ...fields });
    const sound = await renderSound(asset, 4, (world, clip) => {
      // The clip is heard from delay plus trim start to delay plus trim end: -15 + 30 is frame 15,
      // or 0.5 seconds, and -15 + 90 is frame 75, or 2.5 seconds.
      setComponent(world, clip, world.components.Delay, -15);
      setComponent(world, clip, world.components.Trim, { start: 30, end: 90 });
    });
    // From second 1 to 3 of the file, half a second earlier on the timeline.
    expect(loudness(sound, 0, 0.49)).toBeLessThan(0.001);
    expect(loudness(sound, 2.51, 4)).toBeLessThan(0.001);
    // Short windows find a gap that an average over two seconds would hide. Each has 960 samples,
    // almost nine periods of the tone, so its loudness hardly depends on where it begins.
    for (let at = 0.52; at < 2.48; at += 0.02) expect(loudness(sound, at, at + 0.02)).toBeGreaterThan(0.07);
    // Over 1.96 seconds a tolerance of 1 Hz allows about two crossings too many or too few, so
    // stretches repeated or left out between blocks would show.
    expect(Math.abs(pitch(sound, 0.52, 2.48) - 440)).toBeLessThan(1);
  });

  // The numbers are the frame at which a surrounding scene begins, null for none, and the frame
  // from which the clip should be heard. Its own timing gives -10 + 30 = 20, but a scene that
  // begins at 22 cuts off the first two frames.
  test.each([
    ["a scene", null, 20],
    ["a group", null, 20],
    ["a scene within it that begins later", 22, 22],
  ])("in %s is ready before the playhead comes to it", async (where, begin, from) => {
    const audio = new AudioContext({ sampleRate: RATE });
    // A suspended context keeps its clock still, so the playhead stays at frame 10 however long
    // decoding takes.
    await audio.suspend();
    const { world, scene } = createScene(audio);
    const clip = await addClip(world, scene, await fixtureAsset("tone.webm", { ...tone, duration: 60 }));
    const { AudioDecoder, Computed, Delay, Geometry, Group, Playback, Trim } = world.components;
    setComponent(world, clip, Trim, { start: 30, end: 90 });
    setComponent(world, clip, Delay, -10);
    if (where !== "a scene") {
      const around = createEntity(world);
      // A group has no trim of its own here, while a rectangle with a trim acts as a scene within
      // the scene.
      if (begin === null) attachComponent(world, around, Group);
      else setComponent(world, around, Geometry, GeometryKind.RECT);
      appendChild(world, around, scene);
      moveToParent(world, clip, around);
      if (begin !== null) setComponent(world, around, Trim, { start: begin, end: 90 });
    }
    Playback.playing[scene] = 1;
    Computed.localTime[scene] = 10;
    updateLocalTimes(world, scene, scene);
    const scheduled = () => {
      syncEntityMedia(world, scene, scene);
      // The earliest scheduled position, in samples. Without a decoder or nodes the minimum of
      // nothing is Infinity, which never matches, so polling goes on.
      return Math.min(...((AudioDecoder[clip] as AudioClipDecoder | undefined)?.audioNodes.values() ?? []));
    };
    // Frame 20 is sample 32,000 and frame 22 is sample 35,200. Each poll syncs again, which picks
    // up what was decoded since the last one.
    await expect.poll(scheduled).toBe((from / 30) * RATE);
    await audio.close();
  });

  test("that a surface shows a film in is heard in the film's stretches, without a break between them", async () => {
    const asset = await fixtureAsset("tone.wav", { ...tone, duration: 400 });
    const sound = await renderSound(asset, 3, (world, clip) => {
      const { Cache, Delay, Paint, SurfaceHost, Trim } = world.components;
      // The fills and the Audio component go first, so that the surface is the only source left
      // and the clip's own tone cannot pass for its sound. The list is copied because deletion may
      // change it during the loop.
      for (const fill of [...Cache.fills[clip]!]) deleteEntity(world, fill);
      if (hasComponent(world, clip, world.components.Audio))
        detachComponent(world, clip, world.components.Audio);
      const fill = createEntity(world);
      setComponent(world, fill, Paint, PaintKind.SURFACE);
      appendChild(world, fill, clip);
      attachComponent(world, fill, SurfaceHost, false);
      // The stretches join on the timeline, as 0.5 + (2 - 1) is 1.5, but jump back in the file
      // from second 2 to 0. The seam is heard at 1.7 seconds, since the layer begins at 0.2.
      const parts = [
        { at: 0.5, in: 1, out: 2 },
        { at: 1.5, in: 0, out: 1 },
      ];
      SurfaceHost[fill] = { draw() {}, sound: () => ({ asset, parts }) };
      setComponent(world, clip, Delay, 6);
      setComponent(world, clip, Trim, { start: 0, end: 60 });
    });
    // The layer begins 0.2 seconds late and ends after two, before its film does.
    expect(loudness(sound, 0, 0.69)).toBeLessThan(0.001);
    // Sound starts at 0.2 + 0.5 = 0.7 seconds and is cut at 2.2, where the layer ends, although
    // the second stretch would last until 2.7. The message names the window that failed.
    for (let at = 0.72; at < 2.18; at += 0.02)
      expect(loudness(sound, at, at + 0.02), `${at}`).toBeGreaterThan(0.05);
    expect(loudness(sound, 2.21, 3)).toBeLessThan(0.001);
  });

  test("that was heard before goes through the group that it came into since", async () => {
    const audio = new OfflineAudioContext(1, RATE, RATE);
    const { world, scene } = createScene(audio as unknown as AudioContext);
    const { Group, Muted } = world.components;
    const clip = createEntity(world);
    appendChild(world, clip, scene);
    // This source puts out a constant 1 unless told otherwise, so a single sample tells whether
    // the sound got through.
    const tone = new ConstantSourceNode(audio);
    tone.connect(getEntityAudioBus(world, clip).input);
    tone.start();
    const group = createEntity(world);
    attachComponent(world, group, Group);
    attachComponent(world, group, Muted);
    appendChild(world, group, scene);
    moveToParent(world, clip, group);
    // The source stays connected to the input it was given before the move. Asking for the bus
    // again is what leads that input through the muted group.
    getEntityAudioBus(world, clip);
    const [sample] = (await audio.startRendering()).getChannelData(0);
    expect(sample).toBe(0);
  });

  test("of a film is heard, at its volume", async () => {
    const film = await fixtureAsset("clip.mp4", {
      width: 640,
      height: 360,
      frameRate: 25,
      duration: 4,
      sampleRate: 48_000,
      channels: 1,
    });
    const half = await renderSound(film, 1, (world, clip) => {
      // Volume is in decibels: -6 gives a factor of 10 to the power of -0.3, about 0.501, hence
      // the expected ratio of one half.
      world.components.Computed.volume[clip] = -6;
    });
    const full = await renderSound(film, 1, () => {});
    expect(loudness(half, 0.2, 0.9) / loudness(full, 0.2, 0.9)).toBeCloseTo(0.5, 1);
  });
});

test("after a stall the sound goes on where the picture is", () => {
  const audio = { state: "running", currentTime: 0 };
  const { world, scene } = createScene(audio as unknown as AudioContext);
  const { AudioPlayback, Computed, Playback } = world.components;
  Playback.playing[scene] = 1;
  // From frame 51 on the audio clock is half a second ahead of the pictures. At frame 199 it reads
  // about 3.82 seconds while the timeline is at 3.32.
  for (let frame = 0; frame < 200; frame++) {
    // The clock of the pictures stood still for half a second.
    audio.currentTime = frame / 60 + (frame > 50 ? 0.5 : 0);
    Computed.localTimeInSeconds[scene] = frame / 60;
    world.timestamp.now = performance.now();
    syncEntityMedia(world, scene, scene);
  }
  // The two offsets pair a moment of the audio clock with one of the timeline. After the stall
  // their distance must have grown to the half second, within a thirtieth.
  const apart =
    (AudioPlayback.contextOffsetInSeconds[scene] ?? 0) - (AudioPlayback.timelineOffsetInSeconds[scene] ?? 0);
  expect(Math.abs(apart - 0.5)).toBeLessThan(1 / 30);
});

describe("decoders", () => {
  let audio: AudioContext;
  // Each test here has to call this first, because the hook below closes whichever context was
  // made last.
  const start = () => {
    audio = new AudioContext();
    return createScene(audio);
  };
  afterEach(() => audio.close());

  test("of one picture are shared and go with its last layer", async () => {
    const { world, scene } = start();
    const asset = await fixtureAsset("picture.png", picture);
    const layers = [await addClip(world, scene, asset), await addClip(world, scene, asset)];
    const [first, second] = layers.map((layer) => world.components.Cache.fills[layer]![0]!);
    const decoders = [first!, second!].map((fill) => getImageDecoder(world, fill)!);
    // Only the first decoder is awaited. That the second returns the very same bitmap without a
    // wait shows that they share one.
    await decoders[0]!.initPromise;
    const bitmap = decoders[0]!.decoder.getBitmap(800, 600)!;
    expect(bitmap.width).toBe(800);
    expect(decoders[1]!.decoder.getBitmap(800, 600)).toBe(bitmap);
    expect(getImageDecoder(world, first!)!.initPromise).toBeNull();

    deleteEntity(world, layers[0]!);
    expect(bitmap.width).toBe(800);
    deleteEntity(world, layers[1]!);
    // A closed ImageBitmap reports a width of 0, so the width tells whether the picture was let
    // go. It must survive the first deletion and not the second.
    expect(bitmap.width).toBe(0);
  });

  test("of large photos far from the playhead make room for those that come, unless they are selected", async () => {
    const { world, scene } = start();
    const { Cache, Computed, Delay, ImageDecoder, Selected, Trim, Workarea } = world.components;
    const layers: number[] = [];
    for (const minute of [0, 1, 2, 3]) {
      const photo = await fixtureAsset("picture.png", { ...picture, width: 8000, height: 7000 });
      // Each copy gets its own id, as layers of one asset would share a single decoder and never
      // compete for room.
      const layer = await addClip(world, scene, { ...photo, id: `photo${minute}` });
      // The photos begin a minute apart, at frames 0, 1800, 3600 and 5400, and are shown for 90
      // frames each.
      setComponent(world, layer, Delay, minute * 60 * world.frameRate);
      setComponent(world, layer, Trim, { start: 0, end: 90 });
      layers.push(layer);
    }
    const fills = layers.map((layer) => Cache.fills[layer]![0]!);
    const sync = () => {
      // Slots are read after the second of two passes, so a change that needs the next pass to
      // take effect is counted too.
      for (let frame = 0; frame < 2; frame++) syncEntityMedia(world, scene, scene);
      return fills.map((fill) => Boolean(ImageDecoder[fill]));
    };
    const heldAt = (minute: number) => {
      Computed.localTime[scene] = minute * 60 * world.frameRate;
      updateLocalTimes(world, scene, scene);
      return sync();
    };
    expect(heldAt(0)).toEqual([true, true, false, false]);
    // After the last photo the scene starts over, so the first one is kept rather than the third,
    // which is nearer but already past.
    expect(heldAt(3)).toEqual([true, false, false, true]);
    // What a loop begins with comes next.
    heldAt(1);
    // The work area runs from frame 1800, where the second photo begins, to 5490, where the last
    // ends. A loop now jumps to the second photo, which takes the place of the first.
    setComponent(world, scene, Workarea, { start: 60 * world.frameRate, end: 183 * world.frameRate });
    expect(heldAt(3)).toEqual([false, true, false, true]);
    detachComponent(world, scene, Workarea);
    heldAt(0);
    expect(heldAt(3)).toEqual([true, false, false, true]);

    // A panel shows samples of the selected one.
    attachComponent(world, layers[1]!, Selected, false);
    // The selected photo is far from the playhead, so it is opened by hand. The sync must then
    // leave it open beside the two that it would hold anyway.
    getImageDecoder(world, fills[1]!);
    expect(sync()).toEqual([true, true, false, true]);

    // A film waits for what another clip passes into, however long that takes.
    world.mode = "offline-video";
    // Frame 3420 lies between the second photo, which ends at 1890, and the third, which begins at
    // 3600, so no photo is on screen.
    heldAt(1.9);
    const awaited = () => {
      world.promises = [];
      syncEntityMedia(world, scene, scene);
      return world.promises.length;
    };
    const before = awaited();
    // Visibility is set directly while the playhead stays put, and updateLocalTimes is not called
    // in between. Only this differs between the two counts, so the extra promise belongs to the
    // third photo.
    Computed.visibility[layers[2]!] = 1;
    expect(awaited()).toBe(before + 1);
  });

  test("of a film at half its speed are all shown that it has", async () => {
    const { world, scene } = start();
    const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
    // Frame n lies n / 15 seconds into the scene, which at half speed is n / 30 seconds into the
    // film. That is film frame n, so each step must show a new picture.
    world.frameRate = 15;
    const layer = await addClip(world, scene, film);
    setComponent(world, layer, world.components.PlaybackRate, 0.5);
    world.mode = "offline-video";
    const source = ensureVideoDecoder(world, world.components.Cache.fills[layer]![0]!)!;
    await source.initialized;
    const shown: number[] = [];
    for (const frame of [20, 21, 22, 23]) {
      world.components.Computed.localTime[scene] = frame;
      updateLocalTimes(world, scene, scene);
      world.promises = [];
      syncEntityMedia(world, scene, scene);
      await Promise.all(world.promises);
      shown.push(paintedNumber(source.toBitmap() as OffscreenCanvas)!);
    }
    // Disposed of before the expectation, so that a failed one does not leave the decoder open.
    source.dispose();
    expect(shown).toEqual([20, 21, 22, 23]);
  });

  test("of a film's next clip are ready before an export comes to it, and the clip before is closed", async () => {
    const { world, scene } = start();
    const { Cache, Computed, Delay, Trim, VideoDecoder } = world.components;
    const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
    const fills: number[] = [];
    // Each row holds the scene frame at which a clip appears, the film frame with which it starts
    // and its length. The clips cover frames 10 to 40 and 100 to 130.
    for (const [from, start, length] of [
      [10, 0, 30],
      [100, 61, 30],
    ] as const) {
      const layer = await addClip(world, scene, film);
      setComponent(world, layer, Trim, { start, end: start + length });
      // A trim start moves a clip later by as much, so it is taken off again: 100 - 61 = 39, and
      // 39 + 61 is frame 100.
      setComponent(world, layer, Delay, from - start);
      fills.push(Cache.fills[layer]![0]!);
    }
    world.mode = "offline-video";
    const goTo = (frame: number) => {
      Computed.localTime[scene] = frame;
      updateLocalTimes(world, scene, scene);
      world.promises = [];
      syncEntityMedia(world, scene, scene);
      return fills.map((fill) => Boolean(VideoDecoder[fill]));
    };
    expect(goTo(20)).toEqual([true, true]);
    expect(goTo(50)).toEqual([false, true]);
    // At frame 50 neither clip is shown. The next one loads in the background, and the export has
    // nothing to wait for.
    expect(world.promises).toEqual([]);
    const next = ensureVideoDecoder(world, fills[1]!)!;
    // The prepared picture has to be film frame 61, the first of the trimmed clip, and not the
    // first of the file.
    await vi.waitFor(() => expect(paintedNumber(next.toBitmap())).toBe(61));
    expect(goTo(131)).toEqual([false, false]);
  });

  test("of a film follow its clip, and change with its media", async () => {
    const { world, scene } = start();
    const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
    const layer = await addClip(world, scene, film);
    const fill = world.components.Cache.fills[layer]![0]!;
    setComponent(world, layer, world.components.Delay, 20);
    const source = ensureVideoDecoder(world, fill)!;
    await source.initialized;
    world.components.Computed.localTime[scene] = 50;
    updateLocalTimes(world, scene, scene);
    syncEntityMedia(world, scene, scene);
    // The delay of 20 puts scene frame 50 on film frame 30. The picture is polled for, as this
    // case awaits nothing after the sync.
    await vi.waitFor(() => expect(paintedNumber(source.toBitmap() as OffscreenCanvas)).toBe(30));

    const other = await fixtureAsset("picture.png", picture);
    world.assets.set(other.id, other);
    setComponent(world, fill, world.components.AssetId, other.id);
    // Exchanging the asset must discard the old decoder at once, before anyone asks for a new one.
    // A still picture then gets no video decoder at all.
    expect(source).toMatchObject({ mode: "discarded" });
    expect(ensureVideoDecoder(world, fill)).toBeNull();
  });
});

// Each row has the body of a drawing and the single colour found in it, or null if it cannot be
// recoloured. Shapes without a fill are painted black, which makes an unnamed black ground a
// second colour, while what lies within a clip path is not painted and does not count.
test.each([
  [
    "one colour in attributes and styles",
    `<path fill="#FF0000"/><path style="stroke: #ff0000; fill: none"/>`,
    "#ff0000",
  ],
  ["no colour at all", "<path/>", "#000000"],
  [
    "one colour within a clip",
    `<clipPath id="a"><path fill="white"/></clipPath><g clip-path="url(#a)"><path fill="#F00"/></g>`,
    "#ff0000",
  ],
  ["a sign on a black ground that nobody names", `<rect width="9" height="9"/><path fill="#fff"/>`, null],
  ["two colours", `<path fill="red"/><path fill="blue"/>`, null],
  ["a gradient", `<linearGradient id="a"/><path fill="url(#a)"/>`, null],
])("a drawing with %s can be recoloured or not", async (_name, body, color) => {
  const context = new OfflineAudioContext(1, 1, RATE);
  const { world } = createScene(context);
  const file = new File([`<svg xmlns="http://www.w3.org/2000/svg">${body}</svg>`], "a.svg");
  const asset = await fixtureAsset("picture.png", { ...picture, mimeType: "image/svg+xml" });
  // The fixture keeps its other fields, but its handle returns the drawing built above, so the
  // detection reads this text.
  world.assets.set(asset.id, {
    ...asset,
    handle: { kind: "file", name: "a.svg", getFile: async () => file },
  });
  const fill = createEntity(world);
  setComponent(world, fill, world.components.AssetId, asset.id);
  const tint = await detectSvgTint(world, fill);
  expect(tint.tintable).toBe(color !== null);
  if (color) expect(tint.color).toBe(color);
  // It could be given a colour once, and still shows that.
  expect(tint.isShown).toBe(color !== null || body.startsWith("<rect"));
});

test("subtitles show the line of the moment in a film, from its first frame on", async () => {
  const { world, scene } = createScene(new OfflineAudioContext(1, RATE, RATE));
  const text =
    "1\n00:00:00,000 --> 00:00:01,000\nhello world\n\n2\n00:00:01,000 --> 00:00:02,000\ngood night\n";
  const asset = {
    id: "talk",
    name: "talk.srt",
    type: "TRANSCRIPT",
    mimeType: "application/x-subrip",
    handle: { kind: "file", name: "talk.srt", getFile: async () => new File([text], "talk.srt") },
  } as unknown as AssetRecord;
  // Emptied so that the count after the insertion shows that a subtitle clip is undone in a single
  // step.
  world.history.clear();
  const clip = await addClip(world, scene, asset);
  expect(world.history.undoCount).toBe(1);
  world.mode = "offline-video";
  const { Computed, Cache } = world.components;
  expect(Cache.fills[clip]).toHaveLength(1);
  const shown: (string | undefined)[] = [];
  // At 30 frames per second these are 0, 1.5 and 3 seconds: in the first line, in the second, and
  // past the last, where the text has to be empty.
  for (const frame of [0, 45, 90]) {
    Computed.localTime[scene] = frame;
    updateLocalTimes(world, scene, scene);
    world.promises = [];
    syncEntityMedia(world, scene, scene);
    // Even the first frame gets its text after this one wait, without a second sync, so an export
    // does not miss the opening line.
    await Promise.all(world.promises);
    shown.push(Computed.chars[clip]);
  }
  expect(shown).toEqual(["hello world", "good night", ""]);
});

// The last two values are the clip to which the loop jumps and the film frame expected there.
// Backwards from frame 30 the scene soon wraps to its end, the last of the second clip's 300
// frames, 299. In the other row the area ends ten frames ahead and starts over at 60, within the
// first clip.
test.each<[string, { speed: number; at: number; area?: { start: number; end: number } }, number, number]>([
  ["backwards", { speed: -1, at: 30 }, 1, 299],
  ["a part of a scene", { speed: 1, at: 990, area: { start: 60, end: 1000 } }, 0, 60],
])(
  "a loop that plays %s has the film ready to which it jumps",
  async (_way, { speed, at, area }, which, frame) => {
    const { world, scene } = createScene(new OfflineAudioContext(1, RATE, RATE));
    const film = { width: 320, height: 180, frameRate: 30, duration: 10 };
    const clips: number[] = [];
    for (const delay of [0, 900]) {
      const clip = await addClip(world, scene, await fixtureAsset("frames.mp4", film));
      setComponent(world, clip, world.components.Delay, delay);
      clips.push(clip);
    }
    const clip = clips[which]!;
    const { Cache, Computed, Playback, Workarea } = world.components;
    if (area) setComponent(world, scene, Workarea, area);
    setComponent(world, scene, Playback, { playing: 1, speed });
    Computed.localTime[scene] = at;
    updateLocalTimes(world, scene, scene);
    const sought = () => {
      syncEntityMedia(world, scene, scene);
      // Until the sync has opened a decoder this is undefined, and the poll tries again. The
      // playhead does not move, so the clip is opened only because the jump is near.
      const decoder = world.components.VideoDecoder[Cache.fills[clip]![0]!] as VideoPreviewSource | undefined;
      return decoder?.currentFrame;
    };
    await expect.poll(sought).toBe(frame);
    deleteEntity(world, scene);
  },
);

test("an effect that works out something for each picture hears when a folder of pictures shows another", async () => {
  const { handle } = await fixtureAsset("picture.png", picture);
  const names = ["walk_001.png", "walk_002.png"];
  // Both names lead to the same file, so the pictures look alike and only the number given to each
  // can tell them apart.
  const directoryHandle = { values: () => names.map((name) => ({ ...handle, kind: "file", name })) };
  const asset = { ...(await fixtureAsset("picture.png", picture)), type: "SEQUENCE", directoryHandle };
  const decoder = new FrameSequenceDecoder(asset as unknown as AssetRecord, false);
  const seen = new Set<number>();
  for (const frame of [0, 1]) {
    await decoder.seekTo(frame, 24);
    seen.add(shownPictureOf(decoder.toBitmap()!));
  }
  decoder.dispose();
  // A set drops repeated values, so a number that stayed the same for the second picture would
  // leave just one.
  expect(seen.size).toBe(2);
});
