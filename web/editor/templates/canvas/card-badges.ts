import { type Point, pointInQuad, type Quad } from "@engine/world/geometry";
import { drawDigitGlyphs } from "@templates/slots/placeholders";
import type { SeenCard } from "./cards";

/** The number of a card's slot, lying on the card as it is seen. */
export interface CardBadge {
  number: number;
  /** From the card's own plane to the screen. */
  matrix: [a: number, b: number, c: number, d: number, x: number, y: number];
  height: number;
  maxWidth: number;
}

/** Shares of a template's, and of a card's, shorter side that a number is high. */
const OF_TEMPLATE = 0.12;
const OF_CARD = 0.6;
const WIDTH_OF_CARD = 0.8;
const LEAST_PX = 7;

const between = (a: Point, b: Point): Point => ({ x: b.x - a.x, y: b.y - a.y });
const mean = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const lengthOf = ({ x, y }: Point) => Math.hypot(x, y);
/** What runs across a quad and what runs down, each the middle of its two edges. */
const axesOf = ([topLeft, topRight, bottomRight, bottomLeft]: Quad) => ({
  across: mean(between(topLeft, topRight), between(bottomLeft, bottomRight)),
  down: mean(between(topLeft, bottomLeft), between(topRight, bottomRight)),
});

export function collectSlotBadges(
  cards: readonly SeenCard[],
  surface: Quad,
  resolution: number,
): CardBadge[] {
  const { across, down } = axesOf(surface);
  const most = Math.min(lengthOf(across), lengthOf(down)) * OF_TEMPLATE;
  // Cards turned in space are as large as the one that faces us most.
  const turned = cards.filter(({ quad }) => quad).map(({ corners }) => axesOf(corners));
  const widest = Math.max(0, ...turned.map((axes) => lengthOf(axes.across)));
  const highest = Math.max(0, ...turned.map((axes) => lengthOf(axes.down)));
  return cards.flatMap(({ slot, quad, corners }, at) => {
    const centre = mean(mean(corners[0], corners[2]), mean(corners[1], corners[3]));
    const isCovered = cards.slice(at + 1).some((other) => pointInQuad(centre.x, centre.y, other.corners));
    const { across: x, down: y } = axesOf(corners);
    const [lx, ly] = [lengthOf(x), lengthOf(y)];
    if (isCovered || !(lx > 0 && ly > 0)) return [];
    const [width, height] = quad ? [widest, highest] : [lx, ly];
    const cap = Math.min(most, Math.min(width, height) * OF_CARD);
    const isSeenFromBehind = x.x * y.y - x.y * y.x < 0;
    if (isSeenFromBehind || cap * Math.min(lx / width, ly / height) < LEAST_PX * resolution) return [];
    return [
      {
        number: slot + 1,
        matrix: [x.x / width, x.y / width, y.x / height, y.y / height, centre.x, centre.y],
        height: cap,
        maxWidth: width * WIDTH_OF_CARD,
      },
    ];
  });
}

export function drawBadge(context: CanvasRenderingContext2D, badge: CardBadge): void {
  const { number, matrix, height, maxWidth } = badge;
  context.save();
  context.transform(...matrix);
  context.shadowColor = "rgba(0, 0, 0, 0.6)";
  context.fillStyle = "#ffffff";
  // The wide shadow darkens the picture around, the narrow one parts the number from white.
  for (const blur of [0.55, 0.12]) {
    context.shadowBlur = height * blur;
    drawDigitGlyphs(context, number, 0, 0, height, maxWidth);
  }
  context.restore();
}
