import { boundsAtRest, moveAtPlayhead, surroundingsAtRest } from "@document/transforms";
import {
  anyOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  selectedLayers,
} from "@document/world/core";
import { invertAffine, type Point } from "@document/world/geometry";
import { frameAround, isFramedLayer, isSequence } from "./kinds";

export type AlignAction =
  | "align-left"
  | "align-center-horizontal"
  | "align-right"
  | "align-top"
  | "align-center-vertical"
  | "align-bottom";
export type DistributeAction = "distribute-horizontal" | "distribute-vertical";

/** Moves of less than this are rounding. */
const NEGLIGIBLE = 1e-6;

interface Extent {
  min: number;
  max: number;
}
type Axis = "x" | "y";

/** How far a layer reaches on the canvas while nothing comes or goes. */
function extentOf(world: EditorWorld, eid: number, axis: Axis): Extent {
  const { minX, maxX, minY, maxY } = boundsAtRest(world, eid);
  return axis === "x" ? { min: minX, max: maxX } : { min: minY, max: maxY };
}

const unionOf = (extents: readonly Extent[]): Extent => ({
  min: Math.min(...extents.map(({ min }) => min)),
  max: Math.max(...extents.map(({ max }) => max)),
});

/**
 * What is moved in place of a selected layer: itself in a frame or on the bare canvas, for what is inside a group goes with
 * it. A sequence is as large as its frame, so its clips are.
 */
const movedFor = (world: EditorWorld, eid: number): readonly number[] => {
  if (parentOf(world, eid) !== null && !isFramedLayer(world, eid)) return [];
  return isSequence(world, eid) ? (world.components.Cache.children[eid] ?? []) : [eid];
};

const alignableLayers = (world: EditorWorld): number[] => [
  ...new Set(selectedLayers(world).flatMap((eid) => movedFor(world, eid))),
];

/** The frame that a single selected layer is aligned to. */
function frameOfSingle(world: EditorWorld): number | null {
  const { Selected, Geometry, Group, AdjustmentLayer, Deleted } = world.components;
  const [eid, other] = queryEntities(world, [
    Selected,
    anyOf(Geometry, Group, AdjustmentLayer),
    noneOf(Deleted),
  ]);
  return eid !== undefined && other === undefined ? frameAround(world, eid) : null;
}

/** A movement on the canvas as it is in the space in which the entity's position counts. */
export function worldDeltaToParentLocal(world: EditorWorld, eid: number, dx: number, dy: number): Point {
  // A movement has no place, so only the linear part counts.
  const { a, b, c, d } = invertAffine({ ...surroundingsAtRest(world, eid), e: 0, f: 0 });
  return { x: a * dx + c * dy, y: b * dx + d * dy };
}

/** Moves an entity by pixels of the canvas, from where it rests at the playhead. */
export function moveEntityByWorldDelta(world: EditorWorld, eid: number, dx: number, dy: number): void {
  if (!dx && !dy) return;
  const by = worldDeltaToParentLocal(world, eid, dx, dy);
  // A parent scaled to nothing gives no finite movement; its layers stay.
  const along = (way: number) => (Number.isFinite(way) && Math.abs(way) > NEGLIGIBLE ? way : 0);
  moveAtPlayhead(world, eid, { x: along(by.x), y: along(by.y) });
}

const moveAlong = (world: EditorWorld, eid: number, axis: Axis, by: number) =>
  moveEntityByWorldDelta(world, eid, axis === "x" ? by : 0, axis === "y" ? by : 0);

const ALIGNMENTS: Record<AlignAction, { axis: Axis; at: 0 | 0.5 | 1 }> = {
  "align-left": { axis: "x", at: 0 },
  "align-center-horizontal": { axis: "x", at: 0.5 },
  "align-right": { axis: "x", at: 1 },
  "align-top": { axis: "y", at: 0 },
  "align-center-vertical": { axis: "y", at: 0.5 },
  "align-bottom": { axis: "y", at: 1 },
};

/** Lines the selected layers up with one another, or a single one with its frame. */
export function alignSelection(world: EditorWorld, action: AlignAction): void {
  const layers = alignableLayers(world);
  if (!layers.length) return;
  const { axis, at } = ALIGNMENTS[action];
  const frame = frameOfSingle(world);
  const reference =
    frame === null ? unionOf(layers.map((eid) => extentOf(world, eid, axis))) : extentOf(world, frame, axis);
  const pointOf = ({ min, max }: Extent) => min + (max - min) * at;
  world.history.transaction("Align selection", () => {
    for (const eid of layers) {
      moveAlong(world, eid, axis, pointOf(reference) - pointOf(extentOf(world, eid, axis)));
    }
  });
}

/** What is spread as one for a selected layer: the parts of one that was cut stay together. */
function spreadFor(world: EditorWorld, eid: number): readonly number[] {
  const parent = parentOf(world, eid);
  const goesAlong =
    parent !== null && isSequence(world, parent) && hasComponent(world, parent, world.components.Selected);
  return goesAlong ? [] : movedFor(world, eid);
}

/** Whether there are three layers to distribute. It is asked in every frame, so it counts no further. */
export function canDistribute(world: EditorWorld): boolean {
  let found = 0;
  return selectedLayers(world).some((eid) => spreadFor(world, eid).length > 0 && ++found === 3);
}

/** Spreads three or more layers with equal gaps; the outermost stay where they are. */
export function distributeSelection(world: EditorWorld, action: DistributeAction): void {
  if (!canDistribute(world)) return;
  const axis = action === "distribute-horizontal" ? "x" : "y";
  const layers = selectedLayers(world)
    .map((eid) => spreadFor(world, eid))
    .filter(({ length }) => length > 0)
    .map((eids) => ({ eids, ...unionOf(eids.map((eid) => extentOf(world, eid, axis))) }))
    .sort((a, b) => a.min - b.min);
  const whole = unionOf(layers);
  const filled = layers.reduce((sum, { min, max }) => sum + max - min, 0);
  const gap = (whole.max - whole.min - filled) / (layers.length - 1);
  let cursor = whole.min;
  world.history.transaction("Distribute entities", () => {
    for (const { eids, min, max } of layers) {
      for (const eid of eids) moveAlong(world, eid, axis, cursor - min);
      cursor += max - min + gap;
    }
  });
}
