/*
 * Works out and paints a row of cards that moves along by one place per step. For a given time,
 * `cardsOfRow` turns the elapsed steps into a place for each card, then gives it a flat rectangle
 * or, at the two ends of the row, a fold about its inner edge. The painter from `openFlip` walks
 * that list in order and returns the placements of what it painted. `flip01SlotTime` derives film
 * times from the same `readFlip` values, so both must agree on when a card unfolds.
 */
import type { TemplateParams } from "@document/world/templates";
import { positiveModulo } from "@ground/basics";
import type { Card, SlotPlacement, TemplateFrame } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { paintCards } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { getAspectRatioParam } from "../../draw/params";
import { type Context2D, drawCardShadow } from "../../draw/shadow";
import { createTurnedCards, placementOf, type TurnedCard } from "../../draw/turned";
import { elapsedSinceLatestAnchor } from "../../slots/timing";
import { readFlip } from "./family";

/** A card that is turned by less lies flat, one that is turned so far is seen from its edge. */
const FLAT = (0.4 * Math.PI) / 180;
/**
 * A cosine under 0.02 means a turn past about 88.9 degrees, where the card is left out.
 */
const MIN_BREADTH = 0.02;
const MAX_SHADE = 0.45;
/** Cards without a gap overlap, so that no seam shows. */
const OVERLAP = 2;

/**
 * `turned` is null while the card lies flat; `card` holds the unfolded size, shadow and corners
 * either way.
 */
type Placed = { card: Card & { slot: number }; turned: TurnedCard | null };

/** The cards in view, the last of the row first. */
export function cardsOfRow({ params, slots, time, width, height }: TemplateFrame): Placed[] {
  if (!slots.length) return [];
  const flip = readFlip(params);
  const { count, speed, places } = flip;
  const steps = time / speed;
  // Easing bends only the fraction within a step, so each step starts from a whole number. At time
  // 5 and speed 2 the row has moved by 2 plus the eased 0.5.
  const moved = Math.floor(steps) + evaluateEasing(steps - Math.floor(steps), flip.bezier);

  const direction = flip.direction;
  const isSideways = direction === "left" || direction === "right";
  const heading = direction === "down" || direction === "right" ? -1 : 1;
  const [along, across] = isSideways ? [width, height] : [height, width];
  const gap = Math.max(0, flip.gap);
  const planeSize = Math.max(20, flip.planeSize);
  const ratio = getAspectRatioParam(params);
  const cornerRadius = Math.max(0, flip.cornerRadius);

  const placed: (Placed & { place: number })[] = [];
  for (let index = 0; index < count; index++) {
    const ahead = positiveModulo(index - moved, count);
    // The ring puts a card that has just left at its far end: with six cards and 0.25 moved, card
    // 0 gets 5.75, which becomes -0.25 so that it folds away at the start.
    const place = ahead > count - 1 ? ahead - count : ahead;
    const slot = index % slots.length;
    const picture = slots[slot];
    // Half a place beyond either end is a quarter turn, where the card stands on edge.
    if (!picture || place < -0.5 || place > places - 0.5) continue;

    const aspect = ratio ?? picture.width / picture.height;
    const whole = planeSize + (gap < 0.5 ? OVERLAP : 0);
    // The breadth is capped to the frame less a gap on each side, and the length follows: an 880
    // by 440 card in a frame 800 wide with gap 24 becomes 752 by 376.
    const breadth = Math.min(isSideways ? whole / aspect : whole * aspect, Math.max(1, across - 2 * gap));
    const length = isSideways ? breadth * aspect : breadth / aspect;
    const size = isSideways ? { width: length, height: breadth } : { width: breadth, height: length };
    const pointAt = (from: number) => {
      const at = along / 2 + heading * from;
      return isSideways ? { x: at, y: across / 2 } : { x: across / 2, y: at };
    };
    // Three places 324 apart lie at -324, 0 and 324 from the middle of the frame. The overlap is
    // no part of this distance, else it would cover no seam.
    const middle = (place - (places - 1) / 2) * (planeSize + gap);
    const { x: cx, y: cy } = pointAt(middle);
    const card = { slot, cx, cy, ...size, cornerRadius, shadow: flip.shadow };

    const isLeaving = place <= 0;
    const angle = isLeaving ? place * Math.PI : Math.max(0, place - (places - 1)) * Math.PI;
    if (Math.abs(angle) < FLAT) {
      placed.push({ place, card, turned: null });
      continue;
    }
    const breadthSeen = Math.abs(Math.cos(angle));
    if (breadthSeen < MIN_BREADTH) continue;
    // It turns about the edge that it shares with the rest of the row, away from the viewer.
    const reach = isLeaving ? [-length, 0] : [0, length];
    const lines = reach.map((from) => ({
      at: heading * from * Math.cos(angle),
      depth: -from * Math.sin(angle),
      shade: (1 - breadthSeen) * MAX_SHADE,
    }));
    // A negative heading mirrors the two lines, so they are reversed to keep `at` ascending. The
    // center is the hinge, half a length from the flat middle of the card.
    const turned: TurnedCard = {
      ...{ slot, ...size, cornerRadius, isSideways },
      lines: heading < 0 ? lines.reverse() : lines,
      center: pointAt(middle + (isLeaving ? length / 2 : -length / 2)),
      eye: 2.2 * Math.max(length, breadth),
      growth: 1,
    };
    placed.push({ place, card, turned });
  }
  // Painted in this order, a card nearer the start of the row covers the next one where they
  // overlap.
  return placed.sort((a, b) => b.place - a.place);
}

