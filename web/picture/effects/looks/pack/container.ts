/*
 * Describes the two areas that circles can be packed into, a disc and a rectangle, behind one set
 * of functions. The packing draws random places, asks how far they are from the edge and pushes
 * strayed circles back, without knowing the shape.
 */
import type { Random } from "@ground/basics";

/**
 * The part of a circle that keep reads; it moves x and y in place and leaves the radius.
 */
interface Round {
  x: number;
  y: number;
  radius: number;
}

/** What circles are packed into. */
export interface Container {
  area: number;
  randomPointInContainer: (random: Random) => [x: number, y: number];
  /** How far a place is from the edge; below 0 outside. */
  containerClearance: (x: number, y: number) => number;
  /** Brings a circle back inside, `gap` away from the edge. */
  keep: (circle: Round, gap: number) => void;
  outline: () => Path2D;
}

export const roundContainer = (centerX: number, centerY: number, size: number): Container => ({
  area: Math.PI * size ** 2,
  randomPointInContainer(random) {
    const angle = random() * 2 * Math.PI;
    // The root spreads points evenly over the area; without it they would crowd at the centre.
    const distance = Math.sqrt(random()) * size;
    return [centerX + distance * Math.cos(angle), centerY + distance * Math.sin(angle)];
  },
  containerClearance: (x, y) => size - Math.hypot(x - centerX, y - centerY),
  keep(circle, gap) {
    const [fromX, fromY] = [circle.x - centerX, circle.y - centerY];
    const distance = Math.hypot(fromX, fromY);
    const most = Math.max(0, size - circle.radius - gap);
    // Also catches a circle exactly at the centre, which would divide by 0 below.
    if (distance <= most) return;
    circle.x = centerX + (fromX / distance) * most;
    circle.y = centerY + (fromY / distance) * most;
  },
  outline() {
    const path = new Path2D();
    path.arc(centerX, centerY, size, 0, 2 * Math.PI);
    return path;
  },
});

export function boxContainer(left: number, top: number, width: number, height: number): Container {
  // If the circle is too large for the box, the limit at the far edge wins.
  const within = (place: number, start: number, length: number, reach: number) =>
    Math.min(start + length - reach, Math.max(start + reach, place));
  return {
    area: width * height,
    randomPointInContainer: (random) => [left + random() * width, top + random() * height],
    containerClearance: (x, y) => Math.min(x - left, left + width - x, y - top, top + height - y),
    keep(circle, gap) {
      circle.x = within(circle.x, left, width, circle.radius + gap);
      circle.y = within(circle.y, top, height, circle.radius + gap);
    },
    outline() {
      const path = new Path2D();
      path.rect(left, top, width, height);
      return path;
    },
  };
}
