import { clamp } from "@engine/basics";
import { type SlotTrim, segmentSeconds } from "@engine/world/templates";
import { buildSlotTrim } from "./timing";

/** When a film, a picture or a scene is on the screen of a device. */

type Segment = NonNullable<SlotTrim["segments"]>[number];

export interface ScreenFilm {
  trim: SlotTrim | null;
  /** How long the film is. */
  seconds: number;
  /** How long the template is. */
  total: number;
}

/** Without stretches of its own a film plays again and again until the end. */
const repeats = ({ trim }: ScreenFilm): boolean => !trim?.segments?.length;

/** Where its bars lie: one for each stretch, or one from its start to the end of the template. */
export function barsOf(film: ScreenFilm): { at: number; end: number }[] {
  const { trim, total } = film;
  if (!repeats(film))
    return trim!.segments!.map((part) => ({ at: part.at, end: part.at + segmentSeconds(part) }));
  const at = trim?.startAt ?? 0;
  return total > at ? [{ at, end: total }] : [];
}

const MOST_PLAYS = 512;

/** Each time that it plays. */
export function playsOf(film: ScreenFilm): Segment[] {
  const { trim, seconds, total } = film;
  if (!repeats(film)) return [...trim!.segments!];
  const { startAt: first = 0, in: from = 0, out: to = seconds } = trim ?? {};
  const plays: Segment[] = [];
  for (let at = first; at < total - 1e-6 && to > from && plays.length < MOST_PLAYS; at += to - from) {
    plays.push({ at, in: from, out: Math.min(to, from + total - at) });
  }
  return plays;
}

export type Grip = "move" | "in" | "out";
const LEAST_S = 0.05;
const LEAST_SEEN_S = 0.1;

/** The trim once a bar, or one end of it, was dragged by some seconds. */
export function dragBar(film: ScreenFilm, index: number, grip: Grip, by: number): SlotTrim | null {
  const { trim, seconds, total } = film;
  if (repeats(film)) {
    const { startAt: at = 0, in: from = 0, out: to = seconds } = trim ?? {};
    if (grip === "out") {
      // What lies behind the end of the template never played: the end that one sees is dragged.
      const shown = Math.min(to, from + total - at) + by;
      const end = by < 0 ? shown : Math.max(to, shown);
      return buildSlotTrim(from, clamp(end, from + LEAST_S, seconds), at, seconds, total);
    }
    if (grip === "move") {
      return buildSlotTrim(
        from,
        to,
        clamp(at + by, 0, Math.max(LEAST_SEEN_S, total - LEAST_SEEN_S)),
        seconds,
        total,
      );
    }
    const start = clamp(at + by, Math.max(0, at - from), at + to - from - LEAST_S);
    return buildSlotTrim(from + start - at, to, start, seconds, total);
  }
  const parts = trim!.segments!;
  const part = parts[index];
  const rate = part.rate ?? 1;
  const before = parts[index - 1];
  const free = before ? before.at + segmentSeconds(before) : 0;
  const next = parts[index + 1]?.at ?? Infinity;
  const length = segmentSeconds(part);
  const change = (): Segment => {
    if (grip === "move") return { ...part, at: clamp(part.at + by, free, Math.max(free, next - length)) };
    if (grip === "out") {
      const most = Math.min(next - part.at, (seconds - part.in) / rate);
      // As above, what lies behind the end of the template doesn't count.
      const shown = part.at < total ? Math.min(length, total - part.at) : length;
      const wanted = by < 0 ? shown + by : Math.max(length, shown + by);
      return { ...part, out: part.in + clamp(wanted, LEAST_S, Math.max(LEAST_S, most)) * rate };
    }
    const least = Math.max(free, part.at - part.in / rate);
    const at = clamp(part.at + by, Math.min(least, part.at), part.at + length - LEAST_S);
    return { ...part, at, in: part.in + (at - part.at) * rate };
  };
  return { ...trim, segments: parts.with(index, change()) };
}

const CUT_MARGIN_S = 0.01;

/** Cuts in two what plays at a time; null where nothing does. */
export function splitPlay(film: ScreenFilm, time: number): SlotTrim | null {
  const plays = playsOf(film);
  const index = plays.findIndex(
    (play) => time > play.at + CUT_MARGIN_S && time < play.at + segmentSeconds(play) - CUT_MARGIN_S,
  );
  if (index < 0) return null;
  const play = plays[index];
  const cut = play.in + (time - play.at) * (play.rate ?? 1);
  return { segments: plays.toSpliced(index, 1, { ...play, out: cut }, { ...play, at: time, in: cut }) };
}
