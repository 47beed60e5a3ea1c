/*
 * Turns a moment of the loop into placed cards. The time becomes a whole tick, the timeline tells
 * which cards lie there, and each of them gets a size from its picture and a place from the
 * layout. Scatter depends on the card's number and never on the time, so a card keeps its place
 * while it lies there. The drop ticks are kept in a map shared by all calls.
 */
import { clamp } from "@ground/basics";
import type { Card, PictureSize, TemplateFrame } from "../../draw/cards";
import { getAspectRatioParam } from "../../draw/params";
import { hashNoise2 } from "../../draw/random";
import { cardsOnPile, entryTicks, PILE_TICKS_PER_SECOND, type Pile, pileTimeline } from "./timeline";

export interface PiledCard extends Card {
  slot: number;
  /** Width of the paper around the picture. */
  border: number;
  /** The strip of tape on its upper edge: shifts and turns from -1 to 1. */
  tape: { shift: number; turn: number } | null;
}

const roundToTenth = (value: number) => Math.round(value * 10) / 10;
/**
 * Directions of the scatter, taken in turn. Card 9 of a cycle starts over at the middle and is
 * moved by noise alone.
 */
const PILE_SCATTER_OFFSETS = [
  [0, 0],
  [-1, -1],
  [1, 1],
  [1, -1],
  [-1, 1],
  [0, -1],
  [0, 1],
  [-1, 0],
  [1, 0],
] as const;

/** What a layout does to a card: its size, its place from the middle of the frame in pixels, its turn in degrees. */
function pileCardLayout(
  { count, cycles, cards, layout }: Pile,
  card: number,
  size: PictureSize,
  { width, height }: PictureSize,
) {
  const at = card % count;
  // Cards are numbered on through all cycles: with a count of 9, card 12 is the fourth card of
  // cycle 1.
  const cycle = Math.floor(card / count);
  // Each channel feeds one property, and placePile uses 3, 8, 9 and 10 itself. A property that
  // shares a channel would move in step with the other.
  const noise = (channel: number) => hashNoise2(at, channel);
  const isFirst = at === 0;
  /** Moves it by parts of its own size. */
  const shifted = (x: number, y: number, degrees = 0) => ({
    scale: 1,
    x: (x / 100) * size.width,
    y: (y / 100) * size.height,
    degrees,
  });
  switch (layout) {
    case "rotated": {
      // Turns a whole later cycle by one angle between -25 and 25, so it does not cover the cycle
      // below exactly: 13.7 degrees for cycle 1, -22.6 for cycle 2.
      const more = cycle ? roundToTenth(((13.7 * cycle + 25) % 50) - 25) : 0;
      return shifted(0, 0, (isFirst ? 0 : roundToTenth(25 * noise(2))) + more);
    }
    case "scattered": {
      const [dx, dy] = PILE_SCATTER_OFFSETS[at % PILE_SCATTER_OFFSETS.length];
      // Percent of the card's own size; cards spread further along the longer side of the frame,
      // and a square frame gets 30 both ways.
      const [spanX, spanY] = [width > height ? 55 : 30, height > width ? 55 : 30];
      const x = isFirst ? 0 : roundToTenth((0.65 * dx + 0.35 * noise(0)) * spanX);
      const y = isFirst ? 0 : roundToTenth((0.65 * dy + 0.35 * noise(1)) * spanY);
      const again = (channel: number) => (cycle ? roundToTenth(15 * hashNoise2(cycle, channel)) : 0);
      return shifted(x + again(0), y + again(1));
    }
    case "loose":
      if (isFirst) return shifted(0, 0);
      return shifted(roundToTenth(4 * noise(4)), roundToTenth(4 * noise(5)), roundToTenth(3 * noise(6)));
    case "collage":
      return {
        scale: 0.6 + (0.9 * (noise(7) + 1)) / 2,
        x: noise(4) * 0.32 * width,
        y: noise(5) * 0.32 * height,
        degrees: roundToTenth(5 * noise(6)),
      };
    case "circle": {
      if (count < 2) return shifted(0, 0);
      // Starts 15 degrees past the top and goes round clockwise, as y points down.
      const angle = -Math.PI / 2 + Math.PI / 12 + (at / count) * 2 * Math.PI;
      // Several cycles form a spiral, from 0.3 of the radius for the first card to all of it for
      // the last.
      const reach = cycles > 1 ? 0.3 + 0.7 * Math.min(1, card / (cards - 1)) : 1;
      const radius = 0.18 * Math.min(width, height) * reach;
      return { scale: 1, x: Math.cos(angle) * radius, y: Math.sin(angle) * radius, degrees: 0 };
    }
    default:
      return shifted(0, 0);
  }
}

