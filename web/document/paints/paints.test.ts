/*
 * Checks the fills of a layer through the functions that change them: their order, a change of
 * kind, gradient placement, background presets, template backgrounds and media. The tests share
 * `world` and `layer`, which are built anew before each one, and `paint` puts fills on that layer.
 * Where a test looks at undo steps, it clears the history after its setup, so that labels and
 * counts speak of the tested call alone. Results are read straight from the world's components.
 */
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  hasComponent,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { type BackgroundSpec, templates } from "@document/world/templates";
import { lendSlots } from "@ground/basics";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import {
  adoptTemplateBackground,
  appendFill,
  applyGradientPreset,
  createBackgroundFill,
  fillMatchesBackground,
  fillWithAsset,
  gradientPlacement,
  gradientStops,
  layerFillsOf,
  RECORDING_BACKGROUNDS,
  reorderFill,
  replaceBackgroundFills,
  resetFillTo,
} from ".";

let world: EditorWorld;
let layer: number;
beforeEach(() => {
  world = createTestWorld();
  layer = createEntity(world);
  setComponent(world, layer, world.components.Geometry, 0);
  setComponent(world, layer, world.components.Size, { width: 1920, height: 1080 });
});

/**
 * Appending comes last, so later calls lie further to the front. A stroke is a child of the layer
 * too, but `layerFillsOf` doesn't list it.
 */
function paint(kind: PaintKind, isStroke = false): number {
  const fill = createEntity(world);
  setComponent(world, fill, world.components.Paint, kind);
  if (isStroke) attachComponent(world, fill, world.components.Stroke);
  appendChild(world, fill, layer);
  return fill;
}

test("a new fill stays behind the surface that a template draws on", () => {
  const { Color, ItemIndex } = world.components;
  const surface = paint(PaintKind.SURFACE);
  world.history.clear();
  // The new fill is appended in front of the surface at first. With the surface hidden, one of two
  // fills is shown, so `placeFills` gives the new fill index 0 and moves the surface to 1.
  const fill = appendFill(world, layer, true);
  expect([ItemIndex[fill], ItemIndex[surface], Color[fill]]).toEqual([0, 1, 0xe0e0e0]);
  expect(world.history.undoLabels).toEqual(["Append fill"]);
  world.history.undo();
  expect(layerFillsOf(world, layer)).toEqual([surface]);
});

test("a fill moves among the fills that a person sees, not among strokes", () => {
  const back = paint(PaintKind.SOLID);
  paint(PaintKind.LINEAR_GRADIENT, true);
  const front = paint(PaintKind.SOLID);
  const surface = paint(PaintKind.SURFACE);
  world.history.clear();
  // The front fill is at 1 of the two shown fills, so its target 2 is out of range and no
  // transaction opens. If the surface counted, the two would swap.
  reorderFill(world, front, 1, true);
  expect(world.history.undoCount).toBe(0);
  reorderFill(world, back, 1, true);
  expect(layerFillsOf(world, layer)).toEqual([front, back, surface]);
  expect(world.history.undoLabels).toEqual(["Reorder fill"]);
});

test("changing the kind of a fill begins anew, but keeps the animation of its opacity", () => {
  const { AssetId, Color, KeyframeTrack, Paint } = world.components;
  const fill = paint(PaintKind.IMAGE);
  setComponent(world, fill, AssetId, "lake");
  const tracks = ["opacity", "color"].map((property) => {
    const track = createEntity(world);
    setComponent(world, track, KeyframeTrack, { property });
    appendChild(world, track, fill);
    return track;
  });
  world.history.clear();
  resetFillTo(world, fill, "gradient");
  // The second reset has to delete the two stops of the first, or four would be found.
  resetFillTo(world, fill, "gradient");
  expect(gradientStops(world, fill)).toHaveLength(2);
  expect(tracks.map((track) => hasComponent(world, track, world.components.Deleted))).toEqual([false, true]);
  resetFillTo(world, fill, "solid");
  expect([Paint[fill], Color[fill], hasComponent(world, fill, AssetId)]).toEqual([0, 0xe0e0e0, false]);
  // Three resets made three steps, so three undos lead back to the picture fill.
  for (let step = 0; step < 3; step++) world.history.undo();
  expect([Paint[fill], AssetId[fill], hasComponent(world, fill, Color)]).toEqual([
    PaintKind.IMAGE,
    "lake",
    false,
  ]);
});

