/*
 * Adds strokes to a layer and edits their weight, sides, dashes and trim. A stroke's colour sits
 * on a child entity, while weight, sides and dashes are in the layer's own `StrokeStyle` and the
 * trim in its `PathTrim`. Without `sides` the line has one weight all round; with them, the
 * writers here keep `width` at the largest side, except that a change of mode leaves an animated
 * width to its keyframes.
 */
import { findKeyframeTrack, valueAtRest, valueSetLast } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { strokeSidesOf } from "@picture/paint";
import { isEllipseLayer, isRectangleLayer, isVectorPathLayer } from "./kinds";
import { removeTracks } from "./transform";

/** The order in which the weights of the sides are stored. */
export const STROKE_SIDES = ["top", "right", "bottom", "left"] as const;
export type StrokeSide = (typeof STROKE_SIDES)[number];
export type SideMode = "all" | StrokeSide | "custom";

export function addStroke(world: EditorWorld, layer: number): void {
  const { Color, Stroke } = world.components;
  world.history.transaction("Append stroke", () => {
    const stroke = createEntity(world);
    attachComponent(world, stroke, Stroke);
    setComponent(world, stroke, Color, 0);
    appendChild(world, stroke, layer);
  });
}

/** Which sides have a stroke. A person who chose to set each side keeps that choice. */
export function sideModeOf(sides: readonly number[] | undefined, choseCustom: boolean): SideMode {
  if (!sides) return "all";
  const drawn = STROKE_SIDES.filter((_, at) => sides[at] > 0);
  // Exactly one side above zero names the mode: 0, 3, 0, 0 gives "right". Two drawn sides, or none
  // at all, give "custom".
  return choseCustom || drawn.length !== 1 ? "custom" : drawn[0];
}

/**
 * Undefined stands for one weight all round. For a weight of 3, "custom" gives 3 on all four sides
 * and "top" gives 3, 0, 0, 0.
 */
const weightsOf = (mode: SideMode, weight: number): number[] | undefined =>
  mode === "all" ? undefined : STROKE_SIDES.map((side) => (mode === "custom" || mode === side ? weight : 0));

export function writeStrokeWeight(world: EditorWorld, layer: number, mode: SideMode, value: number): void {
  const { StrokeStyle } = world.components;
  const width = Math.max(0, value);
  if (mode === "all") {
    setComponent(world, layer, StrokeStyle, { width });
    return;
  }
  world.history.transaction("Stroke weight", () =>
    setComponent(world, layer, StrokeStyle, { sides: weightsOf(mode, width), width }),
  );
}

export function writeSideMode(world: EditorWorld, layer: number, mode: SideMode): void {
  const { StrokeStyle } = world.components;
  const sides = StrokeStyle.sides[layer];
  // Sides that exist can already be set one by one. Going on would level them: 5, 0, 0, 2 would
  // become 5 on every side.
  if (mode === "custom" && sides) return;
  // The largest side carries over, so 5, 0, 0, 2 switched to "left" gives 0, 0, 0, 5. A width of 0
  // becomes 1, because sides that are all zero would no longer tell which one was chosen.
  const width = (sides ? Math.max(...sides) : valueSetLast(world, layer, "stroke.width")) || 1;
  // A weight with keyframes goes on as they say.
  const isAnimated = findKeyframeTrack(world, layer, "stroke.width") !== null;
  world.history.transaction("Stroke sides", () =>
    setComponent(world, layer, StrokeStyle, {
      sides: weightsOf(mode, width),
      ...(!isAnimated && { width }),
    }),
  );
}

export function writeStrokeSide(world: EditorWorld, layer: number, side: StrokeSide, value: number): void {
  const { StrokeStyle } = world.components;
  const width = valueAtRest(world, layer, "stroke.width");
  // A line without sides starts from four equal ones: at width 4, setting the left to 1 gives 4,
  // 4, 4, 1. The spread makes a copy, so the array from `strokeSidesOf` isn't changed.
  const sides = [...(strokeSidesOf(world, layer) ?? [width, width, width, width])];
  sides[STROKE_SIDES.indexOf(side)] = Math.max(0, value);
  world.history.transaction("Stroke side", () =>
    setComponent(world, layer, StrokeStyle, { sides, width: Math.max(...sides) }),
  );
}

export function dashStroke(world: EditorWorld, layer: number): void {
  const { StrokeStyle } = world.components;
  // Dash and gap are each four times the width, so a width of 3 gives 12 and 12. The minimum of 2
  // keeps a very thin or zero-width line from getting dashes of no length.
  const length = Math.max(2, Math.round(valueAtRest(world, layer, "stroke.width") * 4));
  world.history.transaction("Stroke dashes", () =>
    setComponent(world, layer, StrokeStyle, { dash: [length, length] }),
  );
}

export function makeStrokeSolid(world: EditorWorld, layer: number): void {
  world.history.transaction("Stroke solid", () => {
    // The tracks go in the same transaction as the stored dash, so no keyframes for it stay behind
    // on a solid line.
    removeTracks(world, layer, ["stroke.dash", "stroke.dashGap", "stroke.dashOffset"]);
    setComponent(world, layer, world.components.StrokeStyle, { dash: undefined, dashOffset: 0 });
  });
}

// Which part of the outline is drawn

/** A stroke with sides of its own is no single line that could be cut short. */
export const canTrimStroke = (world: EditorWorld, layer: number): boolean =>
  isVectorPathLayer(world, layer) ||
  ((isRectangleLayer(world, layer) || isEllipseLayer(world, layer)) &&
    !world.components.StrokeStyle.sides[layer]);

/**
 * Gives a layer the whole outline as its trim, from 0 to 1, and leaves a trim that is there
 * untouched. It opens no transaction itself; `writePathTrim` calls it inside its own.
 */
export function ensurePathTrim(world: EditorWorld, layer: number): void {
  const { PathTrim } = world.components;
  if (!hasComponent(world, layer, PathTrim)) {
    setComponent(world, layer, PathTrim, { start: 0, end: 1, offset: 0 });
  }
}

export type TrimField = "start" | "end" | "offset";

/** `percent` of the outline's length, kept to two places. */
export function writePathTrim(world: EditorWorld, layer: number, field: TrimField, percent: number): void {
  // Rounds to hundredths of a percent and turns them into a share: 33.333 becomes 3333, then
  // 0.3333.
  const share = Math.round(percent * 100) / 10_000;
  // Start and end stay on the outline, so 120 percent becomes 1. An offset isn't limited: 150
  // percent is stored as 1.5, and negative values are kept.
  const value = field === "offset" ? share : Math.min(1, Math.max(0, share));
  world.history.transaction("Trim path", () => {
    ensurePathTrim(world, layer);
    setComponent(world, layer, world.components.PathTrim, { [field]: value });
  });
}
