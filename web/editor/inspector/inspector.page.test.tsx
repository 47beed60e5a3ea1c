/*
 * Drives the inspector column in a browser against a real document world. Before each test, a
 * stage with one frame of 1080 by 1920 is built, a loop of frame systems keeps derived values
 * current, and the column is mounted over the same world. A test then selects layers, which also
 * empties the undo history, works the controls by role and name, and compares component values and
 * undo steps. The stage, panel, frame and request variables are replaced for each test, so the
 * helpers read them when they are called. Some tests at the end call applyFrameSize directly and
 * look at its result without using the panel.
 */
import "@ui/theme/theme.css";
import { addAsset } from "@canvas/offline/testing";
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { flushLiveReaders } from "@document/live";
import { runFrameSystem } from "@document/loop";
import type { AssetRecord } from "@document/sources";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  activateScene,
  appendChild,
  attachComponent,
  BlendMode,
  CaptionType,
  createEntity,
  detachComponent,
  detachEverywhere,
  EditorTool,
  entityExists,
  GeometryKind,
  hasComponent,
  PaintKind,
  parentOf,
  selectEntitiesOnly,
  setComponent,
  TransitionType,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { provide } from "@ground/basics";
import { ASSET_DRAG_TYPE } from "@library/tiles";
import { applyCaptionLook } from "@picture/media/captions";
import { catalogueEntry, type FamilyEntry, loadPreset } from "@templates/catalogue";
import { editTemplate, listTemplateMounts, mountTemplatePreset, shownTemplate } from "@templates/programs";
import { DocumentContext } from "@ui/controls";
import { doublePress, middleOf, mouse, show } from "@ui/kit/testing";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { libraryAssets } from "../dropped-media";
import { setTemplatePickerRequest } from "../templates/picker-request";
import { getSelectedTemplateSlots, setSelectedTemplateSlots } from "../templates/slots/picked-slots";
import { InspectorColumn } from "./inspector-panel";
import { applyFrameSize } from "./operations/frame-size";
import { loadInspectorSections } from "./shown-sections";

let stage: CanvasTest;
let panel: ReturnType<typeof show>;
let frame: number;
/**
 * Holds the id of the latest animation frame that was asked for, so that afterEach can stop the
 * loop.
 */
let request = 0;

beforeEach(async () => {
  // The column starts this load by itself but doesn't wait for it. Awaiting it here keeps the
  // tests from racing the sections.
  await loadInspectorSections();
  stage = await createCanvasTest();
  const { world } = stage;
  const { ClipsContent, Playback, Scene } = world.components;
  // The null has to be passed: left out, the parent would default to the frame variable, which
  // still holds the frame of the test before.
  frame = layer(GeometryKind.RECT, [0, 0, 1080, 1920], null);
  attachComponent(world, frame, Scene);
  attachComponent(world, frame, ClipsContent);
  setComponent(world, frame, Playback, {});
  activateScene(world, frame);
  const run = () => {
    // Whole frames but for the picture, which nobody looks at.
    for (const name of ["playback", "motion", "transform", "syncDom"] as const) runFrameSystem(world, name);
    // Asking again at the end of each run keeps the loop going, and storing the new id each time
    // means that a single cancel ends it.
    request = requestAnimationFrame(run);
  };
  // The first run is synchronous, so the systems have passed over the frame once before the panel
  // mounts and reads it.
  run();
  panel = show(() => (
    <DocumentContext.Provider value={() => world}>
      <InspectorColumn />
    </DocumentContext.Provider>
  ));
  // Pins the panel to the right edge at a fixed width, which leaves the left of the page free for
  // things such as the fake timeline in a later test.
  Object.assign(panel.style, { position: "fixed", inset: "0 0 0 auto", width: "264px", padding: "0" });
});
afterEach(() => {
  // The loop stops first, since a frame that ran after the stage is disposed would work on a world
  // that is gone. The panel goes before the stage because it reads that world.
  cancelAnimationFrame(request);
  panel.dispose();
  stage.dispose();
});

/**
 * Makes an entity with a shape, a place and a size. The default parent is evaluated at each call,
 * so it is the current test's frame, while null leaves the new layer without a parent.
 */
function layer(kind: GeometryKind, [x, y, width, height]: number[], parent: number | null = frame): number {
  const { world } = stage;
  const { Geometry, Position, Size } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, kind);
  setComponent(world, eid, Position, { x, y });
  setComponent(world, eid, Size, { width, height });
  if (parent !== null) appendChild(world, eid, parent);
  return eid;
}

/**
 * Waits for animation frames one after another, which lets the loop from beforeEach run its
 * systems over a change and the panel follow before the test looks at either.
 */
const frames = async (count = 3) => {
  for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame);
};

/** Selects layers and forgets how they came to be. */
async function select(...layers: number[]) {
  // Works on the Selected component directly instead of pressing on a canvas. Without arguments it
  // leaves nothing selected.
  const { world } = stage;
  detachEverywhere(world, world.components.Selected, false);
  for (const eid of layers) attachComponent(world, eid, world.components.Selected, false);
  // From here undoCount starts at 0, so the counts in the tests cover what the panel did and not
  // how the layers were built.
  world.history.clear();
  await frames();
}

/**
 * The exact match matters: names are otherwise matched by substring, and "Scale" would also find
 * "Scale Y". For a regular expression the option has no effect.
 */
const field = (label: string) => page.getByRole("textbox", { name: label, exact: true });
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const choose = async (role: "menuitem" | "option", name: string) => {
  await page.getByRole(role, { name, exact: true }).click();
  await frames();
};
/**
 * Commits with Enter, as a person would. The keyboard call reads braces and square brackets as key
 * names, so the text must not contain them.
 */
async function type(label: string, text: string) {
  await field(label).click();
  await userEvent.keyboard(`${text}{Enter}`);
  await frames();
}

