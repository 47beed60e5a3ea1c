import { type SlotTrim, segmentSeconds } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { buildSlotTrim, endOfStretches } from "./timing";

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
const isUncut = ({ trim }: ScreenFilm): boolean => !trim?.segments?.length;

/** One run of what plays: a film that wasn't cut, or its stretches. */
function runOf({ trim, seconds }: ScreenFilm): readonly Segment[] {
  const { segments, startAt: at = 0, in: from = 0, out: to = seconds } = trim ?? {};
  return segments?.length ? segments : [{ at, in: from, out: to }];
}

/** Whether somebody sees it begin anew. */
function isSeenAgain(film: ScreenFilm): boolean {
  const isRepeating = isUncut(film) || film.trim?.repeats === true;
  return isRepeating && endOfStretches(runOf(film)) < film.total - 1e-6;
}

/** Where its bars lie: one for each stretch, or one from its start to the end of the template. */
export function barsOf(film: ScreenFilm): { at: number; end: number }[] {
  const { trim, total } = film;
  if (!isUncut(film))
    return playsOf(film).map((part) => ({ at: part.at, end: part.at + segmentSeconds(part) }));
  const at = trim?.startAt ?? 0;
  return total > at ? [{ at, end: total }] : [];
}

const MOST_PLAYS = 512;

/** Each time that something of it plays. What is seen again counts each time. */
export function playsOf(film: ScreenFilm): Segment[] {
  const { total } = film;
  const run = runOf(film);
  if (!isUncut(film) && !isSeenAgain(film)) return [...run];
  const [{ at: begin }] = run;
  const round = endOfStretches(run) - begin;
  const rounds = round > 0 ? Math.min(MOST_PLAYS, Math.ceil((total - begin) / round)) : 0;
  return Array.from({ length: Math.max(0, rounds) }, (_, again) => again * round).flatMap((later) =>
    run.flatMap((part) => {
      const at = part.at + later;
      const out = Math.min(part.out, part.in + (total - at) * (part.rate ?? 1));
      return at < total - 1e-6 ? { ...part, at, out } : [];
    }),
  );
}

/** The film with other stretches. One that was seen to begin anew still does, and another one rests once it has ended. */
const withStretches = (film: ScreenFilm, segments: Segment[]): SlotTrim => {
  const { repeats: _before, ...rest } = film.trim ?? {};
  return { ...rest, segments, ...(isSeenAgain(film) && { repeats: true }) };
};

/** The trim without one of its bars; null where that is the only one. */
export function removeBar(film: ScreenFilm, index: number): SlotTrim | null {
  const parts = film.trim?.segments ?? [];
  return parts.length < 2 ? null : withStretches(film, parts.toSpliced(index % parts.length, 1));
}

export type Grip = "move" | "in" | "out";
const LEAST_S = 0.05;
const LEAST_SEEN_S = 0.1;

/** The trim once a bar, or one end of it, was dragged by some seconds. */
export function dragBar(film: ScreenFilm, index: number, grip: Grip, by: number): SlotTrim | null {
  const { trim, seconds, total } = film;
  if (isUncut(film)) {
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
  const place = index % parts.length;
  const part = parts[place];
  const rate = part.rate ?? 1;
  const before = parts[place - 1];
  const free = before ? before.at + segmentSeconds(before) : 0;
  const next = parts[place + 1]?.at ?? Infinity;
  const length = segmentSeconds(part);
  // Two cuts may lie closer to each other than anybody could drag them.
  const least = Math.min(LEAST_S, length);
  const change = (): Segment => {
    if (grip === "move") return { ...part, at: clamp(part.at + by, free, Math.max(free, next - length)) };
    if (grip === "out") {
      const most = Math.min(next - part.at, (seconds - part.in) / rate);
      // As above, what lies behind the end of the template doesn't count.
      const shown = part.at < total ? Math.min(length, total - part.at) : length;
      const wanted = by < 0 ? shown + by : Math.max(length, shown + by);
      return { ...part, out: part.in + clamp(wanted, least, Math.max(least, most)) * rate };
    }
    const earliest = Math.max(free, part.at - part.in / rate);
    const at = clamp(part.at + by, Math.min(earliest, part.at), part.at + length - least);
    return { ...part, at, in: part.in + (at - part.at) * rate };
  };
  return withStretches(film, parts.with(place, change()));
}

const CUT_MARGIN_S = 0.01;

/** Cuts in two what plays at a time; null where nothing does. Nothing else is seen than before. */
export function splitPlay(film: ScreenFilm, time: number): SlotTrim | null {
  const run = runOf(film);
  const repeats = isUncut(film) || film.trim?.repeats === true;
  const [{ at: begin }] = run;
  const round = endOfStretches(run) - begin;
  const now = repeats && round > 0 && time > begin ? begin + ((time - begin) % round) : time;
  const index = run.findIndex(
    (play) => now > play.at + CUT_MARGIN_S && now < play.at + segmentSeconds(play) - CUT_MARGIN_S,
  );
  if (index < 0) return null;
  const play = run[index];
  const cut = play.in + (now - play.at) * (play.rate ?? 1);
  const segments = run.toSpliced(index, 1, { ...play, out: cut }, { ...play, at: now, in: cut });
  return { segments, ...(repeats && { repeats }) };
}
