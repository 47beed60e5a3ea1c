/*
 * Draws cards that fall and collide, from a recorded simulation. For each frame the params are
 * bounded and turned into the simulation's input and a key; the key fetches a recording, and the
 * cards are read from it at the frame's share of the loop. In a film the simulation is loaded by
 * prepare and asked for directly, while on the live canvas the recording may come later, with
 * nothing drawn until repaint is called. release belongs to the motion opened with the painter.
 */
import { clamp, toHundredths } from "@ground/basics";
import type { Card, TemplateFrame } from "../../draw/cards";
import { paintCards, type SlotPicture } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { getCardOutline } from "../../draw/silhouette";
import { readDrop } from "./family";
import { showMotion } from "./recordings";
import type { GravityInput, GravityRecording } from "./simulate";

/** Far above what the controls offer: stored numbers must not be able to stop the page. */
const MAX_COUNT = 200;
const MAX_SIZE = 5000;
const MAX_HOLD = 60;
/**
 * Seconds. Longer loops get a motion of this length, which cardsAt spreads over the whole loop.
 */
const MAX_SIMULATED = 120;
const RADIANS = Math.PI / 180;

/** The same for the same motion. Outlines are told by their hashes. */
const gravitySimulationKey = (fall: GravityInput, outlines: readonly string[]): string =>
  JSON.stringify({ ...fall, outlines });

/** What the motion follows from, and its key. */
export function normalizeGravityParams(
  { params, slots, width, height }: TemplateFrame,
  pictures: readonly (SlotPicture | null)[],
): { key: string; fall: GravityInput } {
  const drop = readDrop(params);
  const { seconds } = drop;
  // A count of 0 or NaN becomes 12 before the bounds apply.
  const count = clamp(Math.trunc(drop.count) || 12, 1, MAX_COUNT);
  const outlines = pictures.map((picture) =>
    picture && !("placeholder" in picture) ? getCardOutline(picture) : null,
  );
  // Deals values out in turn: two pictures over five cards give a, b, a, b, a. cardsAt picks slots
  // by the same remainder, so shapes and pictures match.
  const ofCards = <T>(values: readonly T[]) =>
    Array.from({ length: count }, (_, card) => values[card % values.length]);
  const isSpace = drop.mode === "space";
  // Whatever is in here is part of the key, so a value that doesn't change the motion would force
  // a new simulation. That is why duration stays 0 outside space mode, and why aspects and sizes
  // are rounded.
  const fall: GravityInput = {
    count,
    cardSize: clamp(drop.cardSize, 1, MAX_SIZE),
    gravity: clamp(drop.gravity, 0.05, 20),
    stagger: clamp(drop.stagger, 0, 10),
    bounce: clamp(drop.bounce, 0, 0.99),
    friction: clamp(drop.friction, 0, 1),
    spin: clamp(drop.spin, 0, 1),
    tilt: clamp(drop.tilt, 0, 360) * RADIANS,
    seed: Math.trunc(drop.seed) | 0,
    hold: clamp(drop.hold, 0, MAX_HOLD),
    width: Math.round(width),
    height: Math.round(height),
    aspects: ofCards(slots.map((slot) => (slot ? toHundredths(slot.height / slot.width) : 1))),
    outlines: ofCards(outlines.map((outline) => outline?.islands ?? null)),
    isSpace,
    gravityDirection: drop.gravityDir * RADIANS,
    force: clamp(drop.force, 0, 1),
    sizeVariance: clamp(drop.sizeVariance, 0, 1),
    duration: isSpace ? toHundredths(Math.min(seconds, MAX_SIMULATED)) : 0,
  };
  // These take the place of the outlines in the key, which keeps it short; a card without an
  // outline gets an empty text.
  const hashes = ofCards(outlines.map((outline) => outline?.hash ?? ""));
  return { fall, key: gravitySimulationKey(fall, hashes) };
}

/** The cards at a share of the loop, over which the whole motion is spread. */
function cardsAt({ params, slots }: TemplateFrame, recording: GravityRecording, progress: number): Card[] {
  const drop = readDrop(params);
  const { count, length, frames, sizes, offsets } = recording;
  if (!length) return [];
  // Staying just below 1 keeps the last frame as the end of a step, not its start. With 101
  // frames, a progress of 0.505 gives 50.5, halfway between frames 50 and 51.
  const at = clamp(progress, 0, 0.999999) * (length - 1);
  const before = Math.floor(at);
  const share = at - before;
  return Array.from({ length: count }, (_, card) => {
    // The frames are one flat list with x, y and rotation for each card in turn. With 12 cards,
    // card 5 of frame 2 starts at 3 * (2 * 12 + 5) = 87.
    const [x, y, rotation] = [0, 1, 2].map((value) => {
      const from = frames[3 * (before * count + card) + value];
      const to = frames[3 * (Math.min(length - 1, before + 1) * count + card) + value];
      return from + (to - from) * share;
    });
    const { width, height } = sizes[card];
    // The offset is given in the card's own axes, so it has to turn with the card before it is
    // added to the recorded point.
    const [cos, sin] = [Math.cos(rotation), Math.sin(rotation)];
    return {
      slot: card % slots.length,
      cx: x + offsets[card].x * cos - offsets[card].y * sin,
      cy: y + offsets[card].x * sin + offsets[card].y * cos,
      width,
      height,
      rotation,
      cornerRadius: clamp(drop.cornerRadius, 0, Math.min(width, height) / 2),
      shadow: drop.shadow,
    };
  });
}

export const openDrop: OpenPainter = ({ mode, repaint }) => {
  const motion = showMotion();
  let simulate: ((fall: GravityInput) => GravityRecording) | null = null;
  const drawDrop01: TemplatePainter["draw"] = (context, frame, pictures) => {
    if (!frame.slots.length) return [];
    const { key, fall } = normalizeGravityParams(frame, pictures);
    // Once simulate is loaded the recording is there in the same call, as a film can't wait for a
    // repaint.
    const recording = simulate
      ? motion.getGravitySimulation(key, fall, simulate)
      : motion.getSimulationSoon(key, fall, repaint);
    if (!recording) return [];
    const { seconds } = readDrop(frame.params);
    const cards = cardsAt(frame, recording, (frame.time % seconds) / seconds);
    paintCards(context, pictures, cards);
    // Cards whose picture is absent are left out of the answer, though they took part in the
    // motion.
    return cards.filter(({ slot }) => slot === null || pictures[slot]);
  };
  return {
    prepare() {
      // Live painters never load the simulation here, so they stay on the path that repaints
      // later. For a film, the promise must be awaited before the first draw.
      if (simulate || mode === "realtime") return null;
      return import("./simulate").then(({ simulateGravity }) => (simulate = simulateGravity));
    },
    draw: drawDrop01,
    release: motion.release,
  };
};