describe("values", () => {
  test("are typed, stepped and scrubbed, each as one step to undo", async () => {
    const { world } = stage;
    const { Position } = world.components;
    const box = layer(GeometryKind.RECT, [10, 20, 100, 100]);
    await select(box);
    await type("Position X", "100+20*2");
    // The sum follows the usual precedence, 100 + 40. Working from left to right would give 240.
    expect(Position.x[box]).toBe(140);
    expect(world.history.undoCount).toBe(1);

    await field("Position X").click();
    // Faster than frames come.
    await userEvent.keyboard("{ArrowUp}{ArrowUp}{Shift>}{ArrowUp}{/Shift}{Escape}");
    // Two plain steps add 1 each and the one with Shift adds 10, so 140 becomes 152. Escape leaves
    // the field and doesn't take the steps back.
    expect(Position.x[box]).toBe(152);

    // The icon in the field serves as the handle for scrubbing, and it has no name of its own, so
    // it is found through the markup around the input.
    const icon = middleOf(field("Position X").element().parentElement!.querySelector("svg")!);
    const steps = world.history.undoCount;
    await mouse.press(icon.x, icon.y);
    for (const by of [2, 5, 9]) await mouse.drag(icon.x + by, icon.y);
    await mouse.release(icon.x + 9, icon.y);
    // Checks the direction alone, so the test doesn't depend on how many pixels make one unit.
    expect(Position.x[box]).toBeGreaterThan(152);
    // Three moves between press and release are one gesture and must merge into one undo step.
    expect(world.history.undoCount).toBe(steps + 1);
    while (world.history.canUndo) world.history.undo();
    // Undoing everything leads back to the value the layer was made with, so no change went past
    // the history.
    expect(Position.x[box]).toBe(10);
  });

  test("are keyed at the playhead, and written into that key from then on", async () => {
    const { world } = stage;
    const { Keyframe } = world.components;
    const box = layer(GeometryKind.RECT, [10, 20, 100, 100]);
    await select(box);
    // The keyframe button is reached through the slot that wraps this very field, as other fields
    // can have a button of the same kind.
    const key = field("Position X").element().closest("[data-slot=text-field]")!.querySelector("button")!;
    await userEvent.click(key);
    await type("Position X", "64");
    const track = findKeyframeTrack(world, box, "position.x")!;
    // A single value shows that typing wrote into the key that the button had made. A second key
    // at the same time would give two entries.
    expect(keyframesOf(world, track).map((eid) => Keyframe.value[eid])).toEqual([64]);
  });

  test("of several texts are shown as mixed, and change together", async () => {
    const { world } = stage;
    const { Appearance } = world.components;
    // The first text gets no Appearance at all. That is why its blend mode is read with a fallback
    // to 0 further down.
    const texts = [0, 1].map((at) => layer(GeometryKind.TEXT, [0, at * 50, 100, 40]));
    setComponent(world, texts[1], Appearance, { opacity: 0.3, blendMode: BlendMode.MULTIPLY });
    await select(...texts);
    await expect.element(field("Opacity").first()).toHaveValue("Mixed");

    // What lies under the pointer is only shown; each layer gets its own mode back.
    await button(/^Blend mode/).click();
    await page.getByRole("option", { name: "Screen" }).hover();
    // Hovering already writes the mode to both layers, as a preview in the document itself.
    expect(texts.map((eid) => Appearance.blendMode[eid])).toEqual([BlendMode.SCREEN, BlendMode.SCREEN]);
    await userEvent.keyboard("{Escape}");
    await frames();
    // Leaving the list has to restore each layer's own mode, not one shared value: normal for the
    // first and multiply for the second.
    expect(texts.map((eid) => Appearance.blendMode[eid] ?? 0)).toEqual([0, BlendMode.MULTIPLY]);
    // Neither the preview nor its withdrawal may leave anything to undo.
    expect(world.history.undoCount).toBe(0);

    await button(/^Blend mode/).click();
    await choose("option", "Darken");
    expect(texts.map((eid) => Appearance.blendMode[eid])).toEqual([BlendMode.DARKEN, BlendMode.DARKEN]);
    // One undo must lead back to the modes from before the list was opened, not to the last one
    // previewed on the way to Darken.
    world.history.undo();
    expect(texts.map((eid) => Appearance.blendMode[eid] ?? 0)).toEqual([0, BlendMode.MULTIPLY]);
  });
});

test.each([
  ["texts", GeometryKind.TEXT],
  ["a text and a shape", GeometryKind.RECT],
])("%s are painted together", async (_, other) => {
  const { world } = stage;
  const { Cache, Color } = world.components;
  // One layer is a text in both cases and the other varies, so the fill section has to work for
  // equal kinds as well as for mixed ones.
  const layers = [GeometryKind.TEXT, other].map((kind, at) => layer(kind, [0, at * 50, 100, 40]));
  await select(...layers);
  await button("Add fill").click();
  await frames();
  await type("Color", "ff0000");
  // Each layer has exactly one fill of its own, and the colour typed once has reached both.
  expect(layers.map((eid) => Cache.fills[eid].map((fill) => Color[fill]))).toEqual([[0xff0000], [0xff0000]]);
});

test("different pictures of several layers go by no name, and get the same opacity", async () => {
  const { world } = stage;
  const { Appearance, AssetId, Paint } = world.components;
  const fills = ["a.png", "b.png"].map((name, at) => {
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.IMAGE);
    // The files are empty, so the size is given by hand. The differing names are what the panel
    // can't show as one.
    setComponent(world, fill, AssetId, addAsset(world, new File([], name), { width: 4, height: 5 }));
    appendChild(world, fill, layer(GeometryKind.RECT, [0, at * 50, 100, 40]));
    return fill;
  });
  // The opacity sits on the fill and not on its layer. The second fill starts at half, so a common
  // result proves that both were written.
  setComponent(world, fills[1]!, Appearance, { opacity: 0.5 });
  await select(...fills.map((fill) => parentOf(world, fill)!));
  // Text search doesn't look at the value of an input, so this finds the label of the picture and
  // not a mixed opacity field.
  await expect.element(page.getByText("Mixed")).toBeVisible();
  await type("Opacity", "100");
  // The field counts in percent and the component from 0 to 1.
  expect(fills.map((fill) => Appearance.opacity[fill])).toEqual([1, 1]);
});

