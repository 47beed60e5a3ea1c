import type { LibraryFileRow } from "@document/store";
import { StudioApiError } from "@service/studio";

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;

/** Trouble that every later upload would meet, too. */
const isTerminal = (error: unknown): boolean =>
  error instanceof StudioApiError &&
  (error.kind === "unavailable" || error.kind === "unauthenticated" || error.kind === "too_large");

/**
 * Gives the account what this device has made for older files, so that others need not make it. Each file is taken once,
 * and one is sent at a time.
 */
export function createRowUploads<Made>({
  isWanted,
  upload,
}: {
  isWanted(row: LibraryFileRow, made: Made): boolean;
  upload(id: string, made: Made): Promise<unknown>;
}) {
  let taken = new Set<string>();
  let isStopped = false;
  let last: Promise<void> = Promise.resolve();
  return {
    keep(row: LibraryFileRow, made: Made): void {
      const id = row.library_id ?? row.id;
      if (isStopped || taken.has(id) || !UUID.test(id) || !isWanted(row, made)) return;
      taken.add(id);
      const mine = taken;
      last = last.then(async () => {
        if (isStopped || mine !== taken) return;
        try {
          await upload(id, made);
        } catch (error) {
          if (mine === taken && isTerminal(error)) isStopped = true;
        }
      });
    },
    /** For another person. */
    reset(): void {
      taken = new Set();
      isStopped = false;
    },
  };
}
