import type { EditorWorld } from "@document/world/core";

/** Of the time that passes, the share that one reader may take: while the document is edited, and at rest. */
const EDITING = 1 / 10;
const RESTING = 1 / 100;

/**
 * Reads something costly just often enough: of one layer in every frame, of thousands a few times a second while
 * something is changed.
 */
export function pacedReader<T>({ history }: EditorWorld, read: () => T): () => T {
  let value: T;
  let readAt = Number.NEGATIVE_INFINITY;
  let took = 0;
  let serial = -1;
  return () => {
    const now = performance.now();
    const isResting = !history.isTransacting && history.newestSerial === serial;
    if (now - readAt < took / (isResting ? RESTING : EDITING)) return value;
    serial = history.newestSerial;
    value = read();
    readAt = performance.now();
    took = readAt - now;
    return value;
  };
}
