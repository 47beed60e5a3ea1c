import { entityScreenQuad } from "@document/camera";
import {
  anyOf,
  type EditorWorld,
  type HitRegion,
  hasComponent,
  noneOf,
  queryEntities,
  rootOf,
} from "@document/world/core";
import type { Bounds } from "@document/world/geometry";

/**
 * The heads-up display on a canvas of its own. While a scene plays that nobody touches, the display stays as it is, and
 * is put back where the scene was drawn over it.
 */
export function createKeptDisplay(world: EditorWorld, draw: () => void) {
  let copy: OffscreenCanvas | null = null;
  let regions: HitRegion[] | null = null;
  /** Where the layers stood that play, when the display was drawn. */
  let places = new Map<number, string>();
  const placeOf = (layer: number) => JSON.stringify(entityScreenQuad(world, layer));

  function renew(): HitRegion[] {
    const { canvas, ctx, hitRegions } = world;
    const { width, height } = canvas!;
    if (copy?.width !== width || copy.height !== height) copy = new OffscreenCanvas(width, height);
    const own = copy.getContext("2d")!;
    own.clearRect(0, 0, width, height);
    Object.assign(world, { ctx: own, hitRegions: [] });
    try {
      draw();
      return world.hitRegions;
    } finally {
      Object.assign(world, { ctx, hitRegions });
    }
  }

  return {
    /** Whether the display shows something that moves with these layers. */
    follows(layers: readonly number[]): boolean {
      // The name and the outline of a scene go along with it.
      if (layers.some((layer) => places.get(layer) !== placeOf(layer))) return true;
      const { Deleted, Hovering, Scene, Selected } = world.components;
      return queryEntities(world, [anyOf(Selected, Hovering), noneOf(Deleted)]).some((eid) => {
        const root = rootOf(world, eid);
        return layers.includes(root) && !(eid === root && hasComponent(world, eid, Scene));
      });
    },
    /** For when the display is drawn anew, while these layers go on changing. */
    forget(changing: readonly number[]): void {
      regions = null;
      const { playing } = world.components.Playback;
      const moving = changing.filter((layer) => playing[layer] === 1);
      places = new Map(moving.map((layer) => [layer, placeOf(layer)]));
    },
    /** Puts the display upon a part of the picture. */
    show({ minX, minY, maxX, maxY }: Bounds): void {
      regions ??= renew();
      const [width, height] = [maxX - minX, maxY - minY];
      const ctx = world.ctx!;
      ctx.save();
      ctx.resetTransform();
      ctx.drawImage(copy!, minX, minY, width, height, minX, minY, width, height);
      ctx.restore();
      world.hitRegions.push(...regions);
    },
  };
}
