import { clamp, clampRound, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { cardsInView } from "../../draw/wall";
import { readColumns } from "./family";

/** The wall is 1080 by 1350 units; it is as high as its frame. */
const SIZE = { width: 1080, height: 1350 };
const SCREEN_WIDTH = 270.5;
/** From one screen of a column to the next. */
const PITCH = 628.4;
/** Where the middle of each column is, and how many frames it starts late. */
const GRID07_COLUMNS = [
  { x: 1007.3, late: 6 },
  { x: 696.3, late: 4 },
  { x: 384.3, late: 2 },
  { x: 73.3, late: 0 },
];
/** A loop has three steps, which rest for a frame. */
const LENGTH = 368;
const STEPS = 3;
const STEP = { move: 120, rest: 1 };
/** So many screens a loop moves on at full speed. */
const ROUND = 9;
/**
 * A slower column, which moves on by fewer, would show the same few pictures over and over: it goes on in the next loops,
 * and ends none as it began.
 */
const FEWEST = 5;
/** The screen that stands in the middle when a loop begins. */
const MIDDLE = 10;

export const drawGrid07: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const columns = readColumns(params);
  const { duration } = columns;
  const part = (value: number) => value / 100;
  const ease = columns.bezier;
  const frame = (time / duration) * LENGTH;
  /** A share of a loop's travel. */
  const progressAt = (at: number) => {
    const step = Math.min(STEPS - 1, Math.floor(at / (STEP.move + STEP.rest)));
    const share = (at - step * (STEP.move + STEP.rest)) / STEP.move;
    return (step + evaluateEasing(clamp(share, 0, 1), ease)) / STEPS;
  };
  // A part of a screen more would show as a jump where the loop begins anew.
  const travel = Math.round(ROUND * part(columns.speed));
  // After as many screens a column repeats: where a loop begins anew, each picture is where another one of it was.
  const round = travel ? Math.abs(travel) * Math.ceil(FEWEST / Math.abs(travel)) : ROUND;
  // Columns go on where the one beside them ends, so that all pictures appear. Where they would then show the same ones,
  // or pass them while one is ahead, each begins a little later.
  const later = Math.max(slots.length > 3 ? 2 : 1, Math.floor(slots.length / GRID07_COLUMNS.length));
  const apart = round % slots.length > 1 ? round : later;
  // The last screen of a column lies beside its first.
  const last = round - 1 + (round % slots.length === 1 ? Math.floor(slots.length / 2) : 0);

  const scale = height / SIZE.height;
  const [first] = slots;
  const screenWidth = SCREEN_WIDTH * Math.max(0, part(columns.planeSize)) * scale;
  const screen = { width: screenWidth, height: first ? (screenWidth * first.height) / first.width : 0 };
  const pitch = PITCH * Math.max(0.01, part(columns.gapY)) * scale;
  const middle = { x: width * (0.5 + part(columns.offsetX)), y: height * (0.5 + part(columns.offsetY)) };
  const count = Math.max(1, Math.round(columns.count));

  return GRID07_COLUMNS.slice(0, clampRound(columns.cols, 1, GRID07_COLUMNS.length)).flatMap(
    ({ x, late }, column) => {
      const since = frame - late * part(columns.stagger);
      const moved = travel * progressAt(positiveModulo(since, LENGTH));
      const before = travel * Math.floor(since / LENGTH);
      const cx = middle.x + (x - SIZE.width / 2) * part(columns.gapX) * scale;
      const origin = middle.y - moved * pitch;
      const inView = cardsInView([0, height], { origin, pitch, size: screen.height });
      return inView.flatMap((below): Card[] => {
        // Screens are counted from the lowest one up.
        const place = positiveModulo(MIDDLE - below - before, round);
        if (place % ROUND >= count) return [];
        const slot = (column * apart + (place === round - 1 ? last : place)) % slots.length;
        return [{ slot, cx, cy: origin + below * pitch, ...screen }];
      });
    },
  );
};
