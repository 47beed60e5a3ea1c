import { ACCENT } from "@canvas/hud";
import { type Point, pointInQuad, type Quad, quadCentroid } from "@document/world/geometry";
import { clamp } from "@ground/basics";
import { drawDigitGlyphs } from "@templates/draw/placeholders";
import type { SeenCard } from "./cards";

/** The number of a card's slot, in the corner of the card. */
export interface CardBadge extends Point {
  number: number;
  /** Its picture is picked. */
  isPicked: boolean;
  /** Device pixels to a pixel of the page. */
  resolution: number;
}

/** In pixels of the page. */
const HEIGHT = 16;
const AWAY = 6;
const CORNER = 4;
const DIGIT = { height: 8, room: 8 };

const widthOf = (number: number) => DIGIT.room + 6.5 * String(number).length;

/** Badges for the cards that have room for one: in the first corner that no other card covers. */
export function collectSlotBadges(
  cards: readonly SeenCard[],
  surface: Quad,
  resolution: number,
  picked: ReadonlySet<number>,
): CardBadge[] {
  const [xs, ys] = [surface.map(({ x }) => x), surface.map(({ y }) => y)];
  return cards.flatMap(({ slot, image, corners }, at) => {
    const number = slot + 1;
    const middle = quadCentroid(corners);
    // From a corner inwards, and within what is seen of the template.
    const inset = { x: (AWAY + widthOf(number) / 2) * resolution, y: (AWAY + HEIGHT / 2) * resolution };
    const places = corners.map(({ x, y }) => ({
      x: clamp(x + Math.sign(middle.x - x) * inset.x, Math.min(...xs) + inset.x, Math.max(...xs) - inset.x),
      y: clamp(y + Math.sign(middle.y - y) * inset.y, Math.min(...ys) + inset.y, Math.max(...ys) - inset.y),
    }));
    const place = places.find(({ x, y }) => {
      const isOn = (quad: Quad) => pointInQuad(x, y, quad);
      return isOn(corners) && !cards.slice(at + 1).some((other) => isOn(other.corners));
    });
    return place ? [{ ...place, number, isPicked: picked.has(image), resolution }] : [];
  });
}

export function drawBadge(context: CanvasRenderingContext2D, badge: CardBadge): void {
  const { number, x, y, isPicked, resolution } = badge;
  const width = widthOf(number);
  context.save();
  context.translate(x, y);
  context.scale(resolution, resolution);
  context.fillStyle = isPicked ? ACCENT : "rgba(0, 0, 0, 0.65)";
  context.beginPath();
  context.roundRect(-width / 2, -HEIGHT / 2, width, HEIGHT, CORNER);
  context.fill();
  context.fillStyle = "#ffffff";
  drawDigitGlyphs(context, number, 0, 0, DIGIT.height, width);
  context.restore();
}
