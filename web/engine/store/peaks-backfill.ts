/*
 * A queue filled by keep is drained by a single run loop, so no two uploads of one generation
 * overlap. The generation number ties a loop to the state it started with: when reset comes during
 * an upload, the old loop ends afterwards without touching the queue or the flags that a newer
 * loop may be using.
 */
import type { LibraryFileRow } from "./media-listing";
import { downsamplePeaks, getAudioPeaks } from "./media-metadata";

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** Gives the account's older sounds their waveforms, one upload at a time, as this device computes them. */
export function createPeaksBackfill({
  upload,
  isTerminal,
}: {
  upload(libraryId: string, peaks: Uint8Array): Promise<unknown>;
  /** Whether an error means that no later upload can work either. */
  isTerminal(error: unknown): boolean;
}) {
  const taken = new Set<string>();
  let queue: { id: string; peaks: Uint8Array }[] = [];
  let generation = 0;
  let stopped = false;
  let runs = false;

  async function run() {
    const mine = generation;
    runs = true;
    while (mine === generation && !stopped && queue.length > 0) {
      const { id, peaks } = queue.shift() as (typeof queue)[number];
      try {
        await upload(id, peaks);
      } catch (error) {
        // After any other error the sound is dropped, and since its id stays in taken it isn't
        // offered again before a reset.
        if (mine === generation && isTerminal(error)) stopped = true;
      }
    }
    if (mine === generation) runs = false;
  }

  return {
    keep(row: LibraryFileRow, peaks: ArrayLike<number>) {
      const id = row.library_id ?? row.id;
      if (stopped || taken.has(id) || !UUID.test(id) || !row.mime.startsWith("audio/")) return;
      if (peaks.length === 0 || getAudioPeaks(row)) return;
      // Noted only after the checks, so that a row refused for empty peaks can come again later.
      taken.add(id);
      queue.push({ id, peaks: downsamplePeaks(peaks) });
      if (!runs) void run();
    },
    reset() {
      generation++;
      taken.clear();
      queue = [];
      stopped = false;
      runs = false;
    },
  };
}
