import {
  boxAtRest,
  holdGroups,
  keepStartInPlace,
  originFromCorner,
  transformOrigin,
  updateLocalTransform,
} from "@document/transforms";
import { findKeyframeTrack, replaceTrackKeyframes, valueAtRest } from "@document/world/animation";
import {
  attachComponent,
  type Column,
  ConstraintMode,
  detachComponent,
  durableIdOf,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
} from "@document/world/core";
import { moveAlongAxis, type Point, resizeEntity } from "@document/world/geometry";
import { holdTextSide } from "@picture/text/style";
import { isAdjustmentLayer, isGroupLayer, isScene, isSequence, isTextLayer } from "./kinds";

const TOLERANCE = 1e-6;

/** Whether a layer has the component with one of its values away from where every layer starts. */
function isSetApart(
  world: EditorWorld,
  eid: number,
  component: Column<number> | { x: Column<number>; y: Column<number> },
  start: number,
): boolean {
  if (!hasComponent(world, eid, component)) return false;
  const columns = Array.isArray(component) ? [component] : [component.x, component.y];
  return columns.some((column) => Math.abs((column[eid] ?? start) - start) > TOLERANCE);
}

const roundPoint = ({ x, y }: Point) => ({ x: Math.round(x * 100) / 100, y: Math.round(y * 100) / 100 });

/** Changes the place or shape of a layer as one step. The others in a turned group stay where they are. */
export function reshape(world: EditorWorld, eid: number, label: string, change: () => void): void {
  const settleGroups = holdGroups(world, [eid]);
  world.history.transaction(label, () => {
    change();
    updateLocalTransform(world, eid);
    settleGroups();
  });
}

export const setShape: typeof setComponent = (world, eid, component, data) =>
  reshape(world, eid, "Transform", () => setComponent(world, eid, component, data));

/** Sets one side of a layer, a text's included, as one step. A layer without extent could not be found again. */
export function setLayerSide(
  world: EditorWorld,
  layer: number,
  side: "width" | "height",
  length: number,
): void {
  const resize = () => {
    if (isTextLayer(world, layer)) holdTextSide(world, layer, side);
    resizeEntity(world, layer, { [side]: Math.max(1, length) });
  };
  world.history.transaction("Resize", () => {
    // One that grows while time passes can't stay at one corner for all of it.
    const isAnimated = ["width", "height"].some((name) => findKeyframeTrack(world, layer, name) !== null);
    if (isAnimated) resize();
    else keepStartInPlace(world, layer, resize);
  });
}

export function removeTracks(world: EditorWorld, eid: number, channels: readonly string[]): void {
  for (const channel of channels) replaceTrackKeyframes(world, eid, channel, []);
}

interface TransformRow {
  readonly label: string;
  readonly channels: readonly string[];
  /** Whether the stored values differ from those that every layer starts with. */
  isChanged(world: EditorWorld, eid: number): boolean;
  reset(world: EditorWorld, eid: number): void;
}

