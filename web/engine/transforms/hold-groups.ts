import { findKeyframeTrack } from "@engine/world/animation";
import { type EditorWorld, entityExists, hasComponent, parentOf, setComponent } from "@engine/world/core";
import { type Affine, applyAffine, type Point } from "@engine/world/geometry";
import { updateContainerSize } from "./container";
import { entityOffset, readMatrix, transformOrigin, updateLocalTransform } from "./local";

type WritePosition = (eid: number, component: EditorWorld["components"]["Position"], at: Point) => void;

const twoDecimals = (value: number) => Math.round(value * 100) / 100;
const isPlain = ({ a, b, c, d }: Affine) => a === 1 && b === 0 && c === 0 && d === 1;

/** The groups around an entity, the nearest first. */
function groupsAround(world: EditorWorld, eid: number): number[] {
  const groups: number[] = [];
  for (let at = parentOf(world, eid); at !== null; at = parentOf(world, at))
    if (hasComponent(world, at, world.components.Group)) groups.push(at);
  return groups;
}

/**
 * A group turns and scales about the middle of what it holds. When members are changed that middle moves, and
 * all the others would move with it. Call this before such a change, and what it returns after each step of it:
 * the group's position then makes up for its new middle.
 */
export function holdGroups(world: EditorWorld, members: Iterable<number>, write?: WritePosition): () => void {
  const { AnchorPosition, Deleted, LocalTransform, Position } = world.components;
  const place: WritePosition = write ?? ((eid, component, at) => setComponent(world, eid, component, at));
  const groups = new Set([...members].flatMap((eid) => groupsAround(world, eid)));
  const held = [...groups].map((eid) => ({
    eid,
    depth: groupsAround(world, eid).length,
    matrix: readMatrix(LocalTransform, eid),
  }));
  if (held.every(({ matrix }) => isPlain(matrix))) return () => {};
  held.sort((a, b) => b.depth - a.depth);

  return () => {
    for (const { eid, matrix } of held) {
      if (!entityExists(world, eid) || hasComponent(world, eid, Deleted)) continue;
      updateContainerSize(world, eid);
      const isAnimated = ["position.x", "position.y"].some((name) => findKeyframeTrack(world, eid, name));
      if (!isPlain(matrix) && !isAnimated) {
        const pivot = transformOrigin(world, eid);
        const at = applyAffine(matrix, pivot.x, pivot.y);
        const offset = entityOffset(world, eid);
        const inside = hasComponent(world, eid, AnchorPosition) ? { x: 0, y: 0 } : pivot;
        const x = twoDecimals(at.x - inside.x - offset.x);
        const y = twoDecimals(at.y - inside.y - offset.y);
        if (x !== Position.x[eid] || y !== Position.y[eid]) place(eid, Position, { x, y });
      }
      updateLocalTransform(world, eid);
    }
  };
}
