import type { Card } from "./cards";

/** Far above what the controls lead to: a stored number must not be able to stop the page. */
const MAX_IN_VIEW = 160;

/**
 * The numbers of the cards in a row that reach into a stretch of it. There is one every `pitch`, and the middle
 * of card 0 is at `origin`.
 */
export function cardsInView(
  [from, to]: readonly [from: number, to: number],
  { origin, pitch, size }: { origin: number; pitch: number; size: number },
): number[] {
  if (!(pitch > 0)) return [];
  const middle = Math.round(((from + to) / 2 - origin) / pitch);
  const first = Math.max(Math.ceil((from - size / 2 - origin) / pitch), middle - MAX_IN_VIEW / 2);
  const last = Math.min(Math.floor((to + size / 2 - origin) / pitch), middle + MAX_IN_VIEW / 2);
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index);
}

/** The stretches of a wall that a frame shows when the wall is turned about the frame's middle. */
export function viewOfTurned(width: number, height: number, angle: number) {
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const stretch = (length: number, seen: number) => [(length - seen) / 2, (length + seen) / 2] as const;
  return {
    across: stretch(width, width * cos + height * sin),
    down: stretch(height, width * sin + height * cos),
  };
}

/** Turns the cards of a wall together about the middle of the frame. */
export function turnWall(cards: Card[], width: number, height: number, angle: number): Card[] {
  if (!angle) return cards;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return cards.map((card) => {
    const [x, y] = [card.cx - width / 2, card.cy - height / 2];
    return {
      ...card,
      cx: width / 2 + x * cos - y * sin,
      cy: height / 2 + x * sin + y * cos,
      rotation: angle,
    };
  });
}
