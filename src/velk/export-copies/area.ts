import { mkdirSync, readFileSync } from "node:fs";
import { rename, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { MAIN_CHANNELS as C } from "@contracts/channels";
import type { PageView } from "../../ground";
import { fieldsOf } from "../../request-data";
import type { DesktopApp, DesktopArea } from "../area";
import { watchPages } from "../pages";
import { ExportCopyList, type ExportCopyOutcome, isWholeId, OUTCOMES } from "./copy-list";
import { type FinishedExports, readSlice } from "./read-back";

/** Lets tabs read the films that they exported, and remembers of which small copies are still to be made. */
export function exportCopiesArea(
  { ground: { facts } }: Pick<DesktopApp, "ground">,
  finished: FinishedExports,
  isExporting: () => boolean,
): DesktopArea {
  // The list outlives the application.
  const file = join(facts.dataFolder, "velk-export-copies.json");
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

  const watch = watchPages<PageView>((view) => copies().release(view.id));

  // Every refusal is an answer: a copy is never worth an error.
  return {
    handlers: {
      [C.EXPORT_READ_BACK](data, { view }) {
        const { path, start, end, expect } = fieldsOf(data);
        if (typeof path !== "string" || !path) return null;
        if (!finished.mayReadBack(view.id, path) && copies().leasedPath(view.id) !== path) return null;
        return readSlice(path, { start, end, expect: expect ? fieldsOf(expect) : undefined });
      },
      async [C.EXPORT_COPY_ADD](data, { view }) {
        const { noteId, userId, path, size, mtimeMs } = fieldsOf(data);
        const isNamed = typeof userId === "string" && userId && typeof path === "string" && path;
        if (!isNamed || !isWholeId(noteId) || !finished.mayReadBack(view.id, path)) return false;
        const facts = await stat(path).catch(() => null);
        if (!facts?.isFile() || facts.size !== size || facts.mtimeMs !== mtimeMs || !facts.size) return false;
        copies().add({ noteId, userId, path, size: facts.size, mtimeMs: facts.mtimeMs });
        save();
        return true;
      },
      [C.EXPORT_COPY_NEXT](data, { view }) {
        const { userId } = fieldsOf(data);
        if (typeof userId !== "string" || !userId || isExporting()) return null;
        const job = copies().next(view.id, userId);
        if (!job) return null;
        watch(view);
        save();
        const { noteId, path, size, mtimeMs } = job;
        return { noteId, userId, path, size, mtimeMs };
      },
      [C.EXPORT_COPY_DONE](data, { view }) {
        const { noteId, outcome } = fieldsOf(data);
        const known = OUTCOMES.find((one): one is ExportCopyOutcome => one === outcome);
        copies().finish(Number(noteId), view.id, known ?? "done");
        save();
      },
      [C.EXPORT_COPY_BUSY]: isExporting,
    },
  };
}

function readSaved(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return null;
  }
}