/** The rows that a person adds to the section when needed, from top to bottom. */
export const TRANSFORM_ROWS = {
  rotate: {
    label: "Rotate",
    channels: ["rotation"],
    isChanged: (world, eid) =>
      isSetApart(world, eid, world.components.Rotation, 0) ||
      isSetApart(world, eid, world.components.Flip, 1),
    reset(world, eid) {
      setComponent(world, eid, world.components.Rotation, 0);
      setComponent(world, eid, world.components.Flip, { x: 1, y: 1 });
    },
  },
  constraints: {
    label: "Constraints",
    channels: [],
    isChanged: (world, eid) => {
      const { Constraint } = world.components;
      const modes = [Constraint.horizontal[eid], Constraint.vertical[eid]];
      return hasComponent(world, eid, Constraint) && modes.some((mode) => (mode ?? 0) !== ConstraintMode.MIN);
    },
    reset: (world, eid) => detachComponent(world, eid, world.components.Constraint),
  },
  anchor: {
    label: "Anchor",
    channels: ["anchor.x", "anchor.y"],
    isChanged: (world, eid) =>
      isSetApart(world, eid, world.components.Anchor, 0.5) ||
      hasComponent(world, eid, world.components.AnchorPosition),
    reset: (world, eid) => setComponent(world, eid, world.components.Anchor, { x: 0.5, y: 0.5 }),
  },
  pivot: {
    label: "Pivot",
    channels: [],
    isChanged: (world, eid) => hasComponent(world, eid, world.components.Pivot),
    reset: (world, eid) => detachComponent(world, eid, world.components.Pivot),
  },
  offset: {
    label: "Offset",
    channels: ["offset.x", "offset.y"],
    isChanged: (world, eid) => isSetApart(world, eid, world.components.Offset, 0),
    reset: (world, eid) => setComponent(world, eid, world.components.Offset, { x: 0, y: 0 }),
  },
  scale: {
    label: "Scale",
    channels: ["scale", "scale.x", "scale.y"],
    isChanged: (world, eid) =>
      isSetApart(world, eid, world.components.Scale, 1) ||
      isSetApart(world, eid, world.components.UniformScale, 1),
    reset(world, eid) {
      const { Scale, UniformScale } = world.components;
      // Only what is there: a layer scaled as a whole must not get separate axes that do nothing.
      if (hasComponent(world, eid, UniformScale)) setComponent(world, eid, UniformScale, 1);
      if (hasComponent(world, eid, Scale)) setComponent(world, eid, Scale, { x: 1, y: 1 });
    },
  },
  skew: {
    label: "Skew",
    channels: ["skew.x", "skew.y"],
    isChanged: (world, eid) => isSetApart(world, eid, world.components.Skew, 0),
    reset: (world, eid) => setComponent(world, eid, world.components.Skew, { x: 0, y: 0 }),
  },
} satisfies Record<string, TransformRow>;

export type TransformRowKey = keyof typeof TRANSFORM_ROWS;
const rowKeys = Object.keys(TRANSFORM_ROWS) as TransformRowKey[];

/** The rows whose values are changed or animated. */
export const usedTransformRows = (world: EditorWorld, eid: number): TransformRowKey[] =>
  rowKeys.filter((key) => {
    const row: TransformRow = TRANSFORM_ROWS[key];
    return (
      row.isChanged(world, eid) ||
      row.channels.some((channel) => findKeyframeTrack(world, eid, channel) !== null)
    );
  });

export function resetTransformRow(world: EditorWorld, eid: number, key: TransformRowKey): void {
  reshape(world, eid, `Reset ${TRANSFORM_ROWS[key].label.toLowerCase()}`, () =>
    TRANSFORM_ROWS[key].reset(world, eid),
  );
}

// Which rows are shown. A row that was added or came into use stays until it is removed or the application ends.

const shownRows = new Set<string>();
/** Removed a moment ago: the values are still on their way back to where they start. */
const removedRows = new Set<string>();
const entryOf = (world: EditorWorld, eid: number, key: TransformRowKey) =>
  `${durableIdOf(world, eid) ?? `${world.projectId}#${eid}`}:${key}`;

/** The rows to show, given those in use now. */
export function listShownTransformRows(
  world: EditorWorld,
  eid: number,
  used: readonly string[],
): TransformRowKey[] {
  return rowKeys.filter((key) => {
    const entry = entryOf(world, eid, key);
    const isUsed = used.includes(key);
    if (removedRows.has(entry)) {
      if (!isUsed) removedRows.delete(entry);
    } else if (isUsed) {
      shownRows.add(entry);
    }
    return shownRows.has(entry);
  });
}

export function addTransformRow(world: EditorWorld, eid: number, key: TransformRowKey): void {
  if (key === "pivot") world.history.transaction("Add pivot", () => ensurePivot(world, eid));
  removedRows.delete(entryOf(world, eid, key));
  shownRows.add(entryOf(world, eid, key));
}

export function removeTransformRow(world: EditorWorld, eid: number, key: TransformRowKey): void {
  reshape(world, eid, "Remove row", () => {
    removeTracks(world, eid, TRANSFORM_ROWS[key].channels);
    TRANSFORM_ROWS[key].reset(world, eid);
  });
  shownRows.delete(entryOf(world, eid, key));
  removedRows.add(entryOf(world, eid, key));
}

