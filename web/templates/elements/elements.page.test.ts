/*
 * Runs small programs against a real stage and checks what becomes of them: layers in the world,
 * steps in the undo history, and pixels in rendered pictures. Most tests take a stage with an
 * empty scene, insert a program's source text, and then read component arrays by the entity ids
 * that come back. Tests of programs that go on set the scene's local time by hand, run the frame
 * system once, and then look at the layers. Where the components alone would prove too little,
 * frames are encoded and sampled at fractions of their width and height. The last test drives the
 * deferred work directly, with assets whose files come when the test says so.
 */
import { createImageEncoder } from "@canvas/offline";
import { addScene } from "@canvas/offline/testing";
import { createStage } from "@canvas/run/stage.testing";
import { duplicateSelection } from "@document/clips";
import { collectMemoryReports } from "@document/live";
import { runFrameSystem } from "@document/loop/registry";
import type { AssetRecord } from "@document/sources";
import {
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  isLive,
  parentOf,
  queryEntities,
  selectEntitiesOnly,
  selectedLayers,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { ensureShaderHost } from "@picture/effects/painters/hosts";
import { fixtureFile, pixelAt } from "@picture/media/testing/fixtures";
import { expect, test, vi } from "vitest";
import {
  insertProgramNodes,
  type ProgramMediaRequest,
  patchProgramNodes,
  programMedia,
  resumePrograms,
} from ".";
import { DeferredWork } from "./deferred-work";
import { ENGINE_ELEMENT_MODULE } from "./module";

/**
 * Wraps one expression into a module whose default export returns it. Bodies call elements as
 * plain functions, and children mostly stand behind getters, so they are made when the parent
 * reads them rather than before the parent exists. An element that a body uses must be in this
 * import list; tests that need others, such as `ShaderPaint` or `useTicker`, write their own
 * module.
 */
const program = (body: string) => `
  import { Html, Surface, Rect, Image, Text, Group, Sequence, Ellipse, LinearGradientPaint, ColorStop, generate } from "velk-host:@velk/jsx";
  export default () => ${body};`;

/**
 * Encodes the given frames of one entity, which may be a scene or a single clip, and gives back
 * one bitmap per frame in the order asked. At a scale of 0.25 a 640 by 360 scene becomes 160 by
 * 90, so callers sample by fractions and not by pixel positions.
 */
async function pictures(world: EditorWorld, eid: number, frames: number[]): Promise<ImageBitmap[]> {
  const encoder = await createImageEncoder(world, { eid, frames, scale: 0.25, blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error("No pictures");
  return Promise.all(result.data.map(({ blob }) => createImageBitmap(blob!)));
}

const pictureAddress = async () => URL.createObjectURL(await fixtureFile("picture.png"));

/**
 * The scene is 90 frames long. Times in seconds count 30 frames each throughout these tests, so
 * that is three seconds.
 */
async function emptyScene() {
  const { world } = await createStage();
  return { world, scene: addScene(world, { length: 90 }), c: world.components };
}

test("a fill in WGSL runs when a program has set it, and not when only a document brings it", async () => {
  const { world, scene, c } = await emptyScene();
  // The random number makes a text that no earlier run can have set, so a positive answer below
  // can come from this insertion alone.
  const wgsl = `@fragment fn main() -> @location(0) vec4f { return vec4f(${Math.random()}); }`;
  const [rect] = await insertProgramNodes(world, {
    parentId: scene,
    code: `import { Rect, ShaderPaint } from "velk-host:@velk/jsx";
      export default () => Rect({ get children() { return ShaderPaint({ wgsl: ${JSON.stringify(wgsl)} }); } });`,
  });
  const fill = c.Cache.fills[rect!]![0]!;
  expect(ensureShaderHost(world, fill)).not.toBeNull();
  // One added space makes another text, although the shader means the same. Writing the component
  // directly stands for a document that brings its own code, and permission goes by the exact
  // text, so no host is given.
  setComponent(world, fill, c.Shader, { code: `${wgsl} ` });
  expect(ensureShaderHost(world, fill)).toBeNull();
});

test("a program's elements become layers, as one step", async () => {
  const { world, scene, c } = await emptyScene();
  const behind = await insertProgramNodes(world, {
    code: program("Rect({ name: 'First' })"),
    parentId: scene,
  });
  const steps = world.history.undoCount;
  const [group] = await insertProgramNodes(world, {
    parentId: scene,
    index: 0,
    code: program(`Group({ name: "Card", start: 1, get children() { return [
      Rect({ width: 200, height: 100.4, x: 10.6, opacity: 1.5, fill: "tomato", cornerRadius: 8,
        rotation: [{ time: 1, value: 90, easing: "linear" }, { time: 0, value: 45 }],
        get children() { return LinearGradientPaint({ get children() { return [
          ColorStop({ offset: 0, color: "#ff0000" }), ColorStop({ offset: 1, color: "blue", opacity: 0.5 })]; } }); } }),
      Text({ fontSize: 48, fill: "#123456", sourceIn: "15f", end: 2, children: "Hello" }),
    ]; } })`),
  });
  // The group, its two layers, their fills and the keyframes together count as a single step,
  // which is why one undo further down removes them all. Index 0 puts the group before the
  // rectangle that was there.
  expect(world.history.undoCount).toBe(steps + 1);
  expect(stackingOrderOf(world, scene)).toEqual([group, ...behind]);
  const [card, text] = stackingOrderOf(world, group!) as [number, number];
  // Positions and sizes are rounded to whole pixels, 10.6 to 11 and 100.4 to 100, and an opacity
  // of 1.5 is held to 1.
  expect([c.Position.x[card], c.Size.height[card], c.Appearance.opacity[card]]).toEqual([11, 100, 1]);
  // The keyframes are given out of order, with time 1 before time 0. The layer's own rotation is
  // still 45, the value at time 0, and both keyframes share one track.
  expect([c.Rotation[card], c.Cache.keyframeTracks[card]?.length]).toEqual([45, 1]);
  expect(c.Cache.fills[card]!.map((fill) => c.Paint[fill])).toEqual([3, 0]);
  expect([c.Chars[text], c.Color[c.Cache.fills[text]![0]!]]).toEqual(["Hello", 0x123456]);
  // The group starts at 1 second, so its delay is 30 frames. The text skips 15 frames of its
  // source, and a delay of -15 makes up for them so that it still begins with the group. Its end
  // at 2 seconds is frame 60, which in source frames is 60 + 15 = 75.
  expect([c.Delay[group!], c.Delay[text], c.Trim.start[text], c.Trim.end[text]]).toEqual([30, -15, 15, 75]);
  world.history.undo();
  expect(stackingOrderOf(world, scene)).toEqual(behind);

  // The second patch names the end alone, so the start of 30 frames from the first one must
  // survive it.
  await patchProgramNodes(world, [{ id: behind[0]!, x: 5, start: 1 }]);
  await patchProgramNodes(world, [{ id: behind[0]!, end: 2 }]);
  expect([c.Position.x[behind[0]!], c.Computed.start[behind[0]!], c.Computed.end[behind[0]!]]).toEqual([
    5, 30, 60,
  ]);
});

test("what stands in a sequence plays one after another", async () => {
  const { world, scene, c } = await emptyScene();
  const code = program(`Sequence({ get children() { return [
    Rect({ end: 1 }), Sequence({ get children() { return [Rect({ end: 1 }), Rect({ end: 1 })]; } }), Rect({ end: 2 })]; } })`);
  const [sequence] = await insertProgramNodes(world, { code, parentId: scene });
  const spans = (eid: number) =>
    stackingOrderOf(world, eid).map((one) => [c.Computed.start[one], c.Computed.end[one]]);
  // Start times follow from the lengths before them: one second gives 0 to 30, the inner sequence
  // lasts as long as its two children together, 30 to 90, and the last one takes two seconds, 90
  // to 150.
  expect(spans(sequence!)).toEqual([
    [0, 30],
    [30, 90],
    [90, 150],
  ]);
});

test.each([
  ["Rect({ start: 2, end: 1 })", "`end` must be after `start`, got start=60, end=30"],
  ["Rect({ x: 'left' })", "`x` must be a number, value: left"],
  [
    "Rect({ animations: [{ type: 'fade', phase: 'on' }] })",
    'animation `phase` must be "in" or "out", value: on',
  ],
  // This browser has it only where it is asked for at its start.
  ["Html({ width: 10 })", "<Html> requires the html-in-canvas API"],
  ["Rect({ src: 'nothing' })", "1 pipeline stage(s) failed:\nnothing: This is no file of the project"],
  ["Surface({ width: 640, height: 360, src: 'nothing' })", "This is no file of the project"],
  ["Rect({ transition: {} })", "`transition` needs a <Sequence>"],
  ["Rect({ children: 'text' })", "this element cannot contain text"],
  ["Rect({ scene: 'main', width: 10, height: 10 })", "a scene cannot be nested"],
])("%s is refused, and leaves nothing", async (body, reason) => {
  // A program can fail while its elements are made or later, when its files are fetched. In either
  // case the scene must be empty, the undo count unchanged, and the memory reports the same as
  // before, so hosts and canvases made on the way must be given back.
  const { world, scene } = await emptyScene();
  const steps = world.history.undoCount;
  const memory = collectMemoryReports();
  await expect(insertProgramNodes(world, { code: program(body), parentId: scene })).rejects.toThrow(reason);
  expect([stackingOrderOf(world, scene), world.history.undoCount]).toEqual([[], steps]);
  expect(collectMemoryReports()).toEqual(memory);
});

test("what a program has made is made once, while the person goes on working", async () => {
  const { world, scene, c } = await emptyScene();
  const asked: ProgramMediaRequest[] = [];
  let finish = () => {};
  const finished = new Promise<void>((go) => {
    finish = go;
  });
  // The lent function notes the request and then waits for `finish`, which keeps the insertion
  // open as long as the test needs it.
  const restore = lendSlots(programMedia, {
    async sendGenerationRequest(_world, request) {
      asked.push(request);
      await finished;
      return { generationId: `made-${asked.length}`, urls: [await pictureAddress()] };
    },
  });
  const lemon = "generate.image({ prompt: 'A lemon', aspectRatio: '1:1' })";
  const code = program(`[Image({ src: ${lemon} }), Image({ src: ${lemon}, x: 400 })]`);
  const inserting = insertProgramNodes(world, { code, parentId: scene });
  // Both layers are marked while the one request is under way, so waiting for two marks ensures
  // that the insertion has come to its generating stage before the person's own step is made.
  await expect.poll(() => queryEntities(world, [c.Generating]).length).toBe(2);
  const own = await world.history.transaction("Own", () => createEntity(world));
  finish();
  const [first, second] = await inserting;
  // Two images with equal prompts and settings lead to one request, and both end up with the same
  // asset.
  expect(asked).toMatchObject([{ type: "image", prompt: "A lemon", aspectRatio: "1:1", refIds: [] }]);
  const shown = (eid: number) => c.AssetId[c.Cache.fills[eid]![0]!];
  expect([shown(first!), c.Size.width[first!]]).toEqual([shown(second!), 1024]);
  // The person's step ended first and so lies below the insertion. Undoing takes back the
  // program's layers and leaves the person's entity alive.
  expect(world.history.undoLabels.slice(-2)).toEqual(["Own", "Insert nodes"]);
  world.history.undo();
  expect([stackingOrderOf(world, scene), isLive(world, own)]).toEqual([[], true]);
  await insertProgramNodes(world, { code, parentId: scene });
  expect(asked).toHaveLength(1);

  restore();
  // A request that is refused must take the marks off again, or the layers would count as
  // generating for good.
  const other = program("Image({ src: generate.video({ prompt: 'A lemon', duration: 7 }) })");
  await expect(insertProgramNodes(world, { code: other, parentId: scene })).rejects.toThrow("of 7s");
  expect(queryEntities(world, [c.Generating])).toEqual([]);
});

test("what a program draws on a canvas shows in pictures, too", async () => {
  const { world, scene } = await emptyScene();
  const draw = `(canvas) => {
    const context = canvas.getContext("2d");
    context.fillStyle = "#00ff00";
    context.fillRect(0, 0, canvas.width / 2, canvas.height);
  }`;
  const code = program(`Surface({ width: 640, height: 360, ref: ${draw} })`);
  const [drawn] = await insertProgramNodes(world, { code, parentId: scene });
  // A drawing lives in a canvas and not in the history, so undoing and redoing the insertion
  // checks that the layer comes back together with what was drawn.
  world.history.undo();
  world.history.redo();
  const seen = async () => {
    const [picture] = await pictures(world, scene, [0]);
    return [pixelAt(picture!, 0.2, 0.5), pixelAt(picture!, 0.8, 0.5)[1]];
  };
  // The left sample is compared in all four channels, the right one in green alone: 255 left of
  // the middle, 0 right of it.
  const half = [[0, 255, 0, 255], 0];
  expect(await seen()).toEqual(half);

  // A copy shows the same, alone and when the project is opened again after many others.
  selectEntitiesOnly(world, [drawn!]);
  duplicateSelection(world);
  deleteEntity(world, drawn!);
  expect(await seen()).toEqual(half);
  for (let i = 0; i < 60; i++) {
    const [other] = await insertProgramNodes(world, { code, parentId: scene });
    deleteEntity(world, other!);
  }
  // Taking the hosts off the copy's fills puts it in the state of a project just opened, with
  // layers but no canvas. The picture must differ first, otherwise the resumed one would prove
  // nothing.
  for (const eid of world.components.Cache.fills[selectedLayers(world)[0]!]!)
    detachComponent(world, eid, world.components.SurfaceHost, false);
  expect(await seen()).not.toEqual(half);
  await resumePrograms(world);
  expect(await seen()).toEqual(half);
});

test("a program goes on with the time of its scene, in films from their beginning", async () => {
  const { world } = await createStage();
  const c = world.components;
  const code = `
    import { Rect, useTicker } from "velk-host:@velk/jsx";
    import { Show } from "velk-host:solid-js";
    export default () => {
      const now = useTicker();
      return Rect({ scene: "main", width: 640, height: 360, get children() { return [
        Rect({ get x() { return now.time * 200; }, width: 100, height: 360, fill: "#00ff00" }),
        Show({ get when() { return now.time >= 1; }, get children() {
          return Rect({ x: 540, width: 100, height: 360, fill: "#0000ff" }); } }),
      ]; } });
    };`;
  const [scene] = await insertProgramNodes(world, { code, isRunning: true });
  const show = (seconds: number) => {
    c.Computed.localTimeInSeconds[scene!] = seconds;
    runFrameSystem(world, "playback");
    return stackingOrderOf(world, scene!).map((eid) => c.Position.x[eid] ?? 0);
  };
  // The times go back as well as forth. At 0.5 the second rectangle has to disappear again, and
  // the first stands at 0.5 * 200 = 100.
  expect([show(0), show(1.5), show(0.5), show(2)]).toEqual([[0], [300, 540], [100], [400, 540]]);

  const drawn = await pictures(world, scene!, [0, 30, 60]);
  // Frames 0, 30 and 60 put the green rectangle at 0, 200 and 400 of 640 pixels, so it covers
  // about 0 to 0.16, 0.31 to 0.47 and 0.63 to 0.78 of the width. The first three samples fall into
  // one of these each; the fourth, 0.92, lies in the blue one, which begins at 540 / 640 = 0.84.
  const seen = drawn.map((picture) =>
    [0.08, 0.38, 0.7, 0.92].map((x) => pixelAt(picture, x, 0.5).slice(1, 3)),
  );
  expect(
    seen.map((picture) =>
      picture.map(([g, b]) => (g === 255 && b === 0 ? "green" : b === 255 && g === 0 ? "blue" : "")),
    ),
  ).toEqual([
    ["green", "", "", ""],
    ["", "green", "", "blue"],
    ["", "", "green", "blue"],
  ]);
  // What it shows just now is nothing to store, and nothing to undo.
  expect(world.history.undoLabels).toEqual(["Insert nodes"]);
  // Opened again, it goes on with the layers of its first run, which alone are stored.
  show(0);
  // Stopping the programs leaves their layers in the world, and resuming has to take up those same
  // layers instead of adding new ones.
  for (const program of world.running) program.stop();
  await resumePrograms(world);
  expect(show(1)).toEqual([200, 540]);
});

test("a copy of what a program draws goes on in its layer's time, without the original", async () => {
  const { world, scene, c } = await emptyScene();
  const code = `
    import { Surface, useTicker } from "velk-host:@velk/jsx";
    import { createRenderEffect } from "velk-host:solid-js";
    export default () => {
      const now = useTicker();
      const draw = (canvas) => createRenderEffect(() => { canvas.title = now.time; });
      return Surface({ width: 640, height: 360, start: 1, ref: draw });
    };`;
  const [drawn] = await insertProgramNodes(world, { code, parentId: scene, isRunning: true });
  selectEntitiesOnly(world, [drawn!]);
  duplicateSelection(world);
  const [copy] = selectedLayers(world);
  const show = (seconds: number) => {
    c.Computed.localTimeInSeconds[scene] = seconds;
    runFrameSystem(world, "playback");
    const [fill] = c.Cache.fills[copy!]!;
    return Number((c.SurfaceHost[fill!] as { canvas: HTMLCanvasElement }).canvas.title);
  };
  // The layer starts at 1 second, so scene time 2 is layer time 1. Once the original is deleted,
  // 2.5 must still give 1.5, which shows that the copy has a drawing program of its own.
  expect(show(2)).toBe(1);
  deleteEntity(world, drawn!);
  expect(show(2.5)).toBe(1.5);
});

test("a clip of a program that goes on has a picture of its own, also with a transition", async () => {
  const { world, scene } = await emptyScene();
  const code = program(`Sequence({ get children() { return [
    Rect({ end: 1, width: 640, height: 360, fill: "#00ff00", transition: { duration: 0.2 } }), Rect({ end: 1 })]; } })`);
  const [sequence] = await insertProgramNodes(world, { code, parentId: scene, isRunning: true });
  // The first clip is encoded by itself, not the scene. Its centre must be fully green at frame 0,
  // untouched by the transition or by the clip that follows.
  const [picture] = await pictures(world, stackingOrderOf(world, sequence!)[0]!, [0]);
  expect(pixelAt(picture!, 0.5, 0.5)).toEqual([0, 255, 0, 255]);
});

test("a program that goes on shows other pictures, in films, too", async () => {
  const { world } = await createStage();
  const c = world.components;
  const photoOf = async (color: string) => {
    const canvas = new OffscreenCanvas(64, 36);
    const context = canvas.getContext("2d")!;
    context.fillStyle = color;
    context.fillRect(0, 0, 64, 36);
    return URL.createObjectURL(await canvas.convertToBlob());
  };
  const code = `
    import { Image, Rect, useTicker } from "velk-host:@velk/jsx";
    export default () => {
      const now = useTicker();
      return Rect({ scene: "main", width: 640, height: 360, get children() {
        return Image({ width: 640, height: 360, get src() {
          return now.time < 1 ? "${await photoOf("#ff0000")}" : "${await photoOf("#00ff00")}"; } });
      } });
    };`;
  const [scene] = await insertProgramNodes(world, { code, isRunning: true });
  const [image] = stackingOrderOf(world, scene!);
  const shown = () => c.Cache.fills[image!]!.map((fill) => c.AssetId[fill]);
  const [first] = shown();
  c.Computed.localTimeInSeconds[scene!] = 2;
  runFrameSystem(world, "playback");
  // The new file is loaded after the frame has run, so the change of asset can only be waited for.
  // The fill is replaced and not joined by a second one, and the history gets no further step.
  await expect.poll(() => shown()[0]).not.toBe(first);
  expect([shown().length, world.history.undoLabels]).toEqual([1, ["Insert nodes"]]);
  const drawn = await pictures(world, scene!, [0, 30, 60]);
  // The source changes where the time is no longer below 1, so frame 30, exactly one second,
  // already shows green.
  expect(drawn.map((picture) => pixelAt(picture, 0.5, 0.5).slice(0, 2))).toEqual([
    [255, 0],
    [0, 255],
    [0, 255],
  ]);
  // A person or command that gives the layer another picture sees that one.
  await patchProgramNodes(world, [{ id: image!, src: await photoOf("#0000ff") }]);
  expect(shown()).toHaveLength(1);
});

test.each([true, false])("a program shows what is in a file, running or not (%s)", async (isRunning) => {
  const { world, scene, c } = await emptyScene();
  const code = `
    import { Rect, Text, useFile } from "velk-host:@velk/jsx";
    export default () => {
      const file = useFile(${JSON.stringify(await pictureAddress())});
      return Text({ get children() { return file() ? file().size + " bytes" : "none"; } });
    };`;
  const [text] = await insertProgramNodes(world, { code, parentId: scene, isRunning });
  // The insertion resolves after the file has come, so the text holds the size and not "none",
  // even for a program that does not go on.
  expect(c.Chars[text!]).toBe(`${(await fixtureFile("picture.png")).size} bytes`);
  world.history.undo();
  expect(stackingOrderOf(world, scene)).toEqual([]);
});

test("a scene with the key of another takes its place", async () => {
  const { world, c } = await emptyScene();
  const code = program("Rect({ scene: 'main', width: 300, height: 200 })");
  const [first] = await insertProgramNodes(world, { code });
  await patchProgramNodes(world, [{ id: first!, x: 700 }]);
  const [second] = await insertProgramNodes(world, { code });
  // The later scene takes over the place of the one with the same key, including the 700 that was
  // set by hand after the first insertion.
  expect([parentOf(world, second!), c.Position.x[second!]]).toEqual([null, 700]);
  expect(stackingOrderOf(world, null)).not.toContain(first);
  // The first patch in the list is valid, the second names an unknown id. The whole call is
  // refused, so the position stays at 700.
  await expect(
    patchProgramNodes(world, [
      { id: second!, x: 1 },
      { id: 99_999, x: 1 },
    ]),
  ).rejects.toThrow("no node");
  expect(c.Position.x[second!]).toBe(700);
  expect(() => ENGINE_ELEMENT_MODULE.createElement("Rect")).toThrow("No active mount");
});

test("a picture within page content shows the last source that it was given, and holds no other", async () => {
  const { world } = await emptyScene();
  const held = new Set<string>();
  // The real functions are kept before the spies replace them, since the spies call them. `held`
  // then contains the object URLs made and not yet given back.
  const [create, revoke] = [URL.createObjectURL, URL.revokeObjectURL];
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => {
    const url = create(file);
    held.add(url);
    return url;
  });
  vi.spyOn(URL, "revokeObjectURL").mockImplementation((url) => {
    held.delete(url);
    revoke(url);
  });
  let come = () => {};
  const late = new Promise<void>((resolve) => {
    come = resolve;
  });
  // The width tells the three drawings apart once decoded. Files 1 and 2 wait for `come`, while 3
  // is there at once, so the source asked for last arrives first.
  for (const width of [1, 2, 3]) {
    const text = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="1"/>`;
    const getFile = async () => {
      if (width < 3) await late;
      return new File([text], "drawing.svg", { type: "image/svg+xml" });
    };
    const asset = { id: `${width}`, type: "IMAGE", handle: { kind: "file", name: "drawing.svg", getFile } };
    world.assets.set(asset.id, asset as unknown as AssetRecord);
  }
  const work = new DeferredWork(world, async (change) => change());
  const image = new Image();
  work.setImageSource(image, "3");
  // Before the commit, pictures count among the work it waits for. After it they go to
  // `world.promises`, which is emptied here so that the test can wait for exactly the later ones.
  await work.commit();
  world.promises = [];
  for (const source of ["1", "2", "3"]) work.setImageSource(image, source);
  // The picture's first URL is given back only after the new one has been decoded, hence the wait
  // until the shown one is alone.
  await vi.waitFor(() => expect([...held]).toEqual([image.src]));
  come();
  await Promise.all(world.promises);
  expect([image.naturalWidth, held.size]).toEqual([3, 1]);
  // Released while still loading: the raised change count makes the load stop before it creates a
  // URL, so nothing is left to give back.
  work.setImageSource(image, "1");
  work.release();
  await Promise.all(world.promises);
  expect(held.size).toBe(0);
  vi.restoreAllMocks();
});