// Style sheets count 0° as upwards, the placement counts it as rightwards, hence 90 less. The
// gradient line is measured in parts of the box: at 135° in 1920 × 1080 it spans 1500 pixels both
// ways, which is 0.78125 of the width and 1.3889 of the height, so its length is 1.5935 and its
// angle 60.64°. The comparison is exact, so the results must come rounded. A box without a real
// size still has to give finite numbers.
test.each([
  [90, 1920, 1080, 0, 1],
  [0, 1920, 1080, 270, 1],
  [180, 1920, 1080, 90, 1],
  [135, 1920, 1080, 60.64, 1.5935],
  [120, 500, 500, 30, 1.366],
  [90, 0, -5, 0, 1],
])(
  "a gradient at %d° in a box of %d × %d is placed as a style sheet has it",
  (angleDeg, w, h, rotation, scaleX) => {
    const placed = gradientPlacement({ kind: "gradient", angleDeg, stops: [] }, w, h);
    expect(placed).toEqual({ rotation, scaleX, scaleY: 1 });
  },
);

test("a fill made from a background matches it until it is changed", () => {
  const { Appearance, Hidden, Position } = world.components;
  for (const { background } of RECORDING_BACKGROUNDS) {
    const fill = createBackgroundFill(world, layer, background)!;
    // Comparing with the whole list also proves that no two presets are taken for each other.
    const matching = RECORDING_BACKGROUNDS.filter((other) =>
      fillMatchesBackground(world, layer, fill, other.background),
    );
    expect(matching.map((other) => other.background)).toEqual([background]);
  }
  const [dusk, peach] = RECORDING_BACKGROUNDS.flatMap(({ background }) =>
    background.kind === "gradient" ? [background] : [],
  );
  const fill = createBackgroundFill(world, layer, dusk!)!;
  // A moved gradient must lose its `Position` when a preset is applied, or it wouldn't match.
  setComponent(world, fill, Position, { x: 0.2, y: 0.2 });
  world.history.clear();
  applyGradientPreset(world, layer, fill, gradientStops(world, fill), peach!, "Peach");
  expect(fillMatchesBackground(world, layer, fill, peach!)).toBe(true);
  expect(hasComponent(world, fill, Position)).toBe(false);
  expect(world.history.undoLabels).toEqual(["Background: Peach"]);
  setComponent(world, fill, Appearance, { opacity: 0.5 });
  expect(fillMatchesBackground(world, layer, fill, peach!)).toBe(false);
  // Full opacity again, so that only `Hidden` can cause the next mismatch.
  setComponent(world, fill, Appearance, { opacity: 1 });
  attachComponent(world, fill, Hidden);
  expect(fillMatchesBackground(world, layer, fill, peach!)).toBe(false);
});

test("a template hands its background over once, without a step to undo", () => {
  const spec: BackgroundSpec = { kind: "color", color: "#1C1C1E", opacity: 0.5 };
  const giveBack = lendSlots(templates, {
    backgroundOf: ({ background }) => (background === "graphite" ? spec : null),
  });
  // Registered before the first expectation, so the lent slot is given back even when the test
  // fails.
  onTestFinished(giveBack);
  const surface = paint(PaintKind.SURFACE);
  world.history.clear();
  expect(adoptTemplateBackground(world, layer, { background: "none" })).toBeNull();
  // The second round gets the same answer but must add no further fill: one adopted fill and the
  // surface make two.
  for (let time = 0; time < 2; time++) {
    expect(adoptTemplateBackground(world, layer, { background: "graphite" })).toEqual({ background: "none" });
  }
  const fills = layerFillsOf(world, layer);
  expect([fills.length, fills.at(-1), world.history.undoCount]).toEqual([2, surface, 0]);
  replaceBackgroundFills(world, layer, { kind: "image" });
  expect(layerFillsOf(world, layer)).toEqual([surface]);
});

test("a layer lasts no longer than the film that fills it, a scene as long as it is set to", () => {
  const { Scene, Trim } = world.components;
  const film = { id: "film", type: "VIDEO", name: "film.mp4", duration: 2 } as AssetRecord;
  world.assets.set(film.id, film);
  const endWithFilm = () => {
    // Trim counts frames. It is set to ten seconds on each call, because the first call shortens
    // it to two.
    setComponent(world, layer, Trim, { start: 0, end: 10 * world.frameRate });
    fillWithAsset(world, layer, paint(PaintKind.SOLID), film);
    return Trim.end[layer]! / world.frameRate;
  };
  expect(endWithFilm()).toBe(2);
  attachComponent(world, layer, Scene);
  expect(endWithFilm()).toBe(10);
});

test.each([
  ["IMAGE", PaintKind.IMAGE],
  ["VIDEO", PaintKind.VIDEO],
  ["SEQUENCE", PaintKind.SEQUENCE],
] as const)("a file of type %s fills a layer in its own way", (type, kind) => {
  // The record has no width or height; `fillWithAsset` needs them only for a fill in crop mode.
  const file = { id: "file", type, name: "file", duration: 2 } as AssetRecord;
  const fill = paint(PaintKind.SOLID);
  expect(fillWithAsset(world, layer, fill, file)).toBe(true);
  expect(world.components.Paint[fill]).toBe(kind);
});
