/*
 * Exercises templates whose slots show other frames: how they are rendered, connected, nested,
 * pasted, undone and drawn on the live canvas. Many tests build a source that is red, green and
 * blue in turn and mount a template that refers to it by key, so that the colour in the middle
 * tells which frame of the source was shown. Renders are read from an image encoder; the live
 * canvas is read from a stage that is drawn again until the expected pixel appears. Each test
 * makes a world of its own.
 */
import { createImageEncoder } from "@canvas/offline";
import { addAsset, addClip, addScene, createStage } from "@canvas/offline/testing";
import { copySelection, pasteEntities, selectEntitiesOnly } from "@document/clips";
import { reparentInPlace } from "@document/clips/reparent";
import { ensureEntityKey, frameReference } from "@document/commands";
import { setKeyframe } from "@document/keyframes";
import { runFrameSystem } from "@document/loop";
import {
  appendChild,
  createEntity,
  deleteEntity,
  type EditorWorld,
  EffectType,
  moveToParent,
  parentOf,
  selectedLayers,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { CATALOGUE, type FamilyEntry, loadPreset } from "@templates/catalogue";
import { expect, test, vi } from "vitest";
import { EASE_LINEAR } from "../draw/easing";
import { FAMILIES } from "../families/index";
import {
  canConnectScene,
  connectScenes,
  disconnectScenes,
  listSceneConnections,
  mountTemplatePreset,
  moveSceneConnections,
  moveShotOutOfFrame,
  moveTemplateIntoFrame,
  nestFrame,
  replaceTemplate,
  warnLayersOutsideShotClip,
} from ".";
import { currentTemplate } from "./settings";

const flicker = FAMILIES.get("flicker01")!;
const [RED, GREEN, BLUE] = ["255,0,0", "0,255,0", "0,0,255"];

/** The colour in the middle of a frame at some of its frames. */
async function middles(world: EditorWorld, eid: number, frames: number[]): Promise<string[]> {
  const encoder = await createImageEncoder(world, { eid, frames, blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw result;
  return Promise.all(
    result.data.map(async ({ blob, width = 0, height = 0 }) => {
      // One pixel is enough: the picture is shifted by half its size, so its centre falls on it.
      // Alpha is left out, which makes red read as "255,0,0".
      const context = new OffscreenCanvas(1, 1).getContext("2d")!;
      context.drawImage(await createImageBitmap(blob!), -width / 2, -height / 2);
      return [...context.getImageData(0, 0, 1, 1).data.subarray(0, 3)].join();
    }),
  );
}

const { hostKind: hostOf } = templates;
const templateLayers = (world: EditorWorld, frame: number) =>
  stackingOrderOf(world, frame).filter((layer) => hostOf(world, layer) === "layer");
const box = { width: 320, height: 400 };

/** A frame that is red, then green, then blue, for ten frames each. */
function threeColours(world: EditorWorld): number {
  // The clips lie end to end at frames 0–10, 10–20 and 20–30, so frame 15 is green and a loop has
  // 30 frames. At x 500 the source lies clear of a template 320 wide that is put at 0.
  const scene = addScene(world, { ...box, x: 500, fill: 0, length: 30 });
  for (const [at, fill] of [0xff0000, 0x00ff00, 0x0000ff].entries())
    addClip(world, scene, { ...box, fill }, at * 10, at * 10 + 10);
  return scene;
}

async function showing(world: EditorWorld, source: number, duration = 4) {
  const params = { ...flicker.defaults, count: 1, duration, bezier: EASE_LINEAR, imageFit: "fill" };
  const preset = { slug: "flicker-01", name: "Flicker 01", params };
  const images = [frameReference(ensureEntityKey(world, source))];
  return mountTemplatePreset(world, flicker, preset, { images, size: box, position: { x: 0, y: 0 } });
}

test("the layers of a frame that goes into another before it was drawn stay where they were put", async () => {
  const { world } = await createStage();
  const { Position } = world.components;
  const [destination, frame] = [0, 1].map(() => addScene(world, { ...box, fill: 0, length: 30 }));
  const layer = addClip(world, frame, { width: 50, height: 50, fill: 0 }, 0, 10);
  setComponent(world, layer, Position, { x: 64, y: 80 });
  nestFrame(world, frame, destination, 0);
  expect([Position.x[layer], Position.y[layer]]).toEqual([64, 80]);
});

test("a frame that goes into another keeps its lines, and is still a reel and the one that templates show", async () => {
  const { world } = await createStage();
  const { Key, StrokeStyle, TypeReel } = world.components;
  const [destination, frame] = [0, 1].map(() => addScene(world, { ...box, fill: 0, length: 30 }));
  // The key is what templates refer to. After nesting it has to be on the layer in `destination`,
  // and after the undo on `frame` again, or a slot would lose its source.
  const key = ensureEntityKey(world, frame);
  setComponent(world, frame, TypeReel, { scale: 1, ...box });
  setComponent(world, frame, StrokeStyle, { width: 12 });
  nestFrame(world, frame, destination, 0);
  const [layer] = stackingOrderOf(world, destination);
  expect([Key[layer], TypeReel.width[layer], StrokeStyle.width[layer]]).toEqual([key, box.width, 12]);
  world.history.undo();
  expect(Key[frame]).toBe(key);
});

test("a layer that is put into a shot which plays at another time is told of", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { ...box, fill: 0, length: 300 });
  const template = await showing(world, threeColours(world), 2);
  moveTemplateIntoFrame(world, template, scene, 120);
  const [shot] = selectedLayers(world);
  // The shot went in at frame 120. The early layer ends at 60, before it, while the late one runs
  // from 150 to 210 and overlaps it, so of the two just the early one is to be told of.
  const [early, late] = [0, 150].map((at) =>
    addClip(world, scene, { width: 50, height: 50, fill: 0 }, at, at + 60),
  );
  for (const layer of [early, late]) moveToParent(world, layer, shot);
  const warning = vi.fn();
  const giveBack = lendSlots(notices, { warning });
  warnLayersOutsideShotClip(world, shot, [late]);
  expect(warning).not.toBeCalled();
  warnLayersOutsideShotClip(world, shot, [early, late]);
  const seconds = (frames: number) => `${(frames / world.frameRate).toFixed(1)}s`;
  expect(warning).toHaveBeenCalledExactlyOnceWith(
    "The layer doesn’t show yet",
    expect.stringContaining(`(${seconds(0)}–${seconds(60)}) sits entirely outside`),
  );
  giveBack();
});

test("a slot shows another frame at the slot's own time, and again from its start", async () => {
  const { world } = await createStage();
  const source = threeColours(world);
  const template = await showing(world, source);
  // On the canvas the source stands at frame 25, in blue. The render has to go by the template's
  // time instead, and must leave this value alone. With 30 frames to a loop, 35 comes round to 5
  // and is red.
  world.components.Computed.localTime[source] = 25;
  expect(await middles(world, template, [5, 15, 25, 35])).toEqual([RED, GREEN, BLUE, RED]);
  expect(world.components.Computed.localTime[source]).toBe(25);
  // What was cut off its beginning shows nowhere.
  setComponent(world, source, world.components.Trim, { start: 10, end: 30 });
  // The trim leaves 20 frames from frame 10 on: 5 shows 10 + 5 = 15, green; 15 shows 25, blue; 25
  // wraps to 5 and is green again.
  expect(await middles(world, template, [5, 15, 25])).toEqual([GREEN, BLUE, GREEN]);
});

test("a template never comes to lie in a scene that it shows, whichever way it gets there", async () => {
  const { world } = await createStage();
  const [source, home] = [threeColours(world), addScene(world, { ...box, x: 1000, fill: 0, length: 30 })];
  moveTemplateIntoFrame(world, await showing(world, source), home);
  const [layer] = stackingOrderOf(world, home);
  const inner = addScene(world, { width: 50, height: 50, length: 30 });
  reparentInPlace(world, inner, source);
  // `layer` shows `source` and `home` contains `layer`, so either of them inside `source`, or
  // inside `inner` which is a part of it, would make the source show itself. A refusal must not
  // leave anything half moved: the parents are compared after the four attempts.
  for (const moved of [layer, home]) {
    for (const parent of [source, inner]) expect(() => reparentInPlace(world, moved, parent)).toThrow();
  }
  expect([parentOf(world, layer), parentOf(world, home)]).toEqual([home, null]);
  selectEntitiesOnly(world, [layer]);
  copySelection(world);
  selectEntitiesOnly(world, [source]);
  // With the source selected, the copy could land inside it and show its own parent. The paste
  // still succeeds, and the copy becomes a scene of its own.
  expect(pasteEntities(world)).toBe(true);
  await vi.waitFor(() => expect(hostOf(world, selectedLayers(world)[0])).toBe("scene"));
  expect(await middles(world, selectedLayers(world)[0], [5, 15])).toEqual([RED, GREEN]);
});

test("a frame that a template shows is still shown once its own template is a part of it, or fills it again", async () => {
  const { world } = await createStage();
  const shown = await showing(world, threeColours(world));
  const consumer = await showing(world, shown);
  const dock = CATALOGUE.find((entry): entry is FamilyEntry => entry.slug === "dock-01")!;
  await replaceTemplate(world, shown, dock.family, await loadPreset(dock));
  const sources = () => listSceneConnections(world).filter((one) => one.consumer === consumer);
  expect(sources()).toMatchObject([{ source: shown }]);
  // The dock is now a layer within `shown`. Putting flicker into that layer makes `shown` a
  // template itself again, and the consumer has to stay connected to the same entity throughout.
  const [layer] = templateLayers(world, shown);
  await replaceTemplate(world, layer, flicker, (await flicker.load()).presets[0]);
  expect(sources()).toMatchObject([{ source: shown }]);
  expect([hostOf(world, shown), hostOf(world, consumer)]).toEqual(["scene", "scene"]);
});

test("photos of a small frame are fine in a large slot from the first picture on", async () => {
  const { world } = await createStage();
  const size = { width: 1638, height: 2048 };
  // Two rows of it make one of the slot: of a coarser copy only grey would be left.
  const lines = new OffscreenCanvas(2 * size.width, 2 * size.height);
  const context = lines.getContext("2d")!;
  context.fillStyle = "#ffffff";
  // White on two rows of every four. JPEG has no transparency, so the rest turns black, and halved
  // to the slot's height the photo has white and black rows in turn.
  for (let y = 0; y < lines.height; y += 4) context.fillRect(0, y, lines.width, 2);
  const file = new File([await lines.convertToBlob({ type: "image/jpeg", quality: 1 })], "lines", {
    type: "image/jpeg",
  });
  const photo = addAsset(world, file, { width: lines.width, height: lines.height });
  const params = { ...flicker.defaults, count: 1, imageFit: "fill" };
  const preset = { slug: "flicker-01", name: "Flicker 01", params };
  // The small frame is 320 × 400. Drawn at 2048 / 400 = 5.12 pixels to a unit it comes to about
  // 1638 × 2048, the size of the large template; at one pixel to a unit the lines would blur.
  const small = await mountTemplatePreset(world, flicker, preset, { images: [photo], size: box });
  const images = [frameReference(ensureEntityKey(world, small))];
  const large = await mountTemplatePreset(world, flicker, preset, { images, size });
  const encoder = await createImageEncoder(world, { eid: large, frames: [0], blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw result;
  // Reads sixteen pixels down column 800 from row 1000, and of each the red value. Sharp rows lie
  // near 0 and 255, blurred ones would be almost equal, so a spread over 200 tells them apart.
  const column = new OffscreenCanvas(1, 16).getContext("2d")!;
  column.drawImage(await createImageBitmap(result.data[0]!.blob!), -800, -1000);
  const rows = column.getImageData(0, 0, 1, 16).data.filter((_, at) => at % 4 === 0);
  expect(Math.max(...rows) - Math.min(...rows)).toBeGreaterThan(200);
});

test("frames that show each other come to an end", async () => {
  const { world } = await createStage();
  const source = threeColours(world);
  const first = await showing(world, source);
  // Two steps deep: `second` shows `first`, which shows `source`. Frame 15 of the outermost has to
  // reach frame 15 of the innermost through both, and the render has to end.
  const second = await showing(world, first);
  expect(await middles(world, second, [5, 15])).toEqual([RED, GREEN]);
});

test("frames are connected, moved and taken away in one step each, and a deleted one comes back with an undo", async () => {
  const { world } = await createStage();
  const [first, second] = [threeColours(world), threeColours(world)];
  const preset = { slug: "flicker-01", name: "Flicker 01", params: flicker.defaults };
  const template = await mountTemplatePreset(world, flicker, preset, { size: box });
  const other = await mountTemplatePreset(world, flicker, preset, { size: box });
  const sources = (host: number) =>
    listSceneConnections(world).flatMap(({ consumer, source }) => (consumer === host ? source : []));
  const steps = () => world.history.undoCount;
  const before = steps();
  // Of the four, the template itself and the repeated `first` are left out, so two are connected.
  // Connecting what is connected already answers 0 and leaves no undo step, which is why the count
  // goes up by one after both calls.
  expect(connectScenes(world, template, [first, template, second, first])).toBe(2);
  expect(connectScenes(world, template, [first])).toBe(0);
  expect([sources(template), steps()]).toEqual([[first, second], before + 1]);
  // It would show itself.
  expect(connectScenes(world, other, [template])).toBe(1);
  expect(canConnectScene(world, template, other)).toBe(false);

  moveSceneConnections(
    world,
    listSceneConnections(world).filter(({ source }) => source === first),
    other,
  );
  // Three steps by now: the two frames, then `other`, then this move, which takes `first` from one
  // template and adds it to the other in a single step.
  expect([sources(template), sources(other), steps()]).toEqual([[second], [template, first], before + 3]);
  world.history.transaction("Delete", () => deleteEntity(world, second));
  expect(sources(template)).toEqual([]);
  world.history.undo();
  expect(sources(template)).toEqual([second]);
  world.history.undo();
  expect(sources(template)).toEqual([first, second]);
});

test("a dock shows a frame as the person's own icon, until that is taken away", async () => {
  const { world } = await createStage();
  const [first, second] = [threeColours(world), threeColours(world)];
  const mockup = FAMILIES.get("mockup01")!;
  const params = { ...mockup.defaults, device: "dock" };
  const dock = await mountTemplatePreset(
    world,
    mockup,
    { slug: "dock-01", name: "Dock 01", params },
    { size: box },
  );
  const icon = () => currentTemplate(world, dock)!.params.storyAvatar;
  const before = world.history.undoCount;
  // A dock has a single place, so the first of the two goes in and the second is passed over.
  // Connecting the same frame again changes nothing, whereas another one takes its place.
  expect([connectScenes(world, dock, [first, second]), connectScenes(world, dock, [first])]).toEqual([1, 0]);
  expect(listSceneConnections(world).map(({ source }) => source)).toEqual([first]);
  expect(connectScenes(world, dock, [second])).toBe(1);
  expect(listSceneConnections(world).map(({ source }) => source)).toEqual([second]);
  disconnectScenes(world, listSceneConnections(world));
  expect([icon(), currentTemplate(world, dock)!.params.storyAvatarMode]).toEqual([undefined, "none"]);
  world.history.undo();
  expect(icon()).toBe(frameReference(world.components.Key[second]!));
  // Two steps are left: `first` connected, then replaced by `second`. The connection that answered
  // 0 made none, and taking the icon away has been undone.
  expect(world.history.undoCount).toBe(before + 2);

  // Of two that are moved there it takes one, and the other one stays.
  const preset = { slug: "flicker-01", name: "Flicker 01", params: flicker.defaults };
  const slots = await mountTemplatePreset(world, flicker, preset, { size: box });
  connectScenes(world, slots, [first, second]);
  const shown = (host: number) => listSceneConnections(world).filter(({ consumer }) => consumer === host);
  moveSceneConnections(world, shown(slots), dock);
  expect([shown(dock), shown(slots)].map((list) => list.map(({ source }) => source))).toEqual([
    [first],
    [second],
  ]);
});

test("a template moves into a frame and out of it again, with its colours, effects, place and undo steps", async () => {
  const { world, draw } = await createStage();
  const { Cache, Computed, CornerRadius, Effect, Key, Position, WorldTransform } = world.components;
  const scene = addScene(world, { x: 1000, y: 100, width: 800, height: 600, fill: 0xffffff, length: 200 });
  const photo = addClip(world, scene, { width: 800, height: 600, fill: 0x808080 }, 0, 200);
  const title = addClip(world, scene, { x: 500, width: 50, height: 50 }, 0, 200);
  const sources = threeColours(world);
  const earlier = await showing(world, sources);
  moveTemplateIntoFrame(world, earlier, scene);
  const [below] = selectedLayers(world);
  const template = await showing(world, sources);
  const effect = createEntity(world);
  setComponent(world, effect, Effect, { type: EffectType.SATURATE, value: 1 });
  appendChild(world, effect, template);
  setComponent(world, template, Position, { x: 1100, y: 200 });
  setComponent(world, template, CornerRadius, 20);
  for (const [time, value] of [
    [0, 0.5],
    [1, 1],
  ] as const)
    setKeyframe(world, template, "opacity", { time, value });
  draw();
  const key = Key[template];
  const steps = world.history.undoCount;
  moveTemplateIntoFrame(world, template, scene);
  draw();
  const [layer] = selectedLayers(world);
  // The place on the page is kept, so it is now counted from the scene's corner: 1100 − 1000 = 100
  // and 200 − 100 = 100. The key goes along, so that what refers to the template still finds it.
  expect([parentOf(world, layer), Position.x[layer], Position.y[layer], Key[layer]]).toEqual([
    scene,
    100,
    100,
    key,
  ]);
  // In front of all, as everything new.
  expect(stackingOrderOf(world, scene)).toEqual([photo, title, below, layer]);
  expect(Cache.effects[layer]).toEqual([effect]);
  expect([CornerRadius[layer], Computed.opacity[layer]]).toEqual([20, 0.5]);
  // Its middle is not the scene's, but still shows the other frame.
  expect(await middles(world, layer, [5, 15])).toEqual([RED, GREEN]);
  expect(world.history.undoCount).toBe(steps + 1);

  moveToParent(world, layer, null);
  setComponent(world, layer, Position, { x: 50, y: 60 });
  draw();
  const frame = moveShotOutOfFrame(world, layer);
  draw();
  expect([WorldTransform.e[layer], WorldTransform.f[layer], Key[frame]]).toEqual([50, 60, key]);
  expect(Cache.effects[frame]).toEqual([effect]);
  expect([CornerRadius[frame], Computed.opacity[frame]]).toEqual([20, 0.5]);
  expect(await middles(world, frame, [5, 15])).toEqual([RED, GREEN]);
  world.history.undo();
  // Undoes down to the count before the move into the scene, without relying on how many steps the
  // loose edits in between made.
  while (world.history.undoCount > steps) world.history.undo();
  expect([hostOf(world, template), hostOf(world, layer), Key[template]]).toEqual(["scene", null, key]);
  await vi.waitFor(async () => expect(await middles(world, template, [5, 15])).toEqual([RED, GREEN]));
});

test("on the canvas a slot follows what is edited in its frame, also one that comes back", async () => {
  const { world, draw, pixel } = await createStage(320, 400);
  const source = threeColours(world);
  await showing(world, source);
  const seen = async (colour: string) =>
    vi.waitFor(() => {
      // The copy in the slot is renewed on a timer and asynchronously, so a single draw may still
      // show the old colour. Each try steps the systems and draws again.
      for (const system of ["playback", "motion"] as const) runFrameSystem(world, system);
      draw();
      expect(pixel(160, 200).slice(0, 3).join()).toBe(colour);
    });
  await seen(RED);
  const [first] = world.components.Cache.children[source]!;
  setComponent(world, world.components.Cache.fills[first][0], world.components.Color, 0x00ffff);
  await seen("0,255,255");
  world.history.transaction("Delete", () => deleteEntity(world, first));
  await seen("0,0,0");
  // This takes back the deletion alone: the clip returns with the cyan that it was given before,
  // not with red.
  world.history.undo();
  await seen("0,255,255");
});

test("a slot goes on showing another frame after the graphics card was reset", async () => {
  const { world, draw, pixel } = await createStage(box.width, box.height);
  // The spy has to be there before the template is mounted, since it gathers the canvases on which
  // a context is opened. Each comes up once in the set below, however often it asked for its
  // context.
  const open = vi.spyOn(OffscreenCanvas.prototype, "getContext");
  const template = await showing(world, threeColours(world));
  const seen = (frame: number) => {
    world.components.Computed.localTime[template] = frame;
    for (const system of ["playback", "motion"] as const) runFrameSystem(world, system);
    draw();
    return pixel(box.width / 2, box.height / 2)
      .slice(0, 3)
      .join();
  };
  await expect.poll(() => seen(5)).toBe(RED);
  for (const canvas of new Set(open.mock.contexts))
    (canvas as OffscreenCanvas).dispatchEvent(new Event("contextlost"));
  open.mockRestore();
  // On a live canvas a frame that can't be shown is logged and not thrown, so the console has to
  // be watched.
  const failed = vi.spyOn(console, "error");
  // Asks for another frame than before: the red picture kept from frame 5 can't pass for a slot
  // that works again.
  await expect.poll(() => seen(15)).toBe(GREEN);
  expect(failed).not.toHaveBeenCalled();
  failed.mockRestore();
});

test("numbered cards that rest follow the page from dark to light", async () => {
  const { world, draw, pixel } = await createStage(320, 400);
  const preset = { slug: "flicker-01", name: "Flicker 01", params: flicker.defaults };
  await mountTemplatePreset(world, flicker, preset, { images: [], size: box, position: { x: 0, y: 0 } });
  const page = document.documentElement.dataset;
  const seen = async (theme: string, grey: number) => {
    page.kbTheme = theme;
    await vi.waitFor(() => {
      draw();
      expect(pixel(20, 20)[0]).toBe(grey);
    });
    // What stays the same is copied from now on.
    draw();
  };
  try {
    await seen("dark", 0xd8);
    await seen("light", 0xb4);
  } finally {
    // The page is shared with whatever runs after, so the theme goes even when an expectation
    // fails.
    delete page.kbTheme;
  }
});
