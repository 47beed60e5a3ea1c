import type { Object3D } from "three";
import { isMesh } from "./models";

/** The floor of the front glass lies this far below it, in metres. */
const BELOW = 0.0003;

/**
 * Takes the floor of a phone's front glass away, which its screen hides. A processor that imitates a graphics card would
 * work out the light on it all the same, as on most of what is seen of a phone.
 */
export function dropHiddenGlass(model: Object3D): void {
  const glass = model.getObjectByName("FrontGlass");
  if (!glass || !isMesh(glass)) return;
  const { index, attributes } = glass.geometry;
  const { position, normal } = attributes;
  if (!index || !position || !normal) return;
  glass.geometry.computeBoundingBox();
  const floor = glass.geometry.boundingBox!.max.z - BELOW;
  const isFloor = (point: number) => position.getZ(point) < floor && normal.getZ(point) > 0.99;
  const kept: number[] = [];
  for (let at = 0; at < index.count; at += 3) {
    const corners = [index.getX(at), index.getX(at + 1), index.getX(at + 2)];
    if (!corners.every(isFloor)) kept.push(...corners);
  }
  glass.geometry.setIndex(kept);
}
