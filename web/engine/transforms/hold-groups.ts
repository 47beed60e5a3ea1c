import { findKeyframeTrack } from "@engine/world/animation";
import { ancestorsOf, type EditorWorld, entityExists, hasComponent, setComponent } from "@engine/world/core";
import { applyAffine, isTranslation, type Point, twoDecimals } from "@engine/world/geometry";
import { updateContainerSize } from "./container";
import { positionForAnchor, readMatrix, transformOrigin, updateLocalTransform } from "./local";

type WritePosition = (eid: number, component: EditorWorld["components"]["Position"], at: Point) => void;

/** The groups around an entity, the nearest first. */
const groupsAround = (world: EditorWorld, eid: number): number[] =>
  ancestorsOf(world, eid).filter((above) => hasComponent(world, above, world.components.Group));

/**
 * A group turns and scales about the middle of what it holds. When members are changed that middle moves, and
 * all the others would move with it. Call this before such a change, and what it returns after each step of it:
 * the group's position then makes up for its new middle.
 */
export function holdGroups(world: EditorWorld, members: Iterable<number>, write?: WritePosition): () => void {
  const { Deleted, LocalTransform, Position } = world.components;
  const place: WritePosition = write ?? ((eid, component, at) => setComponent(world, eid, component, at));
  const groups = new Set([...members].flatMap((eid) => groupsAround(world, eid)));
  const held = [...groups].map((eid) => ({
    eid,
    depth: groupsAround(world, eid).length,
    matrix: readMatrix(LocalTransform, eid),
  }));
  if (held.every(({ matrix }) => isTranslation(matrix))) return () => {};
  held.sort((a, b) => b.depth - a.depth);

  return () => {
    for (const { eid, matrix } of held) {
      if (!entityExists(world, eid) || hasComponent(world, eid, Deleted)) continue;
      updateContainerSize(world, eid);
      const isAnimated = ["position.x", "position.y"].some((name) => findKeyframeTrack(world, eid, name));
      if (!isTranslation(matrix) && !isAnimated) {
        const pivot = transformOrigin(world, eid);
        const exact = positionForAnchor(world, eid, applyAffine(matrix, pivot.x, pivot.y), pivot);
        const at = { x: twoDecimals(exact.x), y: twoDecimals(exact.y) };
        if (at.x !== Position.x[eid] || at.y !== Position.y[eid]) place(eid, Position, at);
      }
      updateLocalTransform(world, eid);
    }
  };
}
