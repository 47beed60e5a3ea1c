import { clamp, clampRound } from "@ground/basics";

/** A stretch of the recorded time, in milliseconds. */
export interface TimeRange {
  startMs: number;
  endMs: number;
}

export interface SpeedRange extends TimeRange {
  rate: number;
}

/** A stretch that plays in one go, with the time at which it is shown. */
export interface ShownStretch {
  sourceStartMs: number;
  sourceEndMs: number;
  outputStartMs: number;
  outputEndMs: number;
  rate: number;
}

export const SHORTEST_CUT_MS = 100;
export const SHORTEST_SPEED_MS = 200;
export const [SLOWEST_RATE, FASTEST_RATE] = [0.25, 8];
export const clampSpeedRate = (rate: unknown): number =>
  typeof rate === "number" && Number.isFinite(rate) ? clamp(rate, SLOWEST_RATE, FASTEST_RATE) : 1;

export const sortTimeRanges = <T extends TimeRange>(ranges: readonly T[]): T[] =>
  ranges.toSorted((a, b) => a.startMs - b.startMs || a.endMs - b.endMs);

const within =
  ({ startMs, endMs }: TimeRange) =>
  <T extends TimeRange>(range: T): T => ({
    ...range,
    startMs: clampRound(range.startMs, startMs, endMs),
    endMs: clampRound(range.endMs, startMs, endMs),
  });

const isAtLeast =
  (lengthMs: number) =>
  ({ startMs, endMs }: TimeRange) =>
    endMs - startMs >= lengthMs;

/** The cuts within a trim, in order; those that touch are one. */
export function normalizeCutRanges<T extends TimeRange>(cuts: readonly T[], trim: TimeRange): T[] {
  const merged: T[] = [];
  for (const cut of sortTimeRanges(cuts.map(within(trim)).filter(isAtLeast(SHORTEST_CUT_MS)))) {
    const last = merged.at(-1);
    if (last && cut.startMs <= last.endMs) last.endMs = Math.max(last.endMs, cut.endMs);
    else merged.push(cut);
  }
  return merged;
}

/** The changed speeds within a trim, in order. Where two meet, the earlier one holds. */
export function normalizeSpeedRanges<T extends SpeedRange>(speeds: readonly T[], trim: TimeRange): T[] {
  const kept: T[] = [];
  for (const speed of sortTimeRanges(speeds.map(within(trim)))) {
    const startMs = Math.max(speed.startMs, kept.at(-1)?.endMs ?? trim.startMs);
    const range = { ...speed, startMs, rate: clampSpeedRate(speed.rate) };
    if (isAtLeast(SHORTEST_SPEED_MS)(range)) kept.push(range);
  }
  return kept;
}

export const keptDurationMs = (trim: TimeRange, cuts: readonly TimeRange[]): number =>
  normalizeCutRanges(cuts, trim).reduce(
    (left, cut) => left - (cut.endMs - cut.startMs),
    trim.endMs - trim.startMs,
  );

/** What is left of a recording, stretch after stretch: what was cut out leaves no gap. */
export function buildTakeTimeMap(
  trim: TimeRange,
  cuts: readonly TimeRange[],
  speeds: readonly SpeedRange[],
): ShownStretch[] {
  const ranges = normalizeSpeedRanges(speeds, trim);
  const edges = ranges.flatMap(({ startMs, endMs }) => [startMs, endMs]);
  const stretches: ShownStretch[] = [];
  const show = (from: number, to: number) => {
    const stops = [...new Set([from, ...edges.filter((edge) => edge > from && edge < to), to])];
    for (const [at, end] of stops.slice(1).entries()) {
      const start = stops[at];
      const rate = ranges.find(({ startMs, endMs }) => start >= startMs && start < endMs)?.rate ?? 1;
      const shown = stretches.at(-1)?.outputEndMs ?? 0;
      stretches.push({
        sourceStartMs: start,
        sourceEndMs: end,
        outputStartMs: shown,
        outputEndMs: shown + (end - start) / rate,
        rate,
      });
    }
  };
  let from = trim.startMs;
  for (const cut of normalizeCutRanges(cuts, trim)) {
    if (cut.startMs > from) show(from, cut.startMs);
    from = cut.endMs;
  }
  if (trim.endMs > from) show(from, trim.endMs);
  return stretches;
}

/** When a moment of the recording is shown; null for one that was cut out. */
export function sourceToOutputMs(stretches: readonly ShownStretch[], sourceMs: number): number | null {
  const found = stretches.find(
    ({ sourceStartMs, sourceEndMs }) => sourceMs >= sourceStartMs && sourceMs <= sourceEndMs,
  );
  return found ? found.outputStartMs + (sourceMs - found.sourceStartMs) / found.rate : null;
}

/** The moment that is shown nearest to one of the recording. */
export function snapToKeptSourceMs(stretches: readonly ShownStretch[], sourceMs: number): number {
  if (!stretches.length || sourceToOutputMs(stretches, sourceMs) !== null) return sourceMs;
  const edges = stretches.flatMap(({ sourceStartMs, sourceEndMs }) => [sourceStartMs, sourceEndMs]);
  return edges
    .sort((a, b) => a - b)
    .reduce((near, edge) => (Math.abs(edge - sourceMs) < Math.abs(near - sourceMs) ? edge : near));
}