// Pivot and anchor

/** Gives a layer a pivot where it turns anyway, so that nothing moves. */
function ensurePivot(world: EditorWorld, eid: number): void {
  const { Pivot } = world.components;
  if (!hasComponent(world, eid, Pivot))
    setComponent(world, eid, Pivot, roundPoint(transformOrigin(world, eid)));
}

export function writePivot(world: EditorWorld, eid: number, change: Partial<Point>): void {
  reshape(world, eid, "Pivot", () => {
    ensurePivot(world, eid);
    setComponent(world, eid, world.components.Pivot, change);
  });
}

/** Puts a group's pivot in the middle of its content; other layers turn about their anchor again. */
export function resetPivot(world: EditorWorld, eid: number): void {
  const { Pivot } = world.components;
  if (!isGroupLayer(world, eid)) {
    reshape(world, eid, "Reset pivot", () => detachComponent(world, eid, Pivot));
    return;
  }
  const { minX, minY, maxX, maxY } = boxAtRest(world, eid);
  const centre = { x: (minX + maxX) / 2, y: (minY + maxY) / 2 };
  reshape(world, eid, "Pivot", () => setComponent(world, eid, Pivot, roundPoint(centre)));
}

/** Lets the position stand for the transform origin, or for the top-left corner again. Nothing moves. */
export function toggleAnchorPosition(world: EditorWorld, eid: number): void {
  const { AnchorPosition, Position } = world.components;
  const isOn = hasComponent(world, eid, AnchorPosition);
  const origin = originFromCorner(world, eid);
  world.history.transaction("Position at anchor", () => {
    for (const axis of ["x", "y"] as const) {
      const by = isOn ? -origin[axis] : origin[axis];
      moveAlongAxis(world, eid, axis, (Position[axis][eid] ?? 0) + by, { by });
    }
    if (isOn) detachComponent(world, eid, AnchorPosition);
    else attachComponent(world, eid, AnchorPosition);
  });
}

// Scale

export const hasSeparateScale = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.Scale);

export function makeScaleUniform(world: EditorWorld, eid: number): void {
  const { Scale, UniformScale } = world.components;
  const factor = valueAtRest(world, eid, "scale");
  reshape(world, eid, "Change scale mode to uniform", () => {
    detachComponent(world, eid, Scale);
    removeTracks(world, eid, ["scale.x", "scale.y"]);
    setComponent(world, eid, UniformScale, factor);
  });
}

export function makeScaleSeparate(world: EditorWorld, eid: number): void {
  const { Scale, UniformScale } = world.components;
  const factors = { x: valueAtRest(world, eid, "scale.x"), y: valueAtRest(world, eid, "scale.y") };
  reshape(world, eid, "Change scale mode to separate", () => {
    detachComponent(world, eid, UniformScale);
    removeTracks(world, eid, ["scale"]);
    setComponent(world, eid, Scale, factors);
  });
}

/** Scales both axes alike; axes that a person parted stay parted unless the whole is animated. */
export function writeUniformScale(world: EditorWorld, eid: number, factor: number): void {
  const { Scale, UniformScale } = world.components;
  const isSeparate =
    hasSeparateScale(world, eid) &&
    !hasComponent(world, eid, UniformScale) &&
    findKeyframeTrack(world, eid, "scale") === null;
  if (isSeparate) {
    setShape(world, eid, Scale, { x: factor, y: factor });
    return;
  }
  reshape(world, eid, "Scale", () => {
    if (hasSeparateScale(world, eid)) makeScaleUniform(world, eid);
    setComponent(world, eid, UniformScale, factor);
  });
}

/** Whether a layer follows its frame's edges: one that stands in a frame, itself or in a sequence. */
export function canConstrain(world: EditorWorld, eid: number): boolean {
  if (isSequence(world, eid) || isAdjustmentLayer(world, eid)) return false;
  let holder = parentOf(world, eid);
  while (holder !== null && isSequence(world, holder)) holder = parentOf(world, holder);
  return holder !== null && isScene(world, holder);
}
