/*
 * Arranges cards as a deck that flips through its front position. Time becomes a number of steps,
 * and each card's signed distance from the current step decides its flip, place, size, tilt and
 * fade. The camera is aimed first, then the cards are returned in space, each with a picture for
 * its front and one for its back.
 */
import { clamp, positiveModulo } from "@ground/basics";
import { MathUtils, Vector3 } from "three";
import { AXES, aimCamera, axisAngleQuaternion, focalDistance, tiltOf } from "../../scenes/cards/camera";
import { cardCount } from "../../scenes/cards/loops";
import { stepsMade } from "../../scenes/cards/motion";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readDeck } from "./family";

/** Degrees by which a card is flipped that is 0, 1, 2 … places away from the front. */
const DECK_FLIP_ANGLES = [0, 110, 187, 280, 360];
/** Cards farther away are not shown. */
const DECK_VISIBLE_RANGE = 3.2;
/** A deck of fewer cards is laid out more than once. */
const FEWEST = 7;

/**
 * Interpolates between neighbouring angles: 1.5 places give 148.5 degrees, halfway from 110 to
 * 187. The cap on `before` keeps the next entry inside the table.
 */
function deckFlipAngle(places: number): number {
  const before = Math.min(DECK_FLIP_ANGLES.length - 2, Math.floor(places));
  return MathUtils.degToRad(
    MathUtils.lerp(DECK_FLIP_ANGLES[before], DECK_FLIP_ANGLES[before + 1], places - before),
  );
}

/** How many cards come to the front in a loop. */
const deckFlipSteps = (cycles: number, cards: number) => Math.max(0.25, cycles) * cards;

export const arrangeDeck: ArrangeCards = (frame, camera) => {
  const deck = readDeck(frame.params);
  const distance = deck.distance;
  aimCamera(camera, frame, deck, focalDistance(deck), { position: new Vector3(0, 0, distance) });

  const different = cardCount(deck.count);
  // Three cards become nine. With at least seven, a card is 3.5 places or more away when it
  // changes ends, beyond the visible range, so the jump isn't seen.
  const count = different * Math.ceil(FEWEST / different);
  const direction = deck.direction;
  // Steps count different cards, not copies: with three cards laid out as nine, three steps
  // already bring the first picture back to the front.
  const steps = stepsMade(
    deck,
    frame.time,
    Math.max(0.5, deck.duration),
    deckFlipSteps(deck.cycles, different),
  );
  const at = positiveModulo(direction === "down" || direction === "right" ? -steps : steps, count);
  const isAcross = direction === "left" || direction === "right";
  const spacing = deck.gap * (isAcross ? frame.width : frame.height);
  // Over the top like a calendar, or sideways like a door.
  const over = deck.flipAxis === "horizontal" ? "side" : "top";
  const whole = tiltOf(deck);
  // Strength also makes the fade rise sooner. At 50 the factor is 6, so a card reaches its full
  // fade of 0.5 about 0.53 places from the front; the front card has none.
  const strength = clamp(deck.fade / 100, 0, 1);

  return Array.from({ length: count }, (_, index): SpaceCard | [] => {
    // The shortest signed way round the deck: of nine cards, index 8 is -1 away when `at` is 0.
    const away = positiveModulo(index - at + count / 2, count) - count / 2;
    const places = Math.abs(away);
    if (places > DECK_VISIBLE_RANGE || (deck.solo === "on" && index !== Math.round(at) % count)) return [];
    const card = index % different;
    const isTwoSided = deck.twoSided !== "off";
    // A two-sided card uses two pictures in a row, so card 2 has 4 and 5. With five pictures its
    // back wraps to 0.
    const slot = (isTwoSided ? 2 * card : card) % frame.slots.length;
    const behind = (isTwoSided ? 2 * card + 1 : card) % frame.slots.length;
    const picture = frame.slots[slot];
    // Also covers an empty list, where the remainder is NaN and finds no picture.
    if (!picture) return [];

    // Falls from 1 at the front to 0 one place away, so only cards within that distance are
    // enlarged or tilted.
    const nearness = Math.max(0, 1 - places);
    const width = Math.max(1, deck.planeSize) * MathUtils.lerp(1, deck.maxScale, nearness);
    const flip = deckFlipAngle(places) * Math.sign(away) * (deck.turn === "reverse" ? -1 : 1);
    const position = new Vector3(isAcross ? away * spacing : 0, isAcross ? 0 : -away * spacing, -3 * places);
    // The quaternions act from right to left: a card flips about its own axis, then tilts, then
    // turns with the whole deck.
    return {
      slot,
      back: { slot: frame.slots[behind] ? behind : slot, over },
      position: position.applyQuaternion(whole),
      turn: whole
        .clone()
        .multiply(axisAngleQuaternion(AXES.Z, MathUtils.degToRad(deck.tilt * nearness)))
        .multiply(axisAngleQuaternion(over === "side" ? AXES.Y : AXES.X, flip)),
      width,
      height: (width * picture.height) / picture.width,
      cornerRadius: clamp(deck.cornerRadius / Math.max(1, deck.planeSize), 0, 0.5),
      fade: Math.min(Math.min(1, places / DECK_VISIBLE_RANGE) * (1 + 20 * strength ** 2), 1) * strength,
    };
  }).flat();
};