test("three layers get equal gaps", async () => {
  const { world } = stage;
  const { Position } = world.components;
  const boxes = [
    [0, 40],
    [60, 20],
    [200, 100],
  ].map(([x, width]) => layer(GeometryKind.RECT, [x, 0, width, 40]));
  await select(...boxes);
  await button("More options").click();
  await choose("menuitem", "Distribute horizontal spacing");
  // The layers span 0 to 300 and are 40, 20 and 100 wide, which leaves 140 for two gaps of 70. The
  // outer two stay, and the middle one starts at 40 + 70 = 110.
  expect(boxes.map((eid) => Position.x[eid])).toEqual([0, 110, 200]);
  expect(world.history.undoLabels).toEqual(["Distribute entities"]);
});

test("a single layer is aligned to its frame", async () => {
  const { world } = stage;
  const box = layer(GeometryKind.RECT, [10, 20, 100, 50]);
  await select(box);
  await button("Align right").click();
  await button("Align vertical centers").click();
  // With a single layer the frame is the reference: 1080 - 100 = 980 across, and (1920 - 50) / 2 =
  // 935 down.
  expect(world.components.Position.x[box]).toBeCloseTo(980);
  expect(world.components.Position.y[box]).toBeCloseTo(935);
});

describe("transform rows", () => {
  test("come with their values and go with them, keys included", async () => {
    const { world } = stage;
    const { Rotation } = world.components;
    const box = layer(GeometryKind.RECT, [10, 20, 100, 50]);
    await select(box);
    // A row depends on its component, so an untouched layer shows none for rotation. Setting the
    // component from outside the panel must bring the row in.
    await expect.element(field("Rotation")).not.toBeInTheDocument();
    setComponent(world, box, Rotation, 15);
    // The unit may stand inside the expression: 45° / 2 is read as 22.5.
    await type("Rotation", "45°/2");
    expect(Rotation[box]).toBe(22.5);

    const steps = world.history.undoCount;
    await field("Rotation").click({ button: "right" });
    await choose("menuitem", "Remove row");
    expect(Rotation[box]).toBe(0);
    // Removing the row is one step, and undoing it restores the value together with the row.
    expect(world.history.undoCount).toBe(steps + 1);
    await expect.element(field("Rotation")).not.toBeInTheDocument();
    world.history.undo();
    await expect.element(field("Rotation")).toHaveValue("22.5°");
  });

  test("position a layer at its anchor without moving it", async () => {
    const { world } = stage;
    const { AnchorPosition, LocalTransform, Position } = world.components;
    const box = layer(GeometryKind.RECT, [10, 10, 100, 50]);
    await select(box);
    await button("Add transform").click();
    await choose("menuitem", "Anchor");
    // These two are the translation of the layer's matrix, which is where it is really drawn. They
    // must stay the same while the numbers for its position change.
    const before = [LocalTransform.e[box], LocalTransform.f[box]];
    await field("Anchor X").click({ button: "right" });
    await choose("menuitem", "Position at anchor");
    expect(hasComponent(world, box, AnchorPosition)).toBe(true);
    // The anchor starts in the middle of the layer, so the position becomes 10 + 50 = 60 and 10 +
    // 25 = 35.
    expect([Position.x[box], Position.y[box]]).toEqual([60, 35]);
    expect([LocalTransform.e[box], LocalTransform.f[box]]).toEqual(before);
  });

  test("scale both axes alike, or each by itself", async () => {
    const { world } = stage;
    const { Scale, UniformScale } = world.components;
    const box = layer(GeometryKind.RECT, [10, 10, 100, 50]);
    await select(box);
    await button("Add transform").click();
    await choose("menuitem", "Scale");
    await type("Scale", "150");
    // While the axes are joined, one number in UniformScale holds the scale, with 150 percent
    // stored as 1.5.
    expect(UniformScale[box]).toBe(1.5);
    await button("Separate scale").click();
    await type("Scale Y", "100");
    // Separating carried 1.5 over to both axes, and Y is now 1. The joint field has no common
    // value left, so it shows the placeholder.
    await expect.element(field("Scale")).toHaveAttribute("placeholder", "Mixed");
    await type("Scale", "120");
    expect([Scale.x[box], Scale.y[box]]).toEqual([1.2, 1.2]);
    // Typing into the joint field sets both axes to 1.2 but doesn't join them again.
    expect(hasComponent(world, box, UniformScale)).toBe(false);
  });
});

describe("frames", () => {
  test("take a listed size, and a locked shape follows", async () => {
    const { world } = stage;
    const { KeepAspectRatio, Size } = world.components;
    await select(frame);
    // Locked while the frame is still upright, so the stored ratio is the old one when the new
    // size is picked.
    await button("Lock aspect ratio").click();
    await button("16:9").click();
    expect([Size.width[frame], Size.height[frame]]).toEqual([1920, 1080]);
    // The lock must take over the listed size. With the old ratio, a width of 960 would ask for a
    // height of about 1707 instead of 540.
    expect([KeepAspectRatio.width[frame], KeepAspectRatio.height[frame]]).toEqual([1920, 1080]);
    expect(world.history.undoLabels.at(-1)).toBe("Resize frame");
    await type("Width", "960");
    expect([Size.width[frame], Size.height[frame]]).toEqual([960, 540]);
  });

  test("keep their middle at any width", async () => {
    const { world } = stage;
    const { Position } = world.components;
    // The box spans 440 to 640, so its middle lies on that of the frame, at 540.
    const box = layer(GeometryKind.RECT, [440, 0, 200, 200]);
    await select(frame);
    await field("Width").click();
    await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{Enter}");
    await frames();
    // Six steps make the frame 1086 wide with its middle at 543, so the box starts at 443. The
    // height hasn't changed, and neither has y.
    expect([Position.x[box], Position.y[box]]).toEqual([443, 0]);
    await type("Width", "400");
    // Half of 400 less half of the box is 200 - 100 = 100.
    expect([Position.x[box], Position.y[box]]).toEqual([100, 0]);
  });

  test("lay out what is in them by the size that they had, not by those on the way to another", async () => {
    const { world } = stage;
    const { Position, Size } = world.components;
    // Starts 3 to the right of the middle on purpose, so an offset has to be kept and not merely a
    // centred place.
    const box = layer(GeometryKind.RECT, [443, 0, 200, 200]);
    await select(frame);
    await field("Width").click();
    for (let step = 0; step < 12; step++) await userEvent.keyboard("{ArrowUp}");
    await userEvent.keyboard("{Enter}");
    await frames();
    // Twelve steps widen the frame by 12, and half of that moves the box from 443 to 449. A single
    // step moves it by half a unit, so errors from laying out each step anew would add up here.
    expect([Size.width[frame], Position.x[box]]).toEqual([1092, 449]);
    await type("Width", "1080");
    // Going back to the first width has to give the first place exactly.
    expect(Position.x[box]).toBe(443);
  });

  test("grow with their content under the Scale tool", async () => {
    const { world } = stage;
    const { Position, Size } = world.components;
    const box = layer(GeometryKind.RECT, [100, 200, 50, 60]);
    await select(frame);
    world.selection.tool = EditorTool.SCALE;
    await type("Width", "540");
    // Half the width gives a factor of 0.5, which applies to the height although no ratio is
    // locked, and below to the place and size of the child.
    expect([Size.width[frame], Size.height[frame]]).toEqual([540, 960]);
    expect([Position.x[box], Position.y[box], Size.width[box], Size.height[box]]).toEqual([50, 100, 25, 30]);
    // Choosing the tool isn't a step of its own, so one undo restores the frame and its content
    // together.
    expect(world.history.undoLabels).toEqual(["Scale frame"]);
    world.history.undo();
    expect([Size.width[frame], Position.x[box]]).toEqual([1080, 100]);
  });
});

