/*
 * Works out where the cards of the belt lie at a given time. The belt is treated as endless:
 * positions from 0 to count are repeated in copies on both sides, and each card goes from its
 * index to a straight distance from the middle, then to a warped one, and from these to its scale,
 * tilt, fade and centre. Cards out of reach of the frame are dropped, or all but the nearest one
 * in solo mode. The result is ordered from the farthest to the nearest, so painting in that order
 * puts the middle card on top.
 */
import { isFiniteNumber } from "@contracts/values";
import { fadeColorAt } from "@document/world/templates";
import { clamp, clampRound, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { cardsBeforeMiddle, readCarousel } from "./family";

const MAX_TILT = Math.PI / 3;
/** Below this gap neighbouring pictures overlap by a pixel. */
const SEAM_GAP = 0.5;
/**
 * Limits the copies on one side, not the total: with count 6 there are at most 667 copies each
 * way.
 */
const MAX_CARDS = 4000;

export const drawCarousel01: PlaceCards = ({ params, slots, time, width, height }) => {
  // Without slots the remainder by slots.length further down would be NaN.
  if (!slots.length) return [];
  const carousel = readCarousel(params);
  const { count, stagger, delay } = carousel;
  const direction = carousel.direction;
  const isVertical = direction === "up" || direction === "down";
  // The sign of the movement on screen, where y grows downward and x to the right.
  const heading = direction === "up" || direction === "left" ? -1 : 1;
  const span = isVertical ? height : width;
  const planeSize = Math.max(1, carousel.planeSize);
  const gap = Math.max(0, carousel.gap);
  const pitch = planeSize + gap;
  const ratio = getAspectRatioParam(params);
  const offset = { x: (carousel.offsetX * width) / 100, y: (carousel.offsetY * height) / 100 };
  const ease = carousel.bezier;
  const isSolo = carousel.solo;

  const glide = Math.max(0, carousel.duration);
  // One step: the glide, then a rest long enough for the whole stagger to run through, then the
  // delay. Zero means a belt that stands still.
  const period = carousel.cycles > 0 ? glide + count * stagger + delay : 0;
  // Once each card has come by, the belt looks as it did at first: it never runs out of the frame.
  const now = period > 0 ? positiveModulo(time, count * (period + stagger)) : time;
  /** By how many cards the one with this place in the order has moved on. */
  const advanceOf = (order: number) => {
    // Cards whose turn hasn't come have a negative since and still yield 0. With a period of 2.75,
    // a glide of 1 and since at -0.25, steps is -1 and the share is clamp(2.5, 0, 1) = 1, so the
    // sum is 0.
    if (period <= 0) return 0;
    const since = now - order * stagger;
    const steps = Math.floor(since / period);
    const share = glide > 0 ? clamp((since - steps * period) / glide, 0, 1) : 1;
    return steps + evaluateEasing(share, ease);
  };

  const { cardsBefore } = params;
  // A stored number wins over the one derived from the card size, which would let another picture
  // move to the middle whenever the size changes.
  const before = isFiniteNumber(cardsBefore)
    ? clampRound(cardsBefore, 0, count)
    : cardsBeforeMiddle(params, { width, height });
  // The index that lies in the middle at first. With one card before it that is 1 for "up" and -1
  // for "down"; both show slot 1, as slots are numbered backwards for "down".
  const centring = isSolo ? 0 : -heading * before;

  const isScaled = carousel.scaleCenter === "on";
  const focus = carousel.scaleFocus;
  const most = isScaled ? Math.max(1, carousel.centerScale) : 1;
  const growsToEnd = isScaled && focus !== "center";
  const end = focus === "start" ? -1 : 1;
  const halfBelt = Math.max(pitch, ((count - 1) / 2) * pitch);
  const scaleAt = (along: number) => {
    // Runs from most at the favoured end through 1 in the middle to as much below 1 at the other.
    // With most at 2 that would reach 0, so it stops at 0.1.
    if (growsToEnd) return Math.max(0.1, 1 + (most - 1) * clamp((end * along) / halfBelt, -1, 1));
    // Full size in the middle, falling evenly to 1 at one pitch from it.
    return isScaled ? 1 + (most - 1) * Math.max(0, 1 - Math.abs(along) / pitch) : 1;
  };
  // Where cards grow toward one end, they need more room there than at the other.
  const warp = growsToEnd ? clamp((planeSize * (most - 1) * end) / pitch, -0.9, 0.9) : 0;
  // Stretches the growing side and tightens the other. With a pitch of 614, halfBelt 1535 and warp
  // -0.8, -614 becomes about -712 and 614 about 516. Beyond halfBelt it goes on in a straight line
  // with the same slope. As warp stays within 0.9 either way, the order of the cards never turns
  // round.
  const warped = (along: number) => {
    const far = Math.abs(along);
    return along + warp * (far <= halfBelt ? (along * along) / (2 * halfBelt) : far - halfBelt / 2);
  };

  const tiltStyle = carousel.tiltStyle;
  const tilt = tiltStyle === "off" ? 0 : (carousel.tilt / 100) * MAX_TILT;
  const turnAt = (along: number, slot: number) => {
    const share = clamp(along / Math.max(1, span / 2), -1, 1);
    if (tiltStyle === "uniform") return tilt * Math.abs(share);
    return tiltStyle === "alternate" && slot % 2 ? -tilt * share : tilt * share;
  };
  const across = (side: number, cardSide: number) => {
    if (carousel.align === "start") return cardSide / 2;
    return carousel.align === "end" ? side - cardSide / 2 : side / 2;
  };

  const depthFade = clamp(carousel.depthFade, 0, 100) / 100;
  const fadeAt = (along: number, x: number, y: number): Card["fade"] => {
    // Grows with the eased distance and reaches depthFade at the edge of the frame.
    const amount = Math.min(1, evaluateEasing(span ? Math.min(1, along / (span / 2)) : 0, ease)) * depthFade;
    if (amount <= 0) return undefined;
    return { amount, color: fadeColorAt(params.fadeGradient, carousel.fadeBg, x, y, width, height) };
  };

  const placed: { card: Card; distance: number }[] = [];
  for (let position = 0; position < count; position++) {
    // Toward down or right the order is turned round, so that pictures still come by as 0, 1, 2:
    // of six, position 5 shows slot 1.
    const slot = (heading > 0 ? (count - position) % count : position) % slots.length;
    const picture = slots[slot];
    if (!picture) continue;
    const aspect = ratio ?? picture.width / picture.height;
    const card = isVertical
      ? { width: planeSize * aspect, height: planeSize }
      : { width: planeSize, height: planeSize / aspect };
    const reach = isVertical
      ? height / 2 + card.height + Math.abs(offset.y)
      : width / 2 + card.width + Math.abs(offset.x);
    // Warping can bring a card nearer by at most this factor, so the search must go that much
    // farther out to miss none.
    const unwarpedReach = reach / (1 - Math.abs(warp));
    const copies = Math.min(Math.ceil(unwarpedReach / (count * pitch)) + 1, Math.ceil(MAX_CARDS / count));
    for (let copy = -copies; copy <= copies; copy++) {
      const index = position + copy * count;
      // Cards farther ahead in the direction of movement start earlier.
      const order = heading < 0 ? index : count - 1 - index;
      const straight = (index + heading * advanceOf(order) - centring) * pitch;
      const along = warped(straight);
      const distance = Math.abs(along);
      // In solo mode a card replaces the kept one only if it is strictly nearer, so the first of
      // two equals stays.
      if (isSolo ? placed.length > 0 && distance >= placed[0].distance : distance > reach) continue;
      // Scale follows the straight distance, since the warp itself was derived from these sizes.
      const scale = scaleAt(straight);
      const size = { width: card.width * scale, height: card.height * scale };
      const cx = (isVertical ? across(width, size.width) : width / 2 + along) + offset.x;
      const cy = (isVertical ? height / 2 + along : across(height, size.height)) + offset.y;
      const shown: Card = {
        slot,
        cx,
        cy,
        ...size,
        rotation: isSolo || !tilt ? 0 : turnAt(along, slot),
        cornerRadius: carousel.cornerRadius,
        shadow: carousel.shadow,
        bleed: gap < SEAM_GAP ? 1 : 0,
        fade: isSolo || !depthFade ? undefined : fadeAt(distance, cx, cy),
      };
      if (isSolo) placed[0] = { card: shown, distance };
      else placed.push({ card: shown, distance });
    }
  }
  // The card in the middle lies on top.
  return placed.sort((a, b) => b.distance - a.distance).map(({ card }) => card);
};
