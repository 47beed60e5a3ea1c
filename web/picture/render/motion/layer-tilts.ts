import { type EditorWorld, perWorld } from "@document/world/core";

/** A turn out of the picture plane that an animation gives a layer for one frame. Angles in degrees. */
export interface LayerTilt {
  rotateX: number;
  rotateY: number;
  perspective: number;
}

const tilts = perWorld(() => new Map<number, LayerTilt>());

/** Tilts of one layer in one frame add up. */
export function registerLayerTilt(world: EditorWorld, layer: number, tilt: LayerTilt): void {
  const known = tilts(world);
  const other = known.get(layer);
  known.set(
    layer,
    other
      ? {
          rotateX: other.rotateX + tilt.rotateX,
          rotateY: other.rotateY + tilt.rotateY,
          perspective: Math.max(other.perspective, tilt.perspective),
        }
      : tilt,
  );
}

export const getLayerTilt = (world: EditorWorld, layer: number): LayerTilt | null =>
  tilts(world).get(layer) ?? null;

/** Of one layer, or of all. */
export function clearLayerTilts(world: EditorWorld, layer?: number): void {
  if (layer === undefined) tilts(world).clear();
  else tilts(world).delete(layer);
}
