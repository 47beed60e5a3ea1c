/*
 * Curves a unit plane into an arc by moving its vertices, so that a mesh scaled to the card's size
 * keeps its length along the bend.
 */
import { type BufferGeometry, PlaneGeometry } from "three";
import type { SpaceCard } from "./space";

const SEGMENTS = 16;

/** A card of one by one that lies on a cylinder once it has its size. */
export function bentCard(
  { radius, axis }: NonNullable<SpaceCard["bend"]>,
  width: number,
  height: number,
): BufferGeometry {
  const isUpright = axis === "horizontal";
  const card = isUpright ? new PlaneGeometry(1, 1, SEGMENTS, 1) : new PlaneGeometry(1, 1, 1, SEGMENTS);
  const along = Math.max(1, isUpright ? width : height);
  const { position } = card.attributes;
  for (let at = 0; at < position.count; at++) {
    const angle = ((isUpright ? position.getX(at) : position.getY(at)) * along) / radius;
    const bent = (radius * Math.sin(angle)) / along;
    if (isUpright) position.setX(at, bent);
    else position.setY(at, bent);
    // Depth isn't divided by `along`: at width 400 and radius 200 the edge has angle 1 and lies
    // about 92 behind the middle.
    position.setZ(at, radius * (Math.cos(angle) - 1));
  }
  return card;
}