test("strokes have sides and dashes", async () => {
  const { world } = stage;
  const { StrokeStyle } = world.components;
  const box = layer(GeometryKind.RECT, [10, 10, 100, 50]);
  await select(box);
  await button("Add stroke").click();
  await type("Stroke weight", "3");
  await button("Stroke sides").click();
  await page.getByRole("menuitemradio", { name: "Top" }).click();
  await button("Stroke settings").click();
  await button(/^Stroke style/).click();
  await choose("option", "Dashed");
  const style = [StrokeStyle.sides[box], StrokeStyle.width[box], StrokeStyle.dash[box]];
  // The sides are listed with the top first. The chosen side keeps the weight and the other three
  // get 0, while the width still holds the 3 that was typed.
  expect(style).toEqual([[3, 0, 0, 0], 3, [12, 12]]);
  await type("Dash length", "0");
  await type("Gap length", "0");
  // Dashes and gaps of no length make a plain line, so the style must read as solid without anyone
  // choosing it.
  await expect.element(button("Stroke style Solid")).toBeInTheDocument();
});

test("shadows are edited beside the panel and kept in order", async () => {
  const { world } = stage;
  const { Cache, Computed, InnerShadow, ShadowSpread } = world.components;
  const box = layer(GeometryKind.RECT, [10, 10, 100, 50]);
  await select(box);
  await button("Add shadow").click();
  await button("Add shadow").click();
  await frames();
  const [first, second] = Cache.shadows[box];
  // These are the defaults of a new shadow: a quarter opaque, with a blur of 4 and 4 down.
  expect([Computed.opacity[second], Computed.blur[second], Computed.offsetY[second]]).toEqual([0.25, 4, 4]);

  // The panel lists shadows in the reverse order of the cache: its first row is the second entry,
  // and that is the one which changes below.
  await page.getByRole("button", { name: "000000" }).first().click();
  await button(/^Shadow type/).click();
  await choose("option", "Inner shadow");
  await button("Decrease spread").click();
  expect([hasComponent(world, second, InnerShadow), ShadowSpread[second]]).toEqual([true, -1]);
  // The editor is named after the type of the shadow, so its title follows the change while it
  // stays open.
  await expect.element(page.getByRole("dialog", { name: "Inner shadow" })).toBeInTheDocument();
  await button("Close").click();

  const steps = world.history.undoCount;
  await page.getByText("Inner", { exact: true }).click({ button: "right" });
  await choose("menuitem", "Move down");
  // Down in the list means towards the front of the cached array, for the same reason of reversed
  // order.
  expect(Cache.shadows[box]).toEqual([second, first]);
  expect(world.history.undoCount).toBe(steps + 1);
});

