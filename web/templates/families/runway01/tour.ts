import type { TemplateParams } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import { evaluateEasing } from "../../draw/easing";
import { followWaypoints, type Waypoint } from "../../draw/waypoints";
import { readRunway } from "./family";

type Cells = readonly (readonly [column: number, row: number])[];

/** The cells that a camera visits one after another before it returns to the first. */
const RUNWAY_PATH_SHAPES: Readonly<Record<string, { vertical: Cells; horizontal: Cells }>> = {
  diamond: {
    vertical: [
      [4, 0],
      [2, 1],
      [4, 2],
      [6, 1],
    ],
    horizontal: [
      [2, 0],
      [4, 2],
      [6, 0],
      [4, 2],
    ],
  },
  zigzag: {
    vertical: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
    ],
    horizontal: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
    ],
  },
  ring: {
    vertical: [
      [2, 1],
      [4, 0],
      [6, 1],
      [8, 2],
      [6, 3],
      [4, 2],
    ],
    horizontal: [
      [2, 0],
      [5, 2],
      [8, 0],
      [6, 2],
      [4, 0],
      [3, 2],
    ],
  },
  eight: {
    vertical: [
      [0, 1],
      [2, 0],
      [4, 1],
      [6, 2],
      [8, 1],
      [6, 0],
      [4, 1],
      [2, 2],
    ],
    horizontal: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
      [8, 0],
      [6, 2],
      [4, 0],
      [2, 2],
    ],
  },
  steps: {
    vertical: [
      [0, 0],
      [2, 1],
      [4, 2],
      [6, 3],
      [8, 2],
      [4, 1],
    ],
    horizontal: [
      [0, 0],
      [2, 2],
      [4, 0],
      [6, 2],
      [8, 0],
      [4, 2],
    ],
  },
};

const shapeOf = (name: unknown) =>
  typeof name === "string" && Object.hasOwn(RUNWAY_PATH_SHAPES, name)
    ? RUNWAY_PATH_SHAPES[name]
    : RUNWAY_PATH_SHAPES.diamond;

export const runwayPathPointCount = (shape: unknown): number => shapeOf(shape).vertical.length;

/** The closed path of a tour. */
function runwayPath(params: TemplateParams): Waypoint[] {
  const { text, isHorizontal } = readRunway(params);
  const [first, ...others] = shapeOf(text("pathShape"))[isHorizontal ? "horizontal" : "vertical"];
  const cells = [first, ...(text("reverse") === "on" ? others.reverse() : others), first];
  return cells.map(([c, r], stop) => ({ c, r, t: stop / (cells.length - 1) }));
}

/** How much of the time of a stop it may rest there. */
const MOST_REST = 0.8;

/** Where the camera is, how far it has drawn back (0 to 1), and its whole tour. */
export function runwayTourAt(params: TemplateParams, time: number) {
  const { easing, duration, delay: wanted } = readRunway(params);
  const path = runwayPath(params);
  const moves = path.length - 1;
  // However short the tour is, the camera moves and doesn't jump.
  const delay = Math.min(wanted, (MOST_REST * duration) / moves);

  // The camera sets off at once and rests where it arrives.
  const now = positiveModulo(time + delay, duration);
  const ease = easing("bezier");
  const { c, r } = followWaypoints(path, { time: now, duration, delay }, ease);

  // It draws back as it sets off, and comes near again a while after it has arrived.
  const move = Math.max(0.1, duration - moves * delay) / moves;
  const sinceStop = now % (move + delay);
  const sinceStart = sinceStop < delay ? move + sinceStop : sinceStop - delay;
  const share = clamp(sinceStart / Math.min(1.5 * move, move + delay), 0, 1);
  const pullback = clamp(evaluateEasing(1 - Math.abs(2 * share - 1), ease), 0, 1);
  return { camera: { c, r }, pullback, path };
}
