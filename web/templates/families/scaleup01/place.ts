import type { TemplateParams } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import type { Card, PictureSize, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { getAspectRatioParam } from "../../draw/params";
import { elapsedSinceLatestAnchor } from "../../slots/timing";
import { readScaleup } from "./family";

type Anchor = readonly [x: number, y: number];
const CENTER: Anchor = [0.5, 0.5];
const [TOP, RIGHT, BOTTOM, LEFT]: Anchor[] = [
  [0.5, 0],
  [1, 0.5],
  [0.5, 1],
  [0, 0.5],
];
/** Where the cards grow from, one after another. */
const ANCHORS: Readonly<Record<string, readonly Anchor[]>> = {
  top: [TOP],
  right: [RIGHT],
  bottom: [BOTTOM],
  left: [LEFT],
  alternate: [LEFT, RIGHT],
  cycle: [TOP, RIGHT, BOTTOM, LEFT],
};

/** The share of a card's time in which the next one comes. */
const COMING = 0.25;

export const drawScaleup01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const scaleup = readScaleup(params);
  const { count, stagger, growth, shown, isReceding } = scaleup;
  const ease = scaleup.bezier;
  const planeSize = clamp(scaleup.planeSize / 100, 0.05, 4);
  const sizeStep = clamp(scaleup.sizeStep, -30, 30) / 100;
  const ratio = getAspectRatioParam(params);
  const frameAspect = width / height;
  const aspect = ratio ?? frameAspect;
  const anchors = Object.hasOwn(ANCHORS, scaleup.growFrom) ? ANCHORS[scaleup.growFrom] : [CENTER];

  const starts = positiveModulo(time, stagger * count) / stagger;
  const newest = Math.floor(starts);
  /** The sides of a picture in a box that is 1 wide. */
  const fitOf = (slot: number): PictureSize | null => {
    const picture = slots[slot];
    if (!picture) return null;
    const shape = scaleup.imageFit === "fill" ? aspect : picture.width / picture.height;
    const across = Math.min(1, shape / aspect);
    return { width: across, height: across / shape };
  };
  /** A card by how many began after it; the next one to begin is -1. */
  const cardAt = (rank: number) => {
    const index = positiveModulo(newest - rank, count);
    const slot = index % slots.length;
    const fit = fitOf(slot);
    if (!fit) return null;
    const age = starts - newest + rank;
    const share = clamp((age * stagger) / growth, 0, 1);
    // It goes on growing from one card to the next: all at once it would jump.
    const whole = planeSize * Math.max(0.05, 1 + Math.max(0, age - 1) * sizeStep);
    const size = whole * evaluateEasing(isReceding ? 1 - share : share, ease);
    if (size <= 0.0008) return null;

    const boxWidth = size * width * Math.min(1, aspect / frameAspect);
    const [cardWidth, cardHeight] = [boxWidth * fit.width, boxWidth * fit.height];
    const [x, y] = anchors[index % anchors.length];
    // The oldest card leaves softly where those above it, of other shapes, leave it in view.
    const isLeaving = !isReceding && (age - 1) * stagger >= growth;
    const card: Card = {
      slot,
      // A card that grows from an edge stays at that edge.
      cx: x * width + (0.5 - x) * cardWidth + (scaleup.offsetX * width) / 100,
      cy: y * height + (0.5 - y) * cardHeight + (scaleup.offsetY * height) / 100,
      width: cardWidth,
      height: cardHeight,
      rotation: (scaleup.spin * Math.PI * (1 - Math.min(1, size / whole))) / 180,
      cornerRadius: scaleup.cornerRadius * size,
      shadow: scaleup.shadow,
      opacity: isLeaving ? clamp(shown - age, 0, 1) : undefined,
    };
    return { card, size: sizeStep ? size / whole : size, age };
  };
  const placed = Array.from({ length: shown }, (_, rank) => cardAt(rank) ?? []).flat();
  placed.sort((a, b) => b.size - a.size || b.age - a.age);
  const cards = placed.map(({ card }) => card);
  // One that shrinks away reveals the next, which is there before. It comes softly where it reaches beyond the other.
  const next = isReceding && count > 1 ? cardAt(-1)?.card : undefined;
  if (!next) return cards;
  const [front, behind] = [positiveModulo(newest, count) % slots.length, next.slot ?? 0].map(fitOf);
  const isCovered = front && behind && front.width >= behind.width && front.height >= behind.height;
  const opacity = isCovered ? undefined : clamp((starts - newest) / COMING, 0, 1);
  return [{ ...next, opacity }, ...cards.filter(({ slot }) => slot !== next.slot || slots.length === 1)];
};

/** The film in a slot begins anew with each card that shows it. */
export function scaleup01SlotTime(params: TemplateParams, slot: number, time: number, slots: number): number {
  const { count, stagger, shown, isReceding, videoLoop } = readScaleup(params);
  const isWholeBelt = !isReceding && shown >= count;
  const wouldShowTwice = count > slots && slots < shown;
  if (!videoLoop || count < 2 || isWholeBelt || wouldShowTwice) return time;
  const starts = Array.from({ length: count }, (_, card) => card)
    .filter((card) => card % slots === slot)
    .map((card) => card * stagger);
  return elapsedSinceLatestAnchor(time, count * stagger, starts);
}
