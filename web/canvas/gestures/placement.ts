import { isFocusedScene } from "@canvas/scene-focus";
import { type TransformSnapshot, transformSnapshots } from "@canvas/snap";
import { positionAtRest, positionForAnchor, transformOrigin } from "@document/transforms";
import { type EditorWorld, hasComponent, outermost, selectedLayers } from "@document/world/core";
import { type Affine, invertAffine, multiplyAffine, type Point } from "@document/world/geometry";
import type { DragWriter } from "./drag-writer";

export const chain = (...matrices: Affine[]): Affine => matrices.reduce(multiplyAffine);

export function invertible(matrix: Affine): Affine {
  const inverse = invertAffine(matrix);
  if (!Object.values(inverse).every(Number.isFinite)) throw new Error("Matrix must be invertible");
  return inverse;
}

/**
 * The selected layers that a drag acts on: what moves with a selected ancestor moves once. A scene that is shown alone
 * can't be seen to move.
 */
export const draggedSelection = (world: EditorWorld): number[] =>
  outermost(
    world,
    selectedLayers(world).filter((eid) => !isFocusedScene(world, eid)),
  );

/**
 * A layer's matrix at rest after `change`, a map of the canvas (device pixels) onto itself, is applied to the layer
 * as it was when the drag began.
 */
export function changedMatrix({ parentAtRest, localTransform }: TransformSnapshot, change: Affine): Affine {
  return chain(invertible(parentAtRest), change, parentAtRest, localTransform);
}

/** Writes the position that puts a layer's anchor at a point of its parent's space. */
export function placeAnchor(
  world: EditorWorld,
  writer: DragWriter,
  eid: number,
  at: Point,
  anchor: Point = transformOrigin(world, eid),
): void {
  const { Position } = world.components;
  const exact = positionForAnchor(world, eid, at, anchor);
  const [x, y] = [Math.round(exact.x), Math.round(exact.y)];
  const now = positionAtRest(world, eid);
  // What lies between two pixels and isn't moved stays there: a flying layer would get a keyframe for the rounding.
  const isThere = (axis: "x" | "y", wanted: number) =>
    now[axis] === wanted || Math.abs(now[axis] - exact[axis]) < 0.001;
  if (hasComponent(world, eid, Position) && isThere("x", x) && isThere("y", y)) return;
  writer.set(eid, Position, { x, y });
}

export const snapshotOf = (eid: number): TransformSnapshot | undefined => transformSnapshots.get(eid);
