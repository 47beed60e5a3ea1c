import { type EditorWorld, hasComponent, isLive, setComponent } from "@document/world/core";
import { applyAffine, type Point, twoDecimals } from "@document/world/geometry";
import { matrixAtRest } from "./at-rest";
import { effectPlaces } from "./effect-places";
import { shiftPosition } from "./place";

/**
 * What is in a layer is measured from a corner of its own picture, and that corner may come to lie elsewhere in it: with the
 * box of a path whose points were moved, or with the first letter of a centred text that got longer. The layer then gets
 * another position, and all that lies in it would go along.
 */

/** The layers that stand in the space of another one. A sequence has no place of its own, so its clips do. */
function standingIn(world: EditorWorld, layer: number): number[] {
  const { AdjustmentLayer, Geometry, Group, Sequential } = world.components;
  return (world.entities.children[layer] ?? []).flatMap((child) => {
    if (!isLive(world, child) || hasComponent(world, child, AdjustmentLayer)) return [];
    if (hasComponent(world, child, Sequential)) return standingIn(world, child);
    return hasComponent(world, child, Geometry) || hasComponent(world, child, Group) ? [child] : [];
  });
}

/** Keeps what lies in a layer, the point about which it turns and what its effects remember where they are in its picture. */
export function followOrigin(world: EditorWorld, layer: number, by: Point): void {
  if (Math.abs(by.x) < 0.005 && Math.abs(by.y) < 0.005) return;
  const { Pivot } = world.components;
  const back = { x: twoDecimals(-by.x), y: twoDecimals(-by.y) };
  for (const inside of standingIn(world, layer)) shiftPosition(world, inside, back);
  if (hasComponent(world, layer, Pivot))
    setComponent(world, layer, Pivot, { x: Pivot.x[layer] + back.x, y: Pivot.y[layer] + back.y });
  effectPlaces.followOrigin(world, layer, by);
}

/**
 * Runs a change after which a layer is measured from another point of its picture, and that answers how far it went there.
 * The picture stays where it is, with all that lies in it, on the layer's whole path.
 */
export function moveOrigin(world: EditorWorld, layer: number, change: () => Point): void {
  const before = matrixAtRest(world, layer);
  const by = change();
  followOrigin(world, layer, by);
  const from = applyAffine(before, by.x, by.y);
  const to = matrixAtRest(world, layer);
  shiftPosition(world, layer, { x: twoDecimals(from.x - to.e), y: twoDecimals(from.y - to.f) });
}

/**
 * Runs a change that makes a layer larger or smaller. One that is turned or scaled is so about its middle, and would wander
 * off with that. The point of it stays that `startsAt` tells, in shares of its sides; else the corner. One that is placed by
 * its anchor grows around it.
 */
export function keepStartInPlace(
  world: EditorWorld,
  layer: number,
  change: () => void,
  startsAt: () => Point = () => ({ x: 0, y: 0 }),
): void {
  const { AnchorPosition, Computed } = world.components;
  const sides = () => [Computed.width[layer] ?? 0, Computed.height[layer] ?? 0];
  const grow = (): Point => {
    const [width, height] = sides();
    change();
    const [wider, higher] = sides();
    const start = startsAt();
    return { x: start.x * (width - wider), y: start.y * (height - higher) };
  };
  if (hasComponent(world, layer, AnchorPosition)) followOrigin(world, layer, grow());
  else moveOrigin(world, layer, grow);
}
