/*
 * Reads the sound of a stored take piece by piece and gathers the pieces that are not silent into
 * ranges in milliseconds; it throws when the film is gone.
 */
import { readPeakPieces, SILENT_PEAK } from "@picture/media/audio";
import type { TimeRange } from "@templates/families/recording/time-map";
import { readRawTake } from "../takes";
import { SOUND_LATE_S } from "../takes/film";

/** Pauses within speech are a part of it. */
const SHORTEST_PAUSE_MS = 1000;

/** Where something is heard in a take, in its order. */
export async function findHeard(takeId: string): Promise<TimeRange[]> {
  const film = await readRawTake(takeId);
  if (!film) throw new Error("The recording is no longer on this device.");
  const handle = { kind: "file" as const, name: film.name, getFile: async () => film };
  const heard: TimeRange[] = [];
  const pieces = readPeakPieces({ id: takeId, name: film.name, handle }, 0, Number.POSITIVE_INFINITY);
  for await (const { start, end, data } of pieces) {
    if (data.every((peak) => peak <= SILENT_PEAK)) continue;
    const [startMs, endMs] = [1000 * (start - SOUND_LATE_S), 1000 * (end - SOUND_LATE_S)];
    const last = heard.at(-1);
    // A piece that begins at 4900 after a range that ended at 4000 extends that range; one that
    // begins at 5000 or later opens a new one.
    if (last && startMs - last.endMs < SHORTEST_PAUSE_MS) last.endMs = endMs;
    else heard.push({ startMs, endMs });
  }
  return heard;
}