export const openFlip: OpenPainter = () => {
  const turnedCards = createTurnedCards();
  const drawFlip01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const placements: SlotPlacement[] = [];
    for (const { card, turned } of cardsOfRow(frame)) {
      if (!turned) {
        paintCards(context, pictures, [card]);
        placements.push(card);
        continue;
      }
      const placement = placementOf(turned);
      if (!placement) continue;
      drawFadingShadow(context, placement, card, turned);
      turnedCards.draw(context, frame, pictures, [turned]);
      placements.push(placement);
    }
    return placements;
  };
  return {
    draw: drawFlip01,
    release: turnedCards.release,
  };
};

/** The shadow of a card goes as the card turns away. */
function drawFadingShadow(
  context: Context2D,
  { cx, cy, quad = [] }: SlotPlacement,
  { shadow = 0, cornerRadius = 0 }: Card,
  { lines }: TurnedCard,
): void {
  if (!(shadow > 0)) return;
  const [x0, y0, x1, y1, x2, y2, x3, y3] = quad;
  // Perspective makes the folded card a trapezoid, so the shadow takes the mean of each pair of
  // opposite edges.
  const [width, height] = [(x1 - x0 + x2 - x3) / 2, (y3 - y0 + y2 - y1) / 2];
  context.save();
  // This leaves the cosine of the angle: at 60 degrees the shade is 0.225 and the shadow half as
  // strong. Multiplying respects an alpha that is already set.
  context.globalAlpha *= 1 - lines[0].shade / MAX_SHADE;
  drawCardShadow(context, { x: cx - width / 2, y: cy - height / 2, width, height }, cornerRadius, shadow);
  context.restore();
}

/** The film in a slot begins anew as its card unfolds. */
export function flip01SlotTime(params: TemplateParams, slot: number, time: number, slots: number): number {
  const { count, speed, places, videoLoop } = readFlip(params);
  if (!videoLoop) return time;
  // Several cards may share a slot. With six cards, two slots, three places and speed 2, slot 0
  // holds cards 0, 2 and 4, which begin to unfold at 6, 10 and 2 seconds of a 12 second round.
  const starts = Array.from({ length: count }, (_, card) => card)
    .filter((card) => card % slots === slot)
    .map((card) => positiveModulo(card - places, count) * speed);
  return elapsedSinceLatestAnchor(time, count * speed, starts);
}