/** The tick of the loop at a frame, and the cards on the pile then, the lowest first. */
export function placePile({ params, slots, time, width, height }: TemplateFrame): {
  tick: number;
  pile: Pile;
  cards: PiledCard[];
} {
  const pile = pileTimeline(params);
  // The small addition keeps a time that belongs on a tick from falling to the one before through
  // rounding.
  const since = Math.floor(time * PILE_TICKS_PER_SECOND + 1e-6);
  // The second remainder brings negative times into the loop: -1 of 300 becomes 299.
  const tick = ((since % pile.total) + pile.total) % pile.total;
  const { count } = pile;
  const share = Math.max(0.01, pile.planeSize / 100);
  const [boxWidth, boxHeight] = [Math.max(1, width * share), Math.max(1, height * share)];
  const ratio = getAspectRatioParam(params);
  const variance = clamp(pile.sizeVariance, 0, 1);
  const borderShare = clamp(pile.border, 0, 20) / 100;
  const tapeShare = clamp(pile.tape, 0, 100) / 100;

  const shown = slots.length ? cardsOnPile(pile, entriesOf(pile), tick) : [];
  const cards = shown.flatMap((card): PiledCard[] => {
    // Pictures repeat when there are fewer slots than cards. This uses the running number, so a
    // later cycle may show other pictures in the same places.
    const slot = card % slots.length;
    const picture = slots[slot];
    if (!picture) return [];
    const at = card % count;
    const aspect = ratio ?? picture.width / picture.height;
    // The first card of a cycle keeps its full size; the others vary by up to half at a variance
    // of 1.
    const varied = at ? 1 + variance * 0.5 * hashNoise2(at, 3) : 1;
    // Fits the card into the box: 60 percent of 1080 by 1350 is 648 by 810, so a 500 by 400
    // picture becomes 648 by 518.4.
    const boxed = Math.min(boxWidth, boxHeight * aspect) * varied;
    const size = { width: boxed, height: boxed / aspect };
    const { scale, x, y, degrees } = pileCardLayout(pile, card, size, { width, height });
    const [cardWidth, cardHeight] = [size.width * scale, size.height * scale];
    const short = Math.min(cardWidth, cardHeight);
    const isTaped = (hashNoise2(at, 8) + 1) / 2 < tapeShare;
    return [
      {
        slot,
        cx: width / 2 + x,
        cy: height / 2 + y,
        width: cardWidth,
        height: cardHeight,
        rotation: (degrees * Math.PI) / 180,
        cornerRadius: clamp(pile.cornerRadius, 0, short / 2),
        shadow: pile.shadow,
        border: borderShare * short,
        tape: isTaped ? { shift: hashNoise2(at, 10), turn: hashNoise2(at, 9) } : null,
      },
    ];
  });
  return { tick, pile, cards };
}

/** Finding the ticks takes a while; they are the same for the same pace. */
const entries = new Map<string, number[]>();
const MAX_ENTRIES = 50;

function entriesOf(pile: Pile): number[] {
  // Holds just what entryTicks reads; anything more it comes to depend on must join the key. The
  // list found is shared between calls, so nobody may change it.
  const key = JSON.stringify([pile.cards, pile.pause, pile.lead, pile.bezier]);
  let known = entries.get(key);
  if (!known) {
    if (entries.size >= MAX_ENTRIES) entries.clear();
    entries.set(key, (known = entryTicks(pile)));
  }
  return known;
}
