/*
 * Drives the paint controls of the inspector in a real page, then reads the document world and its
 * undo labels to see what each gesture did. Every test gets a new panel with one selected
 * rectangle and its red fill. Some tests work through the panel with presses, typed keys and
 * drags; others call the gradient functions or the blend preview directly. The undo labels also
 * show how many steps a gesture made, so history is cleared wherever the preparation could have
 * added some.
 */
import "@ui/theme/theme.css";
import { gradientStops, resetFillTo } from "@document/paints";
import { type AssetRecord, markAssetsChanged } from "@document/sources";
import { findKeyframeTrack, keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import {
  BlendMode,
  createEntity,
  GeometryKind,
  hasComponent,
  PaintKind,
  ScaleMode,
  setComponent,
} from "@document/world/core";
import { createBlendPreview } from "@editor/layers";
import { fillCropMatrix, fitImageRect } from "@picture/paint";
import { mouse } from "@ui/kit/testing";
import { createRoot } from "solid-js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { duplicateStop, flipGradient, insertStop, moveStop } from "./gradient/stops";
import { openPanel, type PanelTest } from "./testing";

/**
 * Set anew before each test, so an entity id from one test means nothing in the next. The fill is
 * a child of the box.
 */
let t: PanelTest;
let box: number;
let fill: number;
// Selecting comes last because it also clears the history: whatever making the box and its fill
// left there is gone, and a test can compare the whole list of labels.
beforeEach(async () => {
  t = await openPanel();
  box = t.layer(GeometryKind.RECT, [10, 10, 240, 160]);
  fill = t.paint(box, 0xff0000);
  await t.select(box);
});
afterEach(() => t.close());

/**
 * Read afresh at each call, oldest step first.
 */
const labels = () => t.world.history.undoLabels;

test("a fill's colour and opacity are typed and scrubbed", async () => {
  const { Appearance, Color } = t.c;
  // Three entries that must change nothing and leave no step: F00 is the red the fill already has,
  // Escape drops the text, and a word is no number.
  await t.type("Color", "F00{Enter}");
  await t.type("Color", "00f{Escape}");
  await t.type("Opacity", "much{Enter}", -1);
  expect([Color[fill], t.world.history.undoCount]).toEqual([0xff0000, 0]);
  await t.type("Color", "00f{Enter}");
  expect([Color[fill], t.world.history.undoCount]).toEqual([0x0000ff, 1]);
  // Percents are stored as fractions, rounded to whole percents and kept within 0 and 1: 50.4%
  // becomes 0.5, 150 becomes 1 and -5 becomes 0.
  for (const [typed, opacity] of [
    ["50.4%", 0.5],
    ["150", 1],
    ["-5", 0],
  ] as const) {
    // The layer has an opacity too, and stands above.
    await t.type("Opacity", `${typed}{Enter}`, -1);
    expect(Appearance.opacity[fill]).toBe(opacity);
  }
  // The typed values left steps of their own; without them the drag alone has to account for the
  // one label.
  t.world.history.clear();
  // The field takes the opacity from where the pointer is, not from how far it went: opacity is 0
  // before, the press is at 0.3, and letting go at 0.25 gives 0.25. The turns on the way stay
  // within one step.
  await t.drag(t.panel.querySelector('[data-slot="paint-field"]')!, 0.3, 0.35, 0.6, 0.25);
  expect([Appearance.opacity[fill], labels()]).toEqual([0.25, ["Edit paint opacity"]]);
});

test("a blend mode shows while it is pointed at, and is one step when it is chosen", async () => {
  const { Appearance } = t.c;
  await t.press("button", "Edit color");
  await t.press("button", "Blend mode");
  await t.pointAt("menuitem", "Multiply");
  // The preview writes into the fill itself, so the component shows it before anything is chosen.
  expect(Appearance.blendMode[fill]).toBe(BlendMode.MULTIPLY);
  await t.pointAt("menuitem", "Screen");
  await userEvent.keyboard("{Escape}");
  await t.frames();
  // A fill without the component may have no value in the column, which counts as the default
  // mode.
  expect(Appearance.blendMode[fill] ?? 0).toBe(BlendMode.SOURCE_OVER);
  // The fill had no Appearance before, so the preview has to take away the component it added;
  // putting the default mode into it would not be enough.
  expect(hasComponent(t.world, fill, Appearance)).toBe(false);
  expect(labels()).toEqual([]);
  // The old menu still takes presses while it fades, so the next one waits for it.
  await t.menuGone();
  await t.press("button", "Blend mode");
  await t.pointAt("menuitem", "Multiply");
  await t.press("menuitem", "Screen");
  expect([Appearance.blendMode[fill], labels()]).toEqual([BlendMode.SCREEN, ["Blend mode"]]);
  // Undo goes back to the mode before the preview of Multiply, not to the preview.
  t.world.history.undo();
  expect(Appearance.blendMode[fill] ?? 0).toBe(BlendMode.SOURCE_OVER);
});

test("a layer can be taken back while a blend mode is tried out on it", async () => {
  const { world } = t;
  // Made in a transaction, so that a single undo takes the whole layer away.
  const drawn = world.history.transaction("Draw", () => {
    const layer = createEntity(world);
    setComponent(world, layer, t.c.Geometry, GeometryKind.RECT);
    return layer;
  });
  // The root gives the preview an owner outside any component, and its dispose ends the preview at
  // a chosen moment.
  const preview = createRoot((dispose) => ({ ...createBlendPreview(world), dispose }));
  preview.show([drawn], BlendMode.MULTIPLY);
  // The layer goes while the preview still holds Multiply on it. Ending the preview afterwards
  // must not disturb the history, or redo could not bring the layer back with its geometry and
  // without a blend mode.
  world.history.undo();
  preview.dispose();
  world.history.redo();
  expect([t.c.Appearance.blendMode[drawn] ?? 0, hasComponent(world, drawn, t.c.Geometry)]).toEqual([0, true]);
});

test("colour stops are added, moved, typed and deleted without harm to the layer", async () => {
  const { ColorStop, Rotation } = t.c;
  resetFillTo(t.world, fill, "gradient");
  t.world.history.clear();
  await t.frames();
  // Sorted by offset, because gradientStops does not promise that order.
  const stops = () =>
    gradientStops(t.world, fill)
      .map((stop) => [ColorStop.offset[stop], ColorStop.color[stop]])
      .sort((a, b) => a[0]! - b[0]!);
  await t.press("button", "Edit gradient");
  // The new stop goes halfway and takes the grey of the stop at 0, not a mix of grey and black.
  await t.press("button", "Add stop");
  expect(stops()).toEqual([
    [0, 0xe0e0e0],
    [0.5, 0xe0e0e0],
    [1, 0],
  ]);

  // Pressing the bar adds a stop, which follows the pointer until it is let go.
  await t.drag(document.querySelector('[data-slot="gradient-bar"]')!, 0.9, 0.8, 0.7);
  // Pressed at 0.9 and let go at 0.7: the stop ends at 0.7 in the black of the end stop, and
  // inserting and moving it make one step.
  expect(stops()[2]).toEqual([0.7, 0]);
  expect(labels()).toEqual(["Add gradient stop", "Insert gradient stop"]);
  // A position may lie beyond the bar: 150 is kept as 1.5. An angle is turned into the range of a
  // full circle, so -90 becomes 270.
  await t.type("Stop position", "150{Enter}", 2);
  await t.type("Angle", "-90{Enter}");
  expect([stops().at(-1), Rotation[fill]]).toEqual([[1.5, 0], 270]);
  await t.type("Stop color", "red{Escape}");
  // Two stops added and two values typed make four steps; the colour left with Escape adds none.
  expect(labels()).toHaveLength(4);

  // A Backspace that got as far as the window could be taken for the deletion of the layer, so the
  // editor has to keep it to itself.
  const reachesCanvas = vi.fn();
  window.addEventListener("keydown", reachesCanvas);
  const handle = () => document.querySelector("[data-gradient-handle]")!;
  // Four stops are there at first. The rounds leave 3, then 2, and the last changes nothing
  // because a gradient keeps two stops.
  for (const left of [3, 2, 2]) {
    await mouse.click(handle());
    await t.frames();
    // The second press finds no stop selected.
    await userEvent.keyboard("{Backspace}{Backspace}");
    await t.frames();
    expect(stops()).toHaveLength(left);
  }
  expect(reachesCanvas).not.toHaveBeenCalled();
  window.removeEventListener("keydown", reachesCanvas);
});

test("a fill stays as it is while somebody looks at another kind", async () => {
  resetFillTo(t.world, fill, "gradient");
  const stops = () => gradientStops(t.world, fill).map((stop) => t.c.ColorStop.color[stop]);
  // A colour that no new gradient would have, so that stops which were made again instead of kept
  // are noticed.
  setComponent(t.world, gradientStops(t.world, fill)[0]!, t.c.ColorStop, { color: 0x123456 });
  const before = stops();
  await t.frames();
  await t.press("button", "Edit gradient");
  t.world.history.clear();
  // The last press is on the kind that is already shown, which must not write either.
  for (const kind of ["Asset", "Gradient", "Gradient"]) await t.press("button", kind);
  expect([stops(), labels()]).toEqual([before, []]);
});

test("what is set for several layers is keyed and hidden for each of them", async () => {
  const { Hidden } = t.c;
  const other = t.layer(GeometryKind.RECT, [300, 10, 240, 160]);
  const fills = [fill, t.paint(other, 0xff0000)];
  await t.select(box, other);
  // Four counts, opacity before colour for each fill. A missing track counts as 0, like one
  // without keyframes.
  const keys = () =>
    fills.flatMap((eid) =>
      ["opacity", "color"].map((channel) => {
        const track = findKeyframeTrack(t.world, eid, channel);
        return track === null ? 0 : keyframesOf(t.world, track).length;
      }),
    );
  // The last button of that name belongs to the fill. One press keys two channels on two fills,
  // four keyframes in a single step.
  await t.press("button", "Add keyframe", -1);
  expect([keys(), labels()]).toEqual([[1, 1, 1, 1], ["Add keyframe"]]);
  await t.press("button", "Remove keyframe", -1);
  expect(keys()).toEqual([0, 0, 0, 0]);
  await page.getByText("Solid", { exact: true }).click({ button: "right" });
  await t.press("menuitem", "Hide");
  expect(fills.map((eid) => hasComponent(t.world, eid, Hidden))).toEqual([true, true]);
});

/**
 * Puts a real PNG into the project without an import. The handle has just the members listed here,
 * hence the cast, and markAssetsChanged has to follow because the map is written directly.
 */
async function addPicture(id: string, width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")!.fillRect(0, 0, width, height);
  const file = new File([await canvas.convertToBlob()], `${id}.png`, { type: "image/png" });
  const handle = { kind: "file", name: file.name, getFile: async () => file } as const;
  const record = { id, name: file.name, type: "IMAGE", mimeType: file.type, width, height, handle };
  t.world.assets.set(id, record as unknown as AssetRecord);
  markAssetsChanged(t.world);
}

test("a gradient is turned over as a whole while a stop moves in it", () => {
  const { world } = t;
  resetFillTo(world, fill, "gradient");
  const stop = gradientStops(world, fill)[0]!;
  replaceTrackKeyframes(world, stop, "stop.offset", [
    { time: 0, value: 0 },
    { time: 30, value: 0.25 },
  ]);
  const offsets = () =>
    keyframesOf(world, findKeyframeTrack(world, stop, "stop.offset")!).map((key) => t.c.Keyframe.value[key]);
  // Each keyed offset becomes 1 minus itself: 0 and 0.25 turn into 1 and 0.75. One undo brings
  // both back.
  flipGradient(world, fill);
  expect(offsets()).toEqual([1, 0.75]);
  world.history.undo();
  expect(offsets()).toEqual([0, 0.25]);
});

test("a picture of the project fills a layer, and a crop begins where it was", async () => {
  const { AssetId, Color, ImageCrop, Paint, ScaleMode: Fit } = t.c;
  await addPicture("lake", 160, 90);
  await addPicture("dunes", 90, 120);
  await t.press("button", "Edit color");
  await t.press("button", "Asset");
  expect(labels()).toEqual([]);
  // Spaces around the words and capitals do not matter to the search.
  await t.type("Search in assets", " LAKE ");
  await t.press("button", /lake\.png/);
  // Choosing a picture removes the Color component, and the undo below has to restore both it and
  // the kind.
  expect([Paint[fill], AssetId[fill], hasComponent(t.world, fill, Color)]).toEqual([1, "lake", false]);
  t.world.history.undo();
  expect([Paint[fill], Color[fill]]).toEqual([PaintKind.SOLID, 0xff0000]);
  t.world.history.redo();
  await t.frames();

  const fitMode = async (name: string) => {
    await t.press("button", "Fit mode");
    await t.press("menuitem", name);
    await t.menuGone();
  };
  // Fit comes first, so that the crop has a known place to begin from.
  await fitMode("Fit");
  await fitMode("Crop");
  // The 160 by 90 picture fits a 240 by 160 box at scale 1.5, as 240 by 135 with 12.5 above it.
  // The crop matrix must give the same rectangle, or the picture would jump when cropping begins.
  const { a, d, e, f } = fillCropMatrix(ImageCrop[fill]!, 240, 160, 160, 90);
  const shown = fitImageRect(ScaleMode.FIT, 160, 90, 240, 160);
  for (const [at, value] of [e, f, a * 160, d * 90].entries()) expect(value).toBeCloseTo(shown[at]!, 6);

  t.world.history.clear();
  const surface = await vi.waitFor(() => {
    const found = document.querySelector('[data-slot="crop-surface"]');
    expect(found).toBeTruthy();
    return found!;
  });
  await t.drag(surface, 0.5, 0.55, 0.6, 0.65);
  expect(labels()).toEqual(["Crop"]);
  // A copy, for the comparison at the end, after the crop was rotated, undone and left for Fit.
  const cropped = [...ImageCrop[fill]!];
  expect(cropped[3]).toBeLessThan(0.5);
  await t.press("button", "Rotate picture 90°");
  expect([ImageCrop[fill]![0], labels()]).toEqual([1, ["Crop", "Crop"]]);
  t.world.history.undo();
  await t.frames();
  // Going to Fit and back finds the dragged crop again instead of beginning a new one.
  await fitMode("Fit");
  await fitMode("Crop");
  expect([Fit[fill], ImageCrop[fill]]).toEqual([ScaleMode.CROP, cropped]);
});

test("equal gradients of several layers become one colour together", async () => {
  const { Paint } = t.c;
  const twin = t.layer(GeometryKind.RECT, [300, 10, 50, 50]);
  const fills = [fill, t.paint(twin, 0xff0000)];
  // Each fill has stops of its own, so the gradients are equal by value and not by identity.
  for (const one of fills) resetFillTo(t.world, one, "gradient");
  await t.select(box, twin);
  await t.press("button", "Edit gradient");
  await t.press("button", "Color");
  expect([fills.map((one) => Paint[one]), labels()]).toEqual([
    [PaintKind.SOLID, PaintKind.SOLID],
    ["Change fill type"],
  ]);
});

test("an editor closes with its fill, and stays closed when that comes back", async () => {
  const dialogs = () => document.querySelectorAll('[role="dialog"]').length;
  await t.press("button", "Add fill");
  await t.press("button", "Edit color");
  expect(dialogs()).toBe(1);
  // Takes away the added fill, and its open editor with it. Redo restores the fill but must not
  // open the editor again.
  t.world.history.undo();
  await t.frames();
  t.world.history.redo();
  await t.frames();
  expect([t.c.Cache.fills[box]!.length, dialogs()]).toEqual([2, 0]);
});

test("layers that are painted alike are painted together, others are made alike", async () => {
  const { Color } = t.c;
  const twin = t.layer(GeometryKind.RECT, [300, 10, 50, 50]);
  const other = t.layer(GeometryKind.RECT, [300, 100, 50, 50]);
  const fills = [fill, t.paint(twin, 0xff0000), t.paint(other, 0x0000ff)];
  await t.select(box, twin);
  await t.type("Color", "0f0{Enter}");
  expect(fills.map((eid) => Color[eid])).toEqual([0x00ff00, 0x00ff00, 0x0000ff]);
  expect(labels()).toHaveLength(1);

  await t.select(box, twin, other);
  const uses = () =>
    [...t.panel.querySelectorAll<HTMLElement>("[data-selection-colour]")].map(
      (row) => `${row.dataset.selectionColour} ${row.textContent}`,
    );
  expect(uses()).toEqual(["#00FF00 2 uses", "#0000FF 1 use"]);
  // A drag of the green across the blue keeps to what was green.
  await t.press("button", "Edit color");
  // Hue runs from green at 1/3 to blue at 2/3, where the dragged fills equal the third one. All
  // three then share one row, yet the drag still changed just the two it began with.
  await t.drag(document.querySelector('[aria-label="Hue"]')!, 1 / 3, 0.5, 2 / 3);
  expect([uses(), labels()]).toEqual([["#0000FF 3 uses"], ["Update hue"]]);
  t.world.history.undo();
  await t.frames();
  // The first layer's green goes to all three. The fills are read through each layer's cache, not
  // by the ids gathered above.
  await t.press("button", "Replace mixed content");
  const painted = [box, twin, other].map((eid) => t.c.Cache.fills[eid]!.map((one) => Color[one]));
  expect([painted, labels()]).toEqual([[[0x00ff00], [0x00ff00], [0x00ff00]], ["Replace fills"]]);
});

test("a colour stop that is moved onto another one stays on its side of it", () => {
  const { ColorStop } = t.c;
  resetFillTo(t.world, fill, "gradient");
  const middle = insertStop(t.world, fill, 0.99);
  // The second stop is still the end at 1, although the new one lies at 0.99: the list is not
  // ordered by offset.
  const [, end] = gradientStops(t.world, fill);
  moveStop(t.world, fill, middle, 1);
  // Close to 1 but below it, so the two stops cannot change sides.
  expect(ColorStop.offset[middle]).toBeCloseTo(1);
  expect(ColorStop.offset[middle]).toBeLessThan(ColorStop.offset[end]);
});

test("a copied colour stop changes its colour as its original does", () => {
  resetFillTo(t.world, fill, "gradient");
  const [first] = gradientStops(t.world, fill);
  const keys = [
    { time: 0, value: 0xff0000 },
    { time: 30, value: 0x0000ff },
  ];
  replaceTrackKeyframes(t.world, first!, "stop.color", keys);
  // The copy gets a track of its own with the same times and values, not just the colour of the
  // moment.
  const copy = duplicateStop(t.world, fill, first!)!;
  const track = findKeyframeTrack(t.world, copy, "stop.color")!;
  const { time, value } = t.c.Keyframe;
  expect(keyframesOf(t.world, track).map((key) => ({ time: time[key], value: value[key] }))).toEqual(keys);
});
