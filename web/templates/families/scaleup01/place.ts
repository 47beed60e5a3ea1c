import { clamp, positiveModulo } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import type { Card, PlaceCards } from "../../draw/cards";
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

export const drawScaleup01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const { number, text, easing, count, stagger, growth, shown, isReceding } = readScaleup(params);
  const ease = easing("bezier");
  const planeSize = clamp(number("planeSize") / 100, 0.05, 4);
  const sizeStep = clamp(number("sizeStep"), -30, 30) / 100;
  const ratio = getAspectRatioParam(params);
  const frameAspect = width / height;
  const aspect = ratio ?? frameAspect;
  const anchors = Object.hasOwn(ANCHORS, text("growFrom")) ? ANCHORS[text("growFrom")] : [CENTER];

  const starts = positiveModulo(time, stagger * count) / stagger;
  const newest = Math.floor(starts);
  const placed: { card: Card; size: number; age: number }[] = [];
  for (let rank = 0; rank < shown; rank++) {
    const index = positiveModulo(newest - rank, count);
    const slot = index % slots.length;
    const picture = slots[slot];
    if (!picture) continue;
    const age = starts - newest + rank;
    const share = clamp((age * stagger) / growth, 0, 1);
    const whole = planeSize * Math.max(0.05, 1 + rank * sizeStep);
    const size = whole * evaluateEasing(isReceding ? 1 - share : share, ease);
    if (size <= 0.0008) continue;

    const boxWidth = size * width * Math.min(1, aspect / frameAspect);
    const boxHeight = boxWidth / aspect;
    const shape = text("imageFit") === "fill" ? aspect : picture.width / picture.height;
    const cardWidth = Math.min(boxWidth, boxHeight * shape);
    const cardHeight = cardWidth / shape;
    const [x, y] = anchors[index % anchors.length];
    // The oldest card leaves softly where those above it, of other shapes, leave it in view.
    const isLeaving = !isReceding && (age - 1) * stagger >= growth;
    const card: Card = {
      slot,
      // A card that grows from an edge stays at that edge.
      cx: x * width + (0.5 - x) * cardWidth + (number("offsetX") * width) / 100,
      cy: y * height + (0.5 - y) * cardHeight + (number("offsetY") * height) / 100,
      width: cardWidth,
      height: cardHeight,
      rotation: (number("spin") * Math.PI * (1 - Math.min(1, size / whole))) / 180,
      cornerRadius: number("cornerRadius") * size,
      shadow: number("shadow"),
      opacity: isLeaving ? clamp(shown - age, 0, 1) : undefined,
    };
    placed.push({ card, size: sizeStep ? size / whole : size, age });
  }
  return placed.sort((a, b) => b.size - a.size || b.age - a.age).map(({ card }) => card);
};

/** The film in a slot begins anew with each card that shows it. */
export function scaleup01SlotTime(params: TemplateParams, slot: number, time: number, slots: number): number {
  const { count, stagger, shown, isReceding } = readScaleup(params);
  const isWholeBelt = !isReceding && shown >= count;
  const wouldShowTwice = count > slots && slots < shown;
  if (params.videoLoop !== true || count < 2 || isWholeBelt || wouldShowTwice) return time;
  const starts = Array.from({ length: count }, (_, card) => card)
    .filter((card) => card % slots === slot)
    .map((card) => card * stagger);
  return elapsedSinceLatestAnchor(time, count * stagger, starts);
}
