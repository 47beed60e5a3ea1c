import { open } from "node:fs/promises";
import { EXPORT_READBACK_MAX_SLICE } from "@contracts/export-readback";

/** How long a tab may read what it exported. */
const KEEP_MS = 2 * 60 * 60_000;
const KEEP_MAX = 100;

/** The films that tabs of this run have saved, the newest last. */
export class FinishedExports {
  private readonly films = new Map<string, { owner: number; at: number }>();

  rememberFinishedExport(owner: number, path: string, now = Date.now()): void {
    this.films.delete(path);
    this.films.set(path, { owner, at: now });
    for (const [oldest, { at }] of this.films) {
      if (this.films.size <= KEEP_MAX && now - at <= KEEP_MS) break;
      this.films.delete(oldest);
    }
  }

  mayReadBack(owner: number, path: string, now = Date.now()): boolean {
    const film = this.films.get(path);
    return film?.owner === owner && now - film.at <= KEEP_MS;
  }
}

interface Revision {
  size: number;
  mtimeMs: number;
}

const wholeOf = (value: unknown) => Math.max(0, Math.floor(Number(value)) || 0);

/** A slice of a file, or its size alone; nothing for what is no file, or another one than expected. */
export async function readSlice(
  path: string,
  { start, end, expect }: { start?: unknown; end?: unknown; expect?: Partial<Revision> },
): Promise<(Revision & { data?: Uint8Array }) | null> {
  const file = await open(path, "r").catch(() => null);
  if (!file) return null;
  try {
    const facts = await file.stat();
    const { size, mtimeMs } = facts;
    if (!facts.isFile() || (expect && (expect.size !== size || expect.mtimeMs !== mtimeMs))) return null;
    if (start === undefined) return { size, mtimeMs };
    const from = wholeOf(start);
    const length = Math.max(0, Math.min(size, wholeOf(end), from + EXPORT_READBACK_MAX_SLICE) - from);
    const data = new Uint8Array(length);
    let done = 0;
    while (done < length) {
      const { bytesRead } = await file.read(data, done, length - done, from + done);
      if (bytesRead === 0) break;
      done += bytesRead;
    }
    return { size, mtimeMs, data: data.subarray(0, done) };
  } catch {
    return null;
  } finally {
    await file.close().catch(() => {});
  }
}
