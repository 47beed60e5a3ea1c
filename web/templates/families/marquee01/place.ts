import { clamp, positiveModulo } from "@ground/basics";
import type { Card, PictureSize, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { cardsInView, turnWall, viewOfTurned } from "../../draw/wall";
import { readMarquee } from "./family";

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COUNT = 1000;
const MAX_IN_LANE = 400;
/** Cards without a gap overlap, so that no seam shows. */
const OVERLAP = 2;

const smootherstep = (u: number) => u * u * u * (u * (u * 6 - 15) + 10);

interface LaneCard {
  slot: number;
  /** Its middle along the lane. */
  at: number;
  length: number;
}

/** The only lane: each card is as long as its picture makes it. The first one starts in the middle. */
function placeSingleLane(
  [from, to]: readonly [number, number],
  lengths: readonly number[],
  { count, gap, offset, moved }: { count: number; gap: number; offset: number; moved: number },
): LaneCard[] {
  const pictures = picturesOfLane(0, 1, count, lengths.length);
  const pitches = pictures.map((slot) => Math.max(1, lengths[slot] + gap));
  const whole = pitches.reduce((sum, pitch) => sum + pitch, 0);
  const origin = (from + to) / 2 - pitches[0] / 2 - (offset * whole) / count + moved * whole;
  const placed: LaneCard[] = [];
  let start = origin + Math.floor((from - origin) / whole) * whole;
  for (let card = 0; start < to && placed.length < MAX_IN_LANE; card = (card + 1) % count) {
    const pitch = pitches[card];
    const slot = pictures[card];
    if (start + pitch > from) placed.push({ slot, at: start + pitch / 2, length: lengths[slot] });
    start += pitch;
  }
  return placed;
}

/**
 * The pictures of a lane in their order, `lane` counted among those that are seen. Neighbouring lanes show others, as far as
 * there are enough.
 */
function picturesOfLane(lane: number, lanes: number, count: number, pictures: number): number[] {
  // Two can't take turns in an odd number of places.
  const groups = clamp(Math.floor(pictures / (count % 2 ? 3 : 2)), 1, lanes);
  const used = Math.min(pictures, groups * count);
  const group = lane % groups;
  const first = Math.floor((group * used) / groups);
  const size = Math.floor(((group + 1) * used) / groups) - first;
  const turned = Math.floor(lane / groups) % size;
  return Array.from({ length: count }, (_, card) => {
    // Else the last card of a cycle would show what the first one of the next shows beside it.
    const repeats = size > 2 && count % size === 1 && card === count - 1;
    return first + ((turned + (repeats ? Math.floor(size / 2) : card)) % size);
  });
}

type Lane = 1 | 2 | 3 | 4 | 5 | 6;
/** By how much of a card a lane is shifted. */
const marqueeLaneOffset = (offsets: Readonly<Record<`offset${Lane}`, number>>, lane: number) =>
  offsets[`offset${(lane + 1) as Lane}`] / 100;

export const drawMarquee01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const marquee = readMarquee(params);
  const { duration, lanes } = marquee;
  const wanted = Math.round(marquee.count);
  const places = wanted > 0 ? Math.min(wanted, MAX_COUNT) : slots.length;
  const count = slots.length === 2 ? places + (places % 2) : places;
  const isHorizontal = marquee.axis === "horizontal";
  const heading = marquee.direction === "reverse" ? -1 : 1;
  const isAlternating = marquee.alternate === "on" || marquee.direction === "alternating";
  // A spring would throw whole lanes back and forth.
  const curve = { ...marquee.bezier, spring: undefined };
  const marqueeEase = (share: number) => evaluateEasing(share, curve);

  const ratio = getAspectRatioParam(params);
  const aspectOf = (picture: PictureSize | null) => ratio ?? (picture ? picture.width / picture.height : 1);
  const cardWidth = Math.max(1, (marquee.planeSize / 100) * width * 0.3);
  const cardHeight = cardWidth / aspectOf(slots[0]);
  const gap = marquee.gap < 0.5 ? -OVERLAP : (marquee.gap / 100) * width * 0.2;

  const angle = (marquee.angle * Math.PI) / 180;
  const view = viewOfTurned(width, height, angle);
  const stretch = isHorizontal ? view.across : view.down;
  const [along, across] = isHorizontal ? [width, height] : [height, width];
  const cards: Card[] = [];
  const add = ({ slot, at, length }: LaneCard, laneMiddle: number, breadth: number) => {
    if (!slots[slot]) return;
    const [cx, cy] = isHorizontal ? [at, laneMiddle] : [laneMiddle, at];
    const size = isHorizontal ? { width: length, height: breadth } : { width: breadth, height: length };
    const [cornerRadius, shadow] = [marquee.cornerRadius, marquee.shadow];
    cards.push({ slot, cx, cy, ...size, cornerRadius, shadow });
  };
  const progress = positiveModulo(time / duration, 1);

  if (lanes === 1) {
    const lengths = slots.map((picture) =>
      isHorizontal ? cardWidth * aspectOf(picture) : cardWidth / aspectOf(picture),
    );
    const moved = heading * marqueeEase(progress);
    const offset = marqueeLaneOffset(marquee, 0);
    for (const card of placeSingleLane(stretch, lengths, { count, gap, offset, moved })) {
      add(card, across / 2, cardWidth);
    }
    return turnWall(cards, width, height, angle);
  }

  const [length, breadth] = isHorizontal ? [cardWidth, cardHeight] : [cardHeight, cardWidth];
  const [pitch, lanePitch] = [Math.max(1, length + gap), breadth + gap];
  const isStepped = marquee.motion === "stepped";
  const rest = clamp(marquee.hold / 100, 0, 0.9);
  const stepsAt = (share: number) => {
    if (!isStepped) return count * marqueeEase(share);
    const step = Math.floor(share * count);
    const since = share * count - step;
    return step + marqueeEase(rest ? smootherstep(Math.min(1, since / (1 - rest))) : since);
  };
  const middleOf = (lane: number) => across / 2 + (lane - (lanes - 1) / 2) * lanePitch;
  const [low, high] = isHorizontal ? view.down : view.across;
  const isSeen = (lane: number) => middleOf(lane) + breadth / 2 > low && middleOf(lane) - breadth / 2 < high;
  const seen = Array.from({ length: lanes }, (_, lane) => lane).filter(isSeen);
  for (const [place, lane] of seen.entries()) {
    const direction = isAlternating && lane % 2 ? -heading : heading;
    const phase = positiveModulo(progress - (lane * Math.max(0, marquee.stagger)) / 300, 1);
    const offset = marqueeLaneOffset(marquee, lane);
    const origin = along / 2 + (direction * stepsAt(phase) - offset) * pitch;
    const pictures = picturesOfLane(place, seen.length, count, slots.length);
    for (const card of cardsInView(stretch, { origin, pitch, size: length })) {
      // Counted from the middle, none changes places while the sizes of all change.
      const slot = pictures[positiveModulo(card, count)];
      add({ slot, at: origin + card * pitch, length }, middleOf(lane), breadth);
    }
  }
  return turnWall(cards, width, height, angle);
};
