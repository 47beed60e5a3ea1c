import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { type BezierEasing, evaluateEasing } from "./easing";

/** A stop of a camera: a cell of the 7 by 7 grid, whose middle is (3, 3), and its share of the moving time. */
export interface Waypoint {
  c: number;
  r: number;
  t: number;
}

export const waypoints = (...stops: readonly (readonly [c: number, r: number, t: number])[]): Waypoint[] =>
  stops.map(([c, r, t]) => ({ c, r, t }));

/** The path over a wall of cards that nobody has changed. */
export const GRID_DEFAULT_PATH = waypoints(
  [3, 3, 0],
  [3, 3, 9 / 510],
  [4, 2, 91 / 510],
  [5, 3, 154 / 510],
  [1, 2, 263 / 510],
  [5, 4, 350 / 510],
  [4, 2, 430 / 510],
  [3, 3, 1],
);

/** Far above what a person sets: a stored list must not be able to stop the page. */
const MAX_WAYPOINTS = 200;

/** The camera path of a template by time; a path of fewer than two stops is none. */
export function readWaypoints(params: TemplateParams, fallback: readonly Waypoint[]): readonly Waypoint[] {
  const stored: readonly unknown[] = Array.isArray(params.waypoints) ? params.waypoints : [];
  const path = stored.slice(0, MAX_WAYPOINTS).flatMap((stop) => {
    const { c, r, t } = (stop ?? {}) as Partial<Waypoint>;
    return Number.isFinite(c) && Number.isFinite(r) ? [{ c: c!, r: r!, t: Number.isFinite(t) ? t! : 0 }] : [];
  });
  return path.length < 2 ? fallback : path.sort((a, b) => a.t - b.t);
}

/**
 * Where a camera is that rests for `delay` seconds at each stop and then moves on to the next.
 * `share` is how much of the time of its present move, from the stop `leg` on, has gone by.
 */
export function followWaypoints(
  path: readonly Waypoint[],
  { time, duration, delay }: { time: number; duration: number; delay: number },
  easing: Readonly<BezierEasing>,
): { c: number; r: number; share: number; leg: number } {
  const legs = Math.max(1, path.length - 1);
  const moving = Math.max(0.1, duration - legs * delay);
  let since = ((time % duration) + duration) % duration;
  for (let leg = 0; leg < legs; leg++) {
    const [from, to] = [path[leg], path[leg + 1] ?? path[leg]];
    const move = (to.t - from.t) * moving;
    if (since > move + delay && leg < legs - 1) {
      since -= move + delay;
      continue;
    }
    const share = since < delay ? 0 : move > 0 ? clamp((since - delay) / move, 0, 1) : 1;
    const eased = evaluateEasing(share, easing);
    return { c: from.c + (to.c - from.c) * eased, r: from.r + (to.r - from.r) * eased, share, leg };
  }
  return { ...path[0], share: 0, leg: 0 };
}
