import { entityScreenQuad } from "@document/camera";
import { childrenInOrder, type EditorWorld, hasComponent, noneOf } from "@document/world/core";
import { pointInQuad, type Quad, quadCentroid, quadsOverlap } from "@document/world/geometry";
import type { HudFrame } from "./passes";
import { addQuad } from "./style";

/** Whether a scene hides what lies behind it. */
export function paintsItsGround(world: EditorWorld, scene: number): boolean {
  const { Cache, Computed, Hidden } = world.components;
  const isSeen = (fill: number) => !hasComponent(world, fill, Hidden) && Computed.opacity[fill] > 0;
  return Cache.fills[scene]?.some(isSeen) ?? false;
}

/**
 * Scenes hide the labels of what lies behind them, as they hide the rest of it. Answers which of them lie over a place on
 * screen that belongs to something on the canvas.
 */
export function findCovers(world: EditorWorld): (eid: number, place: Quad) => Quad[] {
  const { Culled, Generating, Hidden, Scene, Selected } = world.components;
  const order = childrenInOrder(world, null, [noneOf(Culled, Hidden)]);
  const covers = order.flatMap((eid, at) =>
    hasComponent(world, eid, Scene) && paintsItsGround(world, eid)
      ? [{ at, quad: entityScreenQuad(world, eid) }]
      : [],
  );
  const places = new Map(order.map((eid, at) => [eid, at]));
  return (eid, place) => {
    // One looks for these.
    if (hasComponent(world, eid, Selected) || hasComponent(world, eid, Generating)) return [];
    const own = places.get(eid) ?? 0;
    return covers.flatMap(({ at, quad }) => (at > own && quadsOverlap(quad, place) ? [quad] : []));
  };
}

/** Draws without what lies under the covers, which the pointer doesn't find there either. */
export function drawBehind({ world, context }: HudFrame, covers: readonly Quad[], draw: () => void): void {
  if (covers.length === 0) {
    draw();
    return;
  }
  const drawnBefore = world.hitRegions.length;
  context.save();
  for (const quad of covers) {
    context.beginPath();
    context.rect(0, 0, context.canvas.width, context.canvas.height);
    addQuad(context, quad);
    context.clip("evenodd");
  }
  draw();
  context.restore();
  const regions = world.hitRegions.splice(drawnBefore);
  for (const region of regions) {
    const middle = region.target.kind === "hud" && quadCentroid(region.target.quad);
    if (!middle || !covers.some((quad) => pointInQuad(middle.x, middle.y, quad)))
      world.hitRegions.push(region);
  }
}
