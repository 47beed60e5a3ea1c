/*
 * Gathers written bytes until a mebibyte is waiting, then passes them on as one batch, to the
 * target's writer or to a list of blobs. Closing flushes the rest; aborting drops it.
 */
import type { FileTarget } from "@export/targets";

const BATCH_BYTES = 1_048_576;

export interface GifOutput {
  write(bytes: Uint8Array<ArrayBuffer>): Promise<void>;
  /** The file, when it was kept in memory. */
  close(): Promise<Blob | null>;
  abort(): Promise<void>;
}

/** Collects small writes into large ones, for a target or in memory. */
export async function openGifOutput(target?: FileTarget | null): Promise<GifOutput> {
  const file = target ? (await target.createWritable()).getWriter() : null;
  // Who writes hears of a failure.
  file?.closed.catch(() => {});
  const batches: Blob[] = [];
  let waiting: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  let position = 0;
  let ended = false;

  async function flush(): Promise<void> {
    if (!size) return;
    const batch = new Blob(waiting);
    // Emptied before the first wait, so that bytes arriving meanwhile start a new batch.
    [waiting, size] = [[], 0];
    if (!file) {
      batches.push(batch);
      return;
    }
    const data = new Uint8Array(await batch.arrayBuffer());
    await file.write({ type: "write", data, position });
    // Moves on only once the batch is written, so callers have to await each write before the
    // next.
    position += data.length;
  }

  return {
    async write(bytes) {
      waiting.push(bytes);
      size += bytes.length;
      if (size >= BATCH_BYTES) await flush();
    },
    async close() {
      await flush();
      ended = true;
      await file?.close();
      return file ? null : new Blob(batches, { type: "image/gif" });
    },
    async abort() {
      [waiting, size] = [[], 0];
      // Makes aborting harmless after a close or another abort.
      if (ended) return;
      ended = true;
      await file?.abort().catch(() => {});
    },
  };
}
