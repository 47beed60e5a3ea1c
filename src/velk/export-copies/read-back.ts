import { mkdirSync, readFileSync } from "node:fs";
import { open, rename, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { MAIN_CHANNELS } from "@contracts/channels";
import { EXPORT_READBACK_MAX_SLICE } from "@contracts/export-readback";
import type { PageView } from "../../ground";
import type { MainBridge } from "../../main/main-bridge";
import { whenPageLeaves } from "../file-writes/write-grants";
import { ExportCopyList, type ExportCopyOutcome, isWholeId, OUTCOMES } from "./copy-list";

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
async function readSlice(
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

export interface ExportReadbackOptions {
  /** Where the list of copies outlives the application. */
  dataFolder: string;
  finished: FinishedExports;
  isExporting(): boolean;
}

/** Lets tabs read the films that they exported, and remembers of which small copies are still to be made. */
export function registerExportReadback(
  bridge: MainBridge,
  { dataFolder, finished, isExporting }: ExportReadbackOptions,
): void {
  const file = join(dataFolder, "velk-export-copies.json");
  let list: ExportCopyList | null = null;
  const copies = () => (list ??= new ExportCopyList(readSaved(file)));

  let saving = Promise.resolve();
  const save = () => {
    const text = JSON.stringify(copies());
    saving = saving.then(async () => {
      mkdirSync(dirname(file), { recursive: true });
      await writeFile(`${file}.tmp`, text);
      await rename(`${file}.tmp`, file);
    });
    // The list in memory is right; the next change writes it again.
    saving = saving.catch(() => {});
  };

  const watched = new WeakSet<PageView>();
  const watch = (view: PageView) => {
    if (watched.has(view)) return;
    watched.add(view);
    whenPageLeaves(view, () => copies().release(view.id));
  };

  // Every refusal is an answer: a copy is never worth an error.
  const fieldsOf = (data: unknown) =>
    (data && typeof data === "object" ? data : {}) as Record<string, unknown>;
  const C = MAIN_CHANNELS;
  bridge.handle(C.EXPORT_READ_BACK, (data, { view }) => {
    const { path, start, end, expect } = fieldsOf(data);
    if (typeof path !== "string" || !path) return null;
    if (!finished.mayReadBack(view.id, path) && copies().leasedPath(view.id) !== path) return null;
    return readSlice(path, { start, end, expect: expect ? fieldsOf(expect) : undefined });
  });
  bridge.handle(C.EXPORT_COPY_ADD, async (data, { view }) => {
    const { noteId, userId, path, size, mtimeMs } = fieldsOf(data);
    const isNamed = typeof userId === "string" && userId && typeof path === "string" && path;
    if (!isNamed || !isWholeId(noteId) || !finished.mayReadBack(view.id, path)) return false;
    const facts = await stat(path).catch(() => null);
    if (!facts?.isFile() || facts.size !== size || facts.mtimeMs !== mtimeMs || !facts.size) return false;
    copies().add({ noteId, userId, path, size: facts.size, mtimeMs: facts.mtimeMs });
    save();
    return true;
  });
  bridge.handle(C.EXPORT_COPY_NEXT, (data, { view }) => {
    const { userId } = fieldsOf(data);
    if (typeof userId !== "string" || !userId || isExporting()) return null;
    const job = copies().next(view.id, userId);
    if (!job) return null;
    watch(view);
    save();
    const { noteId, path, size, mtimeMs } = job;
    return { noteId, userId, path, size, mtimeMs };
  });
  bridge.handle(C.EXPORT_COPY_DONE, (data, { view }) => {
    const { noteId, outcome } = fieldsOf(data);
    const known = OUTCOMES.find((one): one is ExportCopyOutcome => one === outcome);
    copies().finish(Number(noteId), view.id, known ?? "done");
    save();
  });
  bridge.handle(C.EXPORT_COPY_BUSY, isExporting);
}

function readSaved(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return null;
  }
}
