import type { TemplateParams } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import { evaluateEasing } from "../../draw/easing";
import { followWaypoints, type Waypoint } from "../../draw/waypoints";
import { readRunway } from "./family";
import { runwayCells } from "./paths";

/** The closed path of a tour. */
function runwayPath(params: TemplateParams): Waypoint[] {
  const runway = readRunway(params);
  const { isHorizontal } = runway;
  const [first, ...others] = runwayCells(runway.pathShape)[isHorizontal ? "horizontal" : "vertical"];
  const cells = [first, ...(runway.reverse === "on" ? others.reverse() : others), first];
  return cells.map(([c, r], stop) => ({ c, r, t: stop / (cells.length - 1) }));
}

/** How much of the time of a stop it may rest there. */
const MOST_REST = 0.8;

/** Where the camera is, how far it has drawn back (0 to 1), and its whole tour. */
export function runwayTourAt(params: TemplateParams, time: number) {
  const runway = readRunway(params);
  const { duration, delay: wanted } = runway;
  const path = runwayPath(params);
  const moves = path.length - 1;
  // However short the tour is, the camera moves and doesn't jump.
  const delay = Math.min(wanted, (MOST_REST * duration) / moves);

  // The camera sets off at once and rests where it arrives.
  const now = positiveModulo(time + delay, duration);
  const ease = runway.bezier;
  const { c, r } = followWaypoints(path, { time: now, duration, delay }, ease);

  // It draws back as it sets off, and comes near again a while after it has arrived.
  const move = Math.max(0.1, duration - moves * delay) / moves;
  const sinceStop = now % (move + delay);
  const sinceStart = sinceStop < delay ? move + sinceStop : sinceStop - delay;
  const share = clamp(sinceStart / Math.min(1.5 * move, move + delay), 0, 1);
  const pullback = clamp(evaluateEasing(1 - Math.abs(2 * share - 1), ease), 0, 1);
  return { camera: { c, r }, pullback, path };
}
