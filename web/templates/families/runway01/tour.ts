import { clamp, modulo } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import { evaluateEasing } from "../../draw/easing";
import { followWaypoints, type Waypoint } from "../../draw/waypoints";
import { readRunway } from "./family";

type Cells = readonly (readonly [column: number, row: number])[];

/** The cells that a camera visits one after another before it returns to the first. */
const SHAPES: Readonly<Record<string, { vertical: Cells; horizontal: Cells }>> = {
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
  typeof name === "string" && Object.hasOwn(SHAPES, name) ? SHAPES[name] : SHAPES.diamond;

export const countStops = (shape: unknown): number => shapeOf(shape).vertical.length;

/** Where the camera is, how far it has drawn back (0 to 1), and its whole tour. */
export function tourAt(params: TemplateParams, time: number) {
  const { text, easing, duration, delay, isHorizontal } = readRunway(params);
  const [first, ...others] = shapeOf(text("pathShape"))[isHorizontal ? "horizontal" : "vertical"];
  const cells = [first, ...(text("reverse") === "on" ? others.reverse() : others), first];
  const moves = cells.length - 1;
  const path = cells.map(([c, r], stop): Waypoint => ({ c, r, t: stop / moves }));

  // The camera sets off at once and rests where it arrives.
  const now = modulo(time + delay, duration);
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
