/*
 * Draws the flat stack for one moment as a list of cards from back to front. Time is split into a
 * step, which decides the pictures, and the seconds since it began, which move each card one place
 * forward. That fractional place goes through perspectiveOf for height and size. Nothing is kept
 * between calls, so moments can be drawn in any order.
 */
import { fadeColorAt } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { readStack } from "./family";

/** Where the cards of each place of the stack stand and how high they are; 0 is the back. */
function perspectiveOf(height: number, places: number, front: number, zoom: number, strength: number) {
  // The front and back rows lie 0.057 of the height, times zoom, on either side of 0.487. For a
  // height of 1000 and zoom 1 they are at 430 and 544.
  const [back, fore] = [0.487 * height - 0.057 * height * zoom, 0.487 * height + 0.057 * height * zoom];
  const rear = front * Math.max(0.05, 1 - 0.158 * strength);
  const bend = { size: Math.max(0.05, 1 - 0.15 * strength), way: Math.max(0.1, 1 - 0.075 * strength) };
  // A card that comes in from behind the last place.
  const entering = { size: Math.max(0.05, 1 - 0.147 * strength), way: Math.max(0, 1 - 0.84 * strength) };
  return (place: number) => {
    // Behind the last place the card goes on in a straight line. In the 1000 high example with
    // strength 1 and a front of 500, place -0.5 gives y 425.44 and a size of about 390.
    if (place < 0) {
      const spacing = (fore - back) / (places - 1);
      return { y: back + place * spacing * entering.way, size: rear * (1 + place * (1 - entering.size)) };
    }
    const depth = place / (places - 1);
    // Between back and front the share is bent by an exponent. Past the front a power would
    // overshoot differently, so it goes on straight with slope `by`: depth 1.125 gives 500 + 79 *
    // 0.85 * 0.125.
    const along = (from: number, to: number, by: number) =>
      depth > 1 ? to + (to - from) * by * (depth - 1) : from + (to - from) * depth ** by;
    return { y: along(back, fore, bend.way), size: along(rear, front, bend.size) };
  };
}

export const drawStack01: PlaceCards = ({ params, slots, time, width, height }) => {
  const stack = readStack(params);
  const { count } = stack;
  const duration = Math.max(0, stack.duration);
  const stepLength = duration + Math.max(0, stack.delay);
  // A step without length would make the modulo and division below meaningless.
  if (!slots.length || stepLength <= 0) return [];
  const now = positiveModulo(time, stepLength * count);
  const step = Math.floor(now / stepLength);
  const since = now - step * stepLength;

  // At least two places, since places - 1 is a divisor here and in perspectiveOf.
  const places = clamp(Math.trunc(stack.visible) || 4, 2, 8);
  const zoom = Math.max(0.1, stack.zoom / 100);
  const front = clamp(stack.planeSize / 100, 0.01, 2) * zoom * height;
  const standAt = perspectiveOf(height, places, front, zoom, clamp(stack.perspective / 50, 0, 2));
  const offset = { x: (stack.offsetX * width) / 100, y: (stack.offsetY * height) / 100 };
  const ease = stack.bezier;
  const ratio = getAspectRatioParam(params);
  const depthFade = clamp(stack.depthFade, 0, 100) / 100;

  const placed: { card: Card; at: number }[] = [];
  for (let place = -1; place <= places; place++) {
    // The front card starts first and each one behind it waits one stagger longer.
    const start = (places - 1 - place) * Math.max(0, stack.stagger);
    const share = duration > 0 ? clamp((since - start) / duration, 0, 1) : 1;
    const at = place + evaluateEasing(share, ease);
    // Cards are shown up to half a place beyond either end, so with three places one leaves the
    // picture at 2.5.
    if (at < -0.5 || at > places - 0.5) continue;
    // The position wraps at count first and then at the number of pictures: with 6 cards and 4
    // pictures, position 5 shows slot 1.
    const slot = positiveModulo(step + places - 1 - place, count) % slots.length;
    const picture = slots[slot];
    if (!picture) continue;
    const { y, size } = standAt(at);
    const cx = width / 2 + offset.x;
    const cy = (stack.direction === "up" ? height - y : y) + offset.y;
    // No fade in front, the full amount at the back: with three places and a depthFade of 0.5, the
    // middle one gets 0.25.
    const amount = depthFade * clamp(1 - at / (places - 1), 0, 1);
    const color = fadeColorAt(params.fadeGradient, stack.fadeBg, cx, cy, width, height);
    const card: Card = {
      slot,
      cx,
      cy,
      width: size * (ratio ?? picture.width / picture.height),
      height: size,
      cornerRadius: stack.cornerRadius,
      shadow: stack.shadow,
      fade: amount > 0 ? { amount, color } : undefined,
    };
    placed.push({ card, at });
  }
  placed.sort((a, b) => a.at - b.at);
  if (!stack.solo) return placed.map(({ card }) => card);
  // The card nearest the front place wins, so solo passes to the next picture about halfway
  // through the eased move.
  const away = ({ at }: { at: number }) => Math.abs(at - (places - 1));
  return placed
    .sort((a, b) => away(a) - away(b))
    .slice(0, 1)
    .map(({ card }) => card);
};
