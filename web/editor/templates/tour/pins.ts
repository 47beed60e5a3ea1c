import { type BezierEasing, evaluateEasing } from "@templates/draw/easing";
import { followWaypoints, type Waypoint } from "@templates/draw/waypoints";

/** The board that a camera travels over. */
export const CELLS = 7;
const LONGEST_S = 17.6;
const LEAST_TRAVEL_S = 0.1;
const LEAST_LEG_S = 0.001;

/** A stop of a camera's path. The last one closes it: it lies where the first one lies. */
export interface TourPin extends Waypoint {
  /** The person set how long the way to it takes, so it stays when other ways change. */
  _edited?: boolean;
}

export interface TourTiming {
  /** Seconds of the whole path. */
  duration: number;
  /** Seconds of rest at each stop. */
  delay: number;
}

export interface Tour {
  pins: TourPin[];
  duration: number;
}

/** The way to a pin. */
interface Leg {
  seconds: number;
  isEdited: boolean;
}

const restOf = ({ delay }: TourTiming) => Math.max(0, delay);
const lengthOf = ({ duration }: TourTiming) => Math.max(LEAST_TRAVEL_S, duration || LONGEST_S);
const tourTravelSeconds = (legs: number, timing: TourTiming) =>
  Math.max(LEAST_TRAVEL_S, lengthOf(timing) - Math.max(1, legs) * restOf(timing));

function legsOf(pins: readonly TourPin[], timing: TourTiming): Leg[] {
  const travel = tourTravelSeconds(pins.length - 1, timing);
  return pins
    .slice(1)
    .map(({ t, _edited }, at) => ({ seconds: (t - pins[at].t) * travel, isEdited: _edited === true }));
}

const sumOf = (legs: readonly Leg[]) => legs.reduce((sum, { seconds }) => sum + seconds, 0);

/** The last pin lies where the first one lies. */
const closeTourLoop = (pins: readonly TourPin[]): TourPin[] =>
  pins.with(-1, { ...pins.at(-1)!, c: pins[0].c, r: pins[0].r });

/** Gives the pins the times that follow from their legs, and closes the path. */
function timed(pins: readonly TourPin[], legs: readonly Leg[], travel: number, timing: TourTiming): Tour {
  const last = pins.length - 1;
  const times = pins.map((_, at) => (at === last ? 1 : sumOf(legs.slice(0, at)) / travel));
  return {
    pins: closeTourLoop(pins.map((pin, at) => ({ ...pin, t: times[at] }))),
    duration: travel + legs.length * restOf(timing),
  };
}

/** The ways whose time nobody set share what the others leave. */
function share(legs: readonly Leg[], travel: number): Leg[] {
  const free = legs.filter(({ isEdited }) => !isEdited).length;
  const kept = sumOf(legs.filter(({ isEdited }) => isEdited));
  const seconds = Math.max(LEAST_LEG_S, travel - kept) / free;
  return legs.map((leg) => (leg.isEdited ? leg : { ...leg, seconds }));
}

/** Seconds of the way to a pin. */
export const tourLegSeconds = (pins: readonly TourPin[], index: number, timing: TourTiming): number =>
  legsOf(pins, timing)[index - 1]?.seconds ?? 0;

export function setTourLegDuration(
  pins: readonly TourPin[],
  index: number,
  seconds: number,
  timing: TourTiming,
): Tour | null {
  if (!(seconds >= 0 && Number.isFinite(seconds)) || !(index > 0 && index < pins.length)) return null;
  const legs = legsOf(pins, timing).with(index - 1, { seconds, isEdited: true });
  const marked = pins.with(index, { ...pins[index], _edited: true });
  return timed(marked, legs, Math.max(LEAST_TRAVEL_S, sumOf(legs)), timing);
}

/** Adds a pin as the last one before the path closes. The camera travels as long as before. */
export function addTourPin(
  pins: readonly TourPin[],
  { c, r }: { c: number; r: number },
  timing: TourTiming,
): Tour & { index: number } {
  const index = pins.length - 1;
  const travel = tourTravelSeconds(index, timing);
  const open = { seconds: 0, isEdited: false };
  const legs = share([...legsOf(pins, timing).slice(0, -1), open, open], travel);
  const closing = { ...pins[index], _edited: false };
  const next = [...pins.slice(0, -1), { c, r, t: 0, _edited: false }, closing];
  return { ...timed(next, legs, travel, timing), index };
}

export const isRemovable = (pins: readonly TourPin[], index: number): boolean =>
  pins.length > 2 && index >= 0 && index < pins.length - 1;

/** Takes a pin out; after the first one, the next begins the path. The path keeps its length where it can. */
export function removeTourPin(pins: readonly TourPin[], index: number, timing: TourTiming): Tour | null {
  if (!isRemovable(pins, index)) return null;
  const legs = legsOf(pins, timing).toSpliced(Math.max(0, index - 1), 1);
  const left = pins.toSpliced(index, 1);
  if (legs.every(({ isEdited }) => isEdited))
    return timed(left, legs, Math.max(LEAST_TRAVEL_S, sumOf(legs)), timing);
  const travel = tourTravelSeconds(legs.length, timing);
  return timed(left, share(legs, travel), travel, timing);
}

export const moveTourPin = (pins: readonly TourPin[], index: number, c: number, r: number): TourPin[] =>
  closeTourLoop(pins.map((pin, at) => (at === index ? { ...pin, c, r } : pin)));

export const resetTourPins = (seed: readonly Waypoint[]): TourPin[] =>
  seed.map((pin) => ({ ...pin, _edited: false }));

/** Where the camera is, and the pin that it is at. */
export function tourPositionAt(
  pins: readonly TourPin[],
  timing: TourTiming,
  easing: Readonly<BezierEasing>,
  time: number,
): { c: number; r: number; stop: number | null } {
  const [duration, delay] = [lengthOf(timing), restOf(timing)];
  const { c, r, share: gone, leg } = followWaypoints(pins, { time, duration, delay }, easing);
  const eased = evaluateEasing(gone, easing);
  const next = leg + 1 === pins.length - 1 ? 0 : leg + 1;
  return { c, r, stop: eased <= 0.05 ? leg : eased >= 0.9 ? next : null };
}
