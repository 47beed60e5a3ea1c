/*
 * Works out the cards of a turning ring for one moment, from back to front: the large picture, a
 * shade over the whole frame, then the small pictures. The time gives a step and the share of it
 * that is done, and from these comes one turn that both the ring and the choice of the large
 * picture use. Angles are in degrees and grow clockwise, as y grows downwards; only the finished
 * card's rotation is in radians.
 */
import { clamp, clampRound, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { bezierPeakSpeedTime, evaluateEasing, peakSplitProgress } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { WHEEL } from "./family";

const MAX_REST = 0.95;
const ANCHORS: Record<string, number> = { top: -90, right: 0, bottom: 90, left: 180 };

/** The frame for which rings are laid out. */
const USUAL = { width: 1080, height: 1350 };
/** A picture of which less is in view shows nothing. */
const LEAST_SHARE = 0.1;
/** A ring is looked at in so many places. */
const LOOKS = 72;

const radians = (degrees: number) => (degrees * Math.PI) / 180;

export const drawWheel01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const wheel = WHEEL.read(params);
  const ease = wheel.bezier;
  const count = clampRound(wheel.count, 3, 20);
  const repeats = wheel.repeatImages !== "off";
  const positions = repeats ? 2 * count : count;
  const spacing = 360 / positions;
  const heading = ["forward", "cw"].includes(wheel.direction) ? 1 : -1;
  // With repeats the ring turns by cycleDeg in a round: 180 over 10 steps is 18 degrees. Without
  // them each step is one whole place, 36 degrees for 10 pictures.
  const stepTurn = heading * (repeats ? clamp(wheel.cycleDeg, 30, 720) / count : 360 / count);

  const cycle = Math.max(0.5, wheel.duration);
  const stepLength = cycle / count;
  // Some of each step is left for moving, so the division by it below holds.
  const rest = clamp(wheel.delay, 0, MAX_REST * stepLength);
  const moving = stepLength - rest;
  const now = positiveModulo(time, cycle);
  const step = Math.min(count - 1, Math.floor(now / stepLength));
  const since = now - step * stepLength;
  const turn = (step + (since >= moving ? 1 : evaluateEasing(since / moving, ease))) * stepTurn;

  // Pictures are numbered against the turn, so that they reach the anchor in order. One step
  // forward brings position 19 of 20 there, and with a count of 10 that is slot 1.
  const slotAt = (position: number) =>
    positiveModulo(heading > 0 ? -position : position, count) % slots.length;
  const cards: Card[] = [];

  if (wheel.bigImage === "on") {
    // It changes while the ring moves fastest.
    const peak = bezierPeakSpeedTime(ease);
    const isNext = since >= peak * moving;
    // The position nearest the anchor once the step is done. Rounding is needed because cycleDeg
    // need not turn the ring by whole places.
    const slot = slotAt(
      positiveModulo(Math.round((-(step + (isNext ? 1 : 0)) * stepTurn) / spacing), positions),
    );
    const picture = slots[slot];
    if (picture) {
      // Time since this picture became the large one. With steps of one second and the change at
      // 0.5, it is 0.95 at 0.45 and 0.05 at 0.55.
      const shown = since - peak * moving + (isNext ? 0 : stepLength);
      const restFrom = ((1 - peak) * moving) / stepLength;
      const settled = peakSplitProgress(
        clamp(shown / stepLength, 0, 1),
        restFrom,
        restFrom + rest / stepLength,
        peak,
        (t) => evaluateEasing(t, ease),
      );
      const settle = Math.max(0, wheel.bigSettle) / 100;
      // The zoom settles from the full extra to an eighth of it. A scale of 115 and a settle of 7
      // go from 1.15 * 1.07 = 1.2305 to about 1.16.
      const zoom = (Math.max(10, wheel.bigScale) / 100) * (1 + settle + (settle / 8 - settle) * settled);
      const scale = Math.max(width / picture.width, height / picture.height) * zoom;
      const size = { width: picture.width * scale, height: picture.height * scale };
      cards.push({ slot, cx: width / 2, cy: height / 2, ...size });
    }
  }

  const dim = clamp(wheel.dimAmount, 0, 100) / 100;
  if (dim > 0) cards.push({ slot: null, cx: width / 2, cy: height / 2, width, height, shade: dim });

  const squash = clamp(wheel.ringSquash || 100, 20, 100) / 100;
  const anchor = ANCHORS[wheel.anchor] ?? ANCHORS.top;
  const middle = {
    x: width / 2 + (wheel.offsetX * width) / 100,
    y: height / 2 + (wheel.offsetY * height) / 100,
  };
  const placeAt = (angle: number, radius: number) => ({
    cx: middle.x + radius * Math.cos(radians(angle)),
    cy: middle.y + radius * squash * Math.sin(radians(angle)),
  });
  const natural = { radius: Math.max(50, wheel.ringRadius), side: Math.max(0, wheel.thumbSize) };
  // The part of a picture's side that is in view: one of 158 around 310 in a room of 320 shows 89,
  // a share of 0.56.
  const shareSeen = (at: number, room: number) =>
    clamp((Math.min(room, at + natural.side / 2) - Math.max(0, at - natural.side / 2)) / natural.side, 0, 1);
  const comesIntoView = (_: unknown, at: number) => {
    const { cx, cy } = placeAt((at * 360) / LOOKS, natural.radius);
    return shareSeen(cx, width) * shareSeen(cy, height) > LEAST_SHARE;
  };
  const showsPictures = wheel.bigImage === "on" || Array.from({ length: LOOKS }).some(comesIntoView);
  // A ring that lies all around a small layer would leave it empty.
  const scale = showsPictures ? 1 : Math.min(1, width / USUAL.width, height / USUAL.height);
  const [radius, side] = [natural.radius * scale, natural.side * scale];
  const growth = clamp(wheel.focusScale, 100, 250) / 100 - 1;
  const focusDim = clamp(wheel.focusDim, 0, 100) / 100;
  const ratio = getAspectRatioParam(params);
  const thumbs: { card: Card; focus: number }[] = [];
  for (let position = 0; position < positions; position++) {
    const slot = slotAt(position);
    const picture = slots[slot];
    if (!picture) continue;
    const angle = position * spacing + anchor + turn;
    // The signed way from the anchor, from -180 up to 180: an angle 350 degrees past it is -10.
    const away = positiveModulo(angle - anchor + 180, 360) - 180;
    const isNear = (growth > 0 || focusDim > 0) && Math.abs(away) < spacing;
    // Falls from 1 at the anchor over 0.5 halfway to 0 one place away, so two neighbours share the
    // focus smoothly as the ring turns.
    const focus = isNear ? 0.5 * (1 + Math.cos((Math.PI * away) / spacing)) : 0;
    const thumbWidth = side * (1 + growth * focus);
    const thumbHeight = thumbWidth / (ratio ?? picture.width / picture.height);
    const { cx, cy } = placeAt(angle, radius);
    // Half the diagonal reaches the corners at any rotation, so a card is left out only when none
    // of it can be in view.
    const reach = Math.hypot(thumbWidth, thumbHeight) / 2;
    if (cx + reach < 0 || cx - reach > width || cy + reach < 0 || cy - reach > height) continue;
    const card: Card = {
      slot,
      cx,
      cy,
      width: thumbWidth,
      height: thumbHeight,
      rotation: wheel.spinThumbs === "on" ? radians(angle + 90) : 0,
      cornerRadius: wheel.cornerRadius * scale,
      shadow: wheel.shadow,
      shade: focusDim * (1 - focus),
    };
    thumbs.push({ card, focus });
  }
  // The one at the anchor lies on top.
  return [...cards, ...thumbs.sort((a, b) => a.focus - b.focus).map(({ card }) => card)];
};
