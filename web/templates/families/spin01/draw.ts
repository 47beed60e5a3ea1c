import type { TemplateParams } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import type { PictureSize, TemplateFrame } from "../../draw/cards";
import { evaluateEasing, solveMonotoneInverse } from "../../draw/easing";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { createTurnedCards, placementOf, type TurnedCard } from "../../draw/turned";
import { elapsedSinceLatestAnchor } from "../../slots/timing";
import { readSpin } from "./family";

/** Without perspective the eye is this far away. */
const FAR = 1e9;
/** Seen from its edge a card is nothing. */
const MIN_BREADTH = 0.001;

/** From here on a card of another shape than the frame's is cut off at rest. */
const WHOLE_UP_TO = 0.8;
/** The share that most of them come with, and how much a whole picture still grows with it. */
const USUAL = { share: 0.65, growth: 0.6 };

/**
 * How large a picture is whose card has a share of the frame: at 1 it covers it. `isShare` says that it has just this
 * share of that size, and grows more slowly where it wouldn't be whole any more; else it is smaller, the further its
 * shape is from the frame's.
 */
function scaleToShow(picture: PictureSize, frame: PictureSize, share: number, isShare: boolean): number {
  const [across, down] = [frame.width / picture.width, frame.height / picture.height];
  const cover = Math.max(across, down);
  if (share >= 1) return cover * share;
  const whole = Math.min(0.9 * Math.min(across, down), cover * WHOLE_UP_TO);
  const uncut = Math.min(share, WHOLE_UP_TO);
  const scale = isShare
    ? Math.min(cover * uncut, whole * (1 + (uncut - USUAL.share) * USUAL.growth))
    : (whole * uncut) / WHOLE_UP_TO;
  return scale + ((cover - scale) * (share - uncut)) / (1 - WHOLE_UP_TO);
}

/** The spinning card at a time; null while it is seen from its edge. */
export function spinningCard({ params, slots, time, width, height }: TemplateFrame): TurnedCard | null {
  const spin = readSpin(params);
  const { count, duration, period, turning } = spin;
  const now = positiveModulo(time, duration);
  const turn = Math.min(count - 1, Math.floor(now / period));
  const turned = turn + evaluateEasing(clamp((now - turn * period) / turning, 0, 1), spin.bezier);
  // The next picture shows as soon as its side faces the viewer.
  const side = Math.round(turned);
  const slot = (side % count) % slots.length;
  const picture = slots[slot];
  const angle = (turned - side) * Math.PI * (spin.direction === "reverse" ? -1 : 1);
  if (!picture || Math.abs(Math.cos(angle)) <= MIN_BREADTH) return null;

  const share = Math.max(0.1, spin.imageScale / 100);
  const scale = scaleToShow(picture, { width, height }, share, spin.isShareOfFrame);
  const size = { width: picture.width * scale, height: picture.height * scale };
  const perspective = clamp(spin.perspective, 0, 100);
  const isOtherTurn = spin.alternateAxis && Math.floor(turned) % 2 === 1;
  const isSideways = (spin.axis !== "x") !== isOtherTurn;
  const reach = (isSideways ? size.width : size.height) / 2;
  const eye = perspective > 0.001 ? (Math.max(size.width, size.height) * 100) / perspective : FAR;
  return {
    slot,
    ...size,
    cornerRadius: Math.max(0, spin.cornerRadius),
    isSideways,
    lines: [-reach, reach].map((along) => ({
      at: along * Math.cos(angle),
      depth: along * Math.sin(angle) * (isSideways ? -1 : 1),
      shade: 0,
    })),
    center: {
      x: width / 2 + (spin.offsetX * width) / 100,
      y: height / 2 + (spin.offsetY * height) / 100,
    },
    eye,
    growth: eye / (eye - reach),
  };
}

export const openSpin: OpenPainter = () => {
  const turnedCards = createTurnedCards();
  const drawSpin01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const card = frame.slots.length ? spinningCard(frame) : null;
    const placement = card && placementOf(card);
    if (!placement) return [];
    turnedCards.draw(context, frame, pictures, [card]);
    return [placement];
  };
  return {
    draw: drawSpin01,
    release: turnedCards.release,
  };
};

/** The film in a slot begins anew when its side turns to the viewer. */
export function spin01SlotTime(params: TemplateParams, slot: number, time: number, slots: number): number {
  const spin = readSpin(params);
  const { count, duration, period, turning } = spin;
  if (!spin.videoLoop || slots < 2) return time;
  const bezier = spin.bezier;
  const halfway = solveMonotoneInverse((share) => evaluateEasing(share, bezier), 0.5);
  const starts = Array.from({ length: count }, (_, side) => side)
    .filter((side) => side % slots === slot)
    .map((side) => (side - 1) * period + turning * halfway);
  return elapsedSinceLatestAnchor(time, duration, starts);
}