test("effects are added, set, keyed and copied beside the panel, each as one step", async () => {
  const { world } = stage;
  const { Cache, Computed, Effect, Hidden, Keyframe, Shader } = world.components;
  const [box, other] = [layer(GeometryKind.RECT, [10, 10, 100, 50]), layer(GeometryKind.RECT, [0, 0, 9, 9])];
  await select(box);
  // Picking an effect opens its own editor in place of the list. Waiting for that dialog ensures
  // that the next input goes to the new effect.
  const add = async (name: string) => {
    await button("Add effect").click();
    await page.getByRole("dialog", { name: "Effects" }).getByRole("button", { name, exact: true }).click();
    await expect.element(page.getByRole("dialog", { name, exact: true })).toBeInTheDocument();
    await frames();
  };
  await add("Contrast");
  const [contrast] = Cache.effects[box];
  // A new contrast effect starts at 0.8, and adding it counts as one step including that value.
  expect([Effect.value[contrast], world.history.undoCount]).toEqual([0.8, 1]);
  await type("Amount", "30");
  expect([Effect.value[contrast], world.history.undoCount]).toEqual([0.3, 2]);
  // A double press on the slider returns it to the default, 0.8, and this too can be undone.
  doublePress(field("Amount").element().closest("[data-slot=slider-field]")!);
  expect([Effect.value[contrast], world.history.undoCount]).toEqual([0.8, 3]);

  // A changed parameter is the person's own, and an undo brings the preset back.
  await add("Vignette");
  const vignette = Cache.effects[box][1];
  const preset = () => page.getByRole("button", { name: /^Preset / });
  await expect.element(preset()).toHaveTextContent("Classic");
  await type("Amount", "0.3");
  await expect.element(preset()).toHaveTextContent("Custom");
  world.history.undo();
  await expect.element(preset()).toHaveTextContent("Classic");

  // With keyframes, a value goes into the one at the playhead, which is made when missing.
  await page.getByRole("dialog").getByRole("button", { name: "Add keyframe" }).first().click();
  // Moves the playhead by writing the local time of the scene, as no playback runs in this test.
  Computed.localTime[frame] = 20;
  await frames();
  await type("Amount", "0.1");
  const track = findKeyframeTrack(world, vignette, "velk:shader.vignette.amount")!;
  // The key at 0 keeps the 0.6 that the preset had when the button was pressed. The value typed at
  // 20 makes a second key and leaves the first alone.
  expect(keyframesOf(world, track).map((eid) => [Keyframe.time[eid], Keyframe.value[eid]])).toEqual([
    [0, 0.6],
    [20, 0.1],
  ]);

  // Hides one of the two, to see that a copy carries the flag along and keeps the order.
  attachComponent(world, contrast, Hidden);
  await page.getByText("Effects", { exact: true }).click({ button: "right" });
  await choose("menuitem", "Copy");
  await select(other);
  await page.getByText("Effects", { exact: true }).click({ button: "right" });
  await choose("menuitem", "Paste");
  const pasted = Cache.effects[other];
  expect(pasted.map((eid) => hasComponent(world, eid, Hidden))).toEqual([true, false]);
  expect(Shader.uniforms[pasted[1]]).toEqual(Shader.uniforms[vignette]);
  // Equal but not the same object: if the uniforms were shared, editing the pasted effect would
  // change the one it was copied from.
  expect(Shader.uniforms[pasted[1]]).not.toBe(Shader.uniforms[vignette]);
  expect(world.history.undoCount).toBe(1);

  // The editor of an effect that is gone closes, and stays closed when it comes back.
  await page.getByRole("button", { name: "Vignette", exact: true }).click();
  await expect.element(page.getByRole("dialog", { name: "Vignette" })).toBeInTheDocument();
  // Undoes the paste while the editor of a pasted effect is open, so the dialog loses what it
  // edits.
  world.history.undo();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  world.history.redo();
  await frames();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("guides of a frame are listed, measured within limits, and leave with the last one", async () => {
  const { world } = stage;
  const { LayoutGuides } = world.components;
  // Looks the entry up on each call, as an edit may replace the object instead of changing it.
  const guide = () => LayoutGuides.entries[frame][0];
  await select(frame);
  await button("Add layout guide").click();
  await button("Guide settings").click();
  await frames();
  await page.getByRole("dialog", { name: "Grid" }).getByRole("textbox", { name: "Size" }).fill("5000");
  await userEvent.keyboard("{Enter}");
  // 5000 is beyond the limit and is held at 4096, not refused.
  expect(guide()).toMatchObject({ type: "grid", size: 4096 });
  await button(/^Guide Grid|^Grid Guide/).click();
  await choose("option", "Story");
  // Story is not a grid: choosing it turns the same entry into margins with an overlay and renames
  // it.
  expect(guide()).toMatchObject({ type: "margins", overlay: "story", label: "Story" });
  await button("Remove").click();
  await frames();
  // The component goes with its last entry, so no empty list is left on the frame. Nothing that
  // was done to the guide has entered the history.
  expect([hasComponent(world, frame, LayoutGuides), world.history.undoCount]).toEqual([false, 0]);
});

test("the scene tool adds a frame beside what is there", async () => {
  const { world } = stage;
  const { Cache, Color, Position, Size } = world.components;
  await select();
  world.selection.tool = EditorTool.SCENE;
  await page.getByRole("button", { name: /^Square post/ }).click();
  const scene = world.selection.scene!;
  expect([Size.width[scene], Size.height[scene], Color[Cache.fills[scene][0]]]).toEqual([1080, 1080, 0]);
  // The new frame starts 100 beyond the right edge of the old one, 1080 + 100, and is centred on
  // its height: (1920 - 1080) / 2 = 420.
  expect([Position.x[scene], Position.y[scene]]).toEqual([1180, 420]);
  // The tool serves for one frame and then gives way to the move tool.
  expect(world.selection.tool).toBe(EditorTool.MOVE);
  world.history.undo();
  expect(entityExists(world, scene)).toBe(false);
});

test("a clip of a sequence passes into the next one as chosen, for as long as set", async () => {
  const { world } = stage;
  const { Sequential, Transition } = world.components;
  // Puts the frame and a second clip into a sequence, with the clip as a direct child of the
  // group, not of the frame.
  const sequence = createEntity(world);
  attachComponent(world, sequence, world.components.Group);
  attachComponent(world, sequence, Sequential);
  appendChild(world, sequence, frame);
  const clip = layer(GeometryKind.RECT, [0, 0, 100, 100], sequence);
  setComponent(world, clip, Transition, { type: TransitionType.DISSOLVE, duration: 90 });
  await select(clip);
  await button("Dissolve").click();
  // Durations are kept in frames and shown in seconds. Here 90 frames read as 3.0s, so a second
  // has 30.
  await expect.element(field("Duration")).toHaveValue("3.0s");
  await button("Add transition").click();
  await choose("menuitem", "Fade to black");
  // Another kind brings its own duration of 30 frames and doesn't keep the 90 from before.
  expect([Transition.type[clip], Transition.duration[clip]]).toEqual([TransitionType.FADE_TO_BLACK, 30]);
  await type("Duration", "2");
  expect(Transition.duration[clip]).toBe(60);
  await button("Remove transition").click();
  // The three steps are the new kind, the duration and the removal.
  expect([hasComponent(world, clip, Transition), world.history.undoCount]).toEqual([false, 3]);
  world.history.undo();
  expect(Transition.duration[clip]).toBe(60);
});

test("a mask changes between outline and pixels, is released, and removed", async () => {
  const { world } = stage;
  const { Deleted, IsMask, MaskMode } = world.components;
  const box = layer(GeometryKind.RECT, [0, 0, 100, 100]);
  // A mask is an ordinary child of the layer that it cuts, marked by a component.
  const mask = layer(GeometryKind.ELLIPSE, [0, 0, 50, 50], box);
  attachComponent(world, mask, IsMask);
  await select(box);
  await button(/^Mask type/).click();
  await choose("option", "Alpha");
  // The press in the list is none on the row behind it, which would select the mask.
  expect([MaskMode[mask], hasComponent(world, box, world.components.Selected)]).toEqual([1, true]);
  await button("Release mask").click();
  // Releasing takes the mark off and keeps the layer.
  expect([hasComponent(world, mask, IsMask), hasComponent(world, mask, Deleted)]).toEqual([false, false]);
  world.history.undo();
  await button("Remove mask").click();
  // Removing marks the layer as deleted, which leaves the entity in place for an undo.
  expect(hasComponent(world, mask, Deleted)).toBe(true);
});

test("a thousand selected layers change together, and cost the panel little in each frame", async () => {
  const { world } = stage;
  // The places differ and the opacity is the same, so the panel has to compare all thousand layers
  // for each shared field.
  const layers = Array.from({ length: 1000 }, (_, at) => layer(GeometryKind.TEXT, [at, at, 10, 10]));
  await select(...layers);
  await type("Opacity", "50");
  expect(layers.every((eid) => world.components.Appearance.opacity[eid] === 0.5)).toBe(true);
  expect(world.history.undoCount).toBe(1);
  // Measures the work of the live readers by itself, thirty times in a row, apart from painting
  // and the frame systems.
  const times = Array.from({ length: 30 }, () => {
    const start = performance.now();
    flushLiveReaders(world);
    return performance.now() - start;
  });
  // Whatever else the machine does, some of them are undisturbed.
  expect(Math.min(...times)).toBeLessThan(16);
});

test("templates that can't be loaded are counted, also in a group, and can be deleted", async () => {
  const { world } = stage;
  const { Deleted, Key, MountScript } = world.components;
  const group = layer(GeometryKind.RECT, [0, 0, 400, 400]);
  const lost = [1, 2].map((number) => {
    const template = layer(GeometryKind.RECT, [0, 0, 100, 100], group);
    setComponent(world, template, Key, `velk:lost-${number}`);
    // Points at a script asset that was never added, so neither mount can be realized.
    setComponent(world, template, MountScript, { mountId: `${number}`, scriptAssetId: "gone" });
    return template;
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  await templates.realizeMounts(world);
  // The group alone is selected, so the panel has to look inside it to find the two lost
  // templates.
  selectEntitiesOnly(world, [group]);
  await expect.element(page.getByText("2 templates missing")).toBeVisible();
  await page.getByRole("button", { name: "Delete", exact: true }).click();
  // Delete in this notice is aimed at the missing templates and spares the group that holds them.
  expect([group, ...lost].map((eid) => hasComponent(world, eid, Deleted))).toEqual([false, true, true]);
});

test("an icon that is pressed on the canvas gets its picture in the panel", async () => {
  const { world } = stage;
  const entry = catalogueEntry("dock-01") as FamilyEntry;
  await mountTemplatePreset(world, entry.family, await loadPreset(entry));
  const dock = listTemplateMounts(world)[0]!;
  selectEntitiesOnly(world, [dock]);
  await expect.element(page.getByRole("button", { name: "Icons" })).toBeVisible();
  // Stands in for the press on the canvas: the request names the template and its part, and the
  // panel opens the matching picker.
  setTemplatePickerRequest({ host: dock, part: "finder" });
  await expect.element(page.getByRole("dialog", { name: "Finder" })).toBeVisible();
  // The standard pictures in the list are drawn once, not with each frame.
  const draw = vi.spyOn(HTMLCanvasElement.prototype, "getContext");
  await frames(5);
  const drawn = draw.mock.contexts as HTMLCanvasElement[];
  // A small canvas that was drawn and is no longer in the page would mean that the list was
  // rebuilt during these frames.
  expect(drawn.filter((canvas) => canvas.matches(".size-4") && !canvas.isConnected)).toEqual([]);
  draw.mockRestore();

  // They look as on the dock, which is dark now.
  const lightest = () => {
    const icons = [...document.querySelectorAll<HTMLCanvasElement>("canvas.size-4")];
    const grounds = icons.map((icon) => icon.getContext("2d")!.getImageData(2, icon.height / 2, 1, 1).data);
    return Math.max(...grounds.map(([red]) => red!));
  };
  expect(lightest()).toBeGreaterThan(200);
  await page.getByRole("button", { name: "Dark", exact: true }).click();
  // Polls because the icons are drawn again some time after the press, not within it.
  await expect.poll(lightest).toBeLessThan(150);
});

test("Delete takes out the picture that is being adjusted, and not its whole template", async () => {
  const { world } = stage;
  const entry = catalogueEntry("carousel-01") as FamilyEntry;
  const images = ["one", "two", "three"].map((name) =>
    addAsset(world, new File([], name), { width: 4, height: 5 }),
  );
  const host = await mountTemplatePreset(world, entry.family, await loadPreset(entry), { images });
  // Counted from 0, so this opens the second of the three pictures.
  await page.getByRole("button", { name: "Adjust this asset" }).nth(1).click();
  await page.getByRole("button", { name: "Flip horizontal" }).click();
  const reached = vi.fn();
  // Listens at the window, so it hears the key presses that nothing before it has stopped.
  window.addEventListener("keydown", reached);
  onTestFinished(() => window.removeEventListener("keydown", reached));
  // A press in the timeline means what is chosen there.
  const timeline = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => timeline.remove());
  // The region attribute makes this plain element count as the timeline for whoever asks where the
  // last press was.
  timeline.dataset.editorRegion = "timeline";
  Object.assign(timeline.style, { position: "fixed", inset: "auto auto 0 0", width: "90px", height: "50px" });
  await userEvent.click(timeline);
  await userEvent.keyboard("{Delete}");
  // The key got through to the window once and the panel left the pictures alone, although one of
  // them was still open for adjusting.
  expect([reached.mock.calls.length, shownTemplate(world, host)?.images]).toEqual([1, images]);
  reached.mockClear();

  // A press inside the panel brings the Delete key back to the picture being adjusted.
  await page.getByRole("button", { name: "Flip horizontal" }).click();
  await userEvent.keyboard("{Delete}");
  await expect.element(page.getByRole("button", { name: "Add media" })).toBeVisible();
  // Nor does the next press, which follows where the focus is gone.
  await userEvent.keyboard("{Delete}");
  // Two presses of Delete took out just the second picture. The other press found nothing picked
  // and was still kept from the window, where it could have reached the template.
  expect(shownTemplate(world, host)?.images).toEqual([images[0], images[2]]);
  expect(getSelectedTemplateSlots(world.components.Key[host]!)).toEqual(new Set());
  expect(reached).not.toHaveBeenCalled();
});

test.each(["carousel-01", "bento-01"])(
  "Delete takes out what is picked of %s on the canvas, and never goes on with the template",
  async (slug) => {
    const { world } = stage;
    const entry = catalogueEntry(slug) as FamilyEntry;
    const images = ["one", "two", "three"].map((name) =>
      addAsset(world, new File([], name), { width: 4, height: 5 }),
    );
    const host = await mountTemplatePreset(world, entry.family, await loadPreset(entry), { images });
    await expect.element(page.getByRole("button", { name: "Add media" })).toBeVisible();
    // The two templates keep their parts in different places: one counts its blocks, the other its
    // pictures.
    const parts = () => {
      const { params, images } = shownTemplate(world, host)!;
      return (slug === "bento-01" ? (params.blocks as unknown[]) : images).length;
    };
    // Sets the pick directly, as a press on the canvas would, on the second part.
    setSelectedTemplateSlots(world.components.Key[host]!, new Set([1]));
    const before = parts();
    for (let press = 0; press < 3; press++) await userEvent.keyboard("{Delete}");
    // Three presses take out one part. The later two find no pick, and they must not fall through
    // to the template itself.
    expect([parts(), hasComponent(world, host, world.components.Deleted)]).toEqual([before - 1, false]);
  },
);

test("a film that comes late joins the pictures that a template has by then", async () => {
  const { world } = stage;
  const entry = catalogueEntry("carousel-01") as FamilyEntry;
  const photo = (name: string) => addAsset(world, new File([], name), { width: 4, height: 5 });
  const images = [photo("one"), photo("two")];
  const host = await mountTemplatePreset(world, entry.family, await loadPreset(entry), { images });
  const late = photo("late");
  // Does nothing until pull is called, which puts the function that delivers the asset in its
  // place.
  let arrive = () => {};
  const pull = () =>
    new Promise<AssetRecord>((come) => {
      arrive = () => come(world.assets.get(late)!);
    });
  onTestFinished(provide(libraryAssets, { pull }));
  const add = page.getByRole("button", { name: "Add media" });
  await expect.element(add).toBeVisible();
  const dataTransfer = new DataTransfer();
  dataTransfer.setData(ASSET_DRAG_TYPE, "lib:late");
  // A drop made by hand, since the drag only needs to carry the library's type and an id.
  add.element().dispatchEvent(new DragEvent("drop", { bubbles: true, dataTransfer }));

  // Clears the selection while the film is still on its way, so the control that took the drop is
  // gone when it arrives.
  selectEntitiesOnly(world, []);
  await expect.element(add).not.toBeInTheDocument();
  editTemplate(world, host, "Remove", () => ({ images: [images[1]!] }));
  arrive();
  // The late asset is added to the list as it is on arrival. A list remembered from the drop would
  // bring back the picture removed meanwhile.
  await expect.poll(() => shownTemplate(world, host)?.images).toEqual([images[1], late]);
});

test("a camera's path can be edited on after an undo has taken out the selected pin", async () => {
  const { world } = stage;
  const entry = catalogueEntry("parallax-01") as FamilyEntry;
  await mountTemplatePreset(world, entry.family, await loadPreset(entry));
  selectEntitiesOnly(world, listTemplateMounts(world));
  const pins = page.getByRole("button", { name: /^Pin/ });
  const haveCount = (count: number) => expect.poll(() => pins.elements().length).toBe(count);
  await haveCount(6);
  // Selects the last pin, so that pins are added with one selected.
  await pins.nth(5).click();
  for (const count of [7, 8]) {
    await page.getByRole("button", { name: "Add pin" }).click();
    await haveCount(count);
  }
  // Both in one frame.
  world.history.undo();
  // With no wait between the two, the panel goes from eight pins to six at once and never sees
  // seven. The selected pin may then lie beyond the end of the list.
  world.history.undo();
  await haveCount(6);
  // The settings of the pin go with it, and adding another must still work without a valid
  // selection.
  await expect.element(page.getByLabelText("Travel time")).not.toBeInTheDocument();
  await page.getByRole("button", { name: "Add pin" }).click();
  await haveCount(7);
});

test("what lies in the middle stays there in another format, also in a frame that covers the other", () => {
  const { world } = stage;
  const { AdjustmentLayer, Geometry, Position, Scene, Size } = world.components;
  // Covers the outer frame completely and is a scene itself, so it has to take the new size and
  // pass the change on to its own content.
  const inner = layer(GeometryKind.RECT, [0, 0, 1080, 1920]);
  attachComponent(world, inner, Scene);
  const boxes = [frame, inner].map((parent) => layer(GeometryKind.RECT, [440, 860, 200, 200], parent));
  // It would add its own way to that of the layers that it changes.
  const adjustment = layer(GeometryKind.RECT, [0, 0, 1080, 1920]);
  attachComponent(world, adjustment, AdjustmentLayer);
  // The helper gives each layer a shape, which this one must not have.
  detachComponent(world, adjustment, Geometry);
  const places = () => boxes.map((box) => [Position.x[box], Position.y[box]]);
  const before = places();
  applyFrameSize(world, frame, { width: 1920, height: 1080 });
  for (const eid of [inner, adjustment]) {
    expect([Size.width[eid], Size.height[eid], Position.x[eid], Position.y[eid]]).toEqual([1920, 1080, 0, 0]);
  }
  // Both boxes had their middle at 540, 960. The middle is now 960, 540, and less half of 200 this
  // gives 860, 440, once for each nesting.
  expect(places()).toEqual([
    [860, 440],
    [860, 440],
  ]);
  // The resize of all the nested frames and their content is one step.
  world.history.undo();
  expect(places()).toEqual(before);
});

test("captions lie where they do by themselves in another format, or as far down as somebody put them", () => {
  const { world } = stage;
  const { Caption, Position } = world.components;
  // Both get the same look and so the same place. One is then moved by hand, which is the only
  // difference between them.
  const [given, moved] = [0, 0].map(() => {
    const caption = layer(GeometryKind.TEXT, [0, 0, 100, 50]);
    setComponent(world, caption, Caption, { type: CaptionType.WHISPER });
    applyCaptionLook(world, caption);
    return caption;
  }) as [number, number];
  const { height } = world.components.Size;
  // Measures from the lower edge of the caption to that of the frame, with the frame's height as
  // it is at the time of the call.
  const below = (eid: number) => world.components.Computed.height[frame]! - Position.y[eid]! - height[eid]!;
  const margin = below(given);
  // Puts the middle of the caption at 960 - 480 = 480, a quarter of the way down the frame.
  setComponent(world, moved, Position, { y: 960 - height[moved]! / 2 - 480 });
  applyFrameSize(world, frame, { width: 1920, height: 1080 });
  // The untouched caption keeps its margin from below, while the moved one keeps its share of the
  // height: a quarter of 1080 is 270.
  expect([below(given), Position.y[moved]! + height[moved]! / 2]).toEqual([margin, 270]);
  applyFrameSize(world, frame, { width: 1080, height: 1920 });
  // The way back must lose nothing, so the share is a quarter of 1920 again.
  expect([below(given), Position.y[moved]! + height[moved]! / 2]).toEqual([margin, 480]);
});

test("the captions of a talk that was cut change their look together", async () => {
  const { world } = stage;
  const { Caption } = world.components;
  const captions = [0, 1].map(() => {
    const caption = layer(GeometryKind.TEXT, [0, 0, 100, 50]);
    setComponent(world, caption, Caption, { type: CaptionType.CLASSIC });
    applyCaptionLook(world, caption);
    return caption;
  });
  await select(...captions);
  await button(/^Caption preset/).click();
  await page.getByRole("option", { name: /^Spotlight/ }).click();
  await frames();
  await field("Highlight").fill("FF3B30");
  await userEvent.keyboard("{Enter}");
  // Puts the type and the colours into one list for each caption, so both can be compared with the
  // same expectation.
  const looks = () => captions.map((eid) => [Caption.type[eid], ...(Caption.colors[eid] ?? [])]);
  const changed = [CaptionType.SPOTLIGHT, 0xff3b30];
  await vi.waitFor(() => expect(looks()).toEqual([changed, changed]));
  // One step for the preset and one for the colour, however many captions they changed.
  expect(world.history.undoCount).toBe(2);
  await select(captions[0]!, layer(GeometryKind.TEXT, [0, 0, 100, 50]));
  // A plain text in the selection has no preset, so the control goes away and doesn't act on a
  // part of it.
  expect(button(/^Caption preset/).elements()).toEqual([]);
});

test("what flies into the middle of a scene comes to rest there in another format, whatever shows now", async () => {
  const { world } = stage;
  const { Keyframe, KeyframeTrack } = world.components;
  const title = layer(GeometryKind.RECT, [0, 860, 200, 200]);
  const track = createEntity(world);
  setComponent(world, track, KeyframeTrack, { property: "position.x" });
  appendChild(world, track, title);
  // The index serves as the time: -500 at 0, outside the frame, and 440 at 30, where the title is
  // centred.
  for (const [time, value] of [-500, 440].entries()) {
    const key = createEntity(world);
    setComponent(world, key, Keyframe, { time: time * 30, value });
    appendChild(world, key, track);
  }
  // Gives the systems time to apply the track, so that the resize meets a title whose place is
  // being animated.
  await frames();
  applyFrameSize(world, frame, { width: 1920, height: 1080 });
  // The middle moves from 540 to 960, so both keys shift by 420. The flight keeps its length and
  // still ends in the middle.
  expect(keyframesOf(world, track).map((key) => Keyframe.value[key])).toEqual([-80, 860]);
  // The height has no track, so the position itself moves, from 860 to 440.
  expect(world.components.Position.y[title]).toBe(440);
});

test("a colour is replaced wherever a scene has it, also in keyframes, and adds none", async () => {
  const { world } = stage;
  const { Color, Keyframe, KeyframeTrack, Paint } = world.components;
  const [red, blue, green] = [0xff0000, 0x0000ff, 0x00ff00];
  // Sets the components before the entity gets its parent, so it joins the tree complete.
  const add = (parent: number, ...components: [Parameters<typeof setComponent>[2], unknown][]) => {
    const eid = createEntity(world);
    for (const [component, value] of components) setComponent(world, eid, component, value as never);
    appendChild(world, eid, parent);
    return eid;
  };
  const [still, changing] = [0, 0].map(() =>
    add(layer(GeometryKind.RECT, [0, 0, 100, 100]), [Paint, PaintKind.SOLID], [Color, red]),
  ) as [number, number];
  // The second fill is red at 0 and blue at 60, besides the red that it holds itself.
  const track = add(changing, [KeyframeTrack, { property: "color" }]);
  for (const [time, value] of [red, blue].entries()) add(track, [Keyframe, { time: time * 60, value }]);
  // Halfway between the keys the fill shows a blend of red and blue, a colour that nobody chose
  // and that must not be listed.
  world.components.Computed.localTime[frame] = 30;
  await select(frame);
  const rows = () => [...panel.querySelectorAll<HTMLElement>("[data-selection-colour]")];
  // Red counts twice, for the still fill and the first key, and blue once for the second key.
  // There is no third row for the blend.
  await expect.poll(() => rows().map((row) => row.textContent)).toEqual(["2 uses", "1 use"]);
  await userEvent.click(rows()[0]!.querySelector("input")!);
  await userEvent.keyboard("00FF00{Enter}");
  expect(Color[still]).toBe(green);
  // The key that was red follows the change and the blue one stays.
  expect(keyframesOf(world, track).map((eid) => Keyframe.value[eid])).toEqual([green, blue]);
  // The fill and the key change in the same step.
  expect(world.history.undoCount).toBe(1);
});
