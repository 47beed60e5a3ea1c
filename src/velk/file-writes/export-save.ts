import { existsSync } from "node:fs";
import { join } from "node:path";
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { EXPORT_FILES, isExportFile } from "@contracts/export-files";
import type { Desk } from "../../ground";
import type { Handlers } from "../../main/main-bridge";
import { recordOf, textOf } from "../../request-data";
import type { Owner } from "../pages";
import { grantFileWrite, revokeFileWrite } from "./write-grants";

const MAX_TRIES = 999;

/** How a name goes on where it is taken: "clip-2.mp4", "clip (2).mp4" or, for a copy, "clip (1).mp4". */
export type FreeNameStyle = "dash" | "paren" | "copy";
const ENDINGS: Record<FreeNameStyle, (count: number) => string> = {
  dash: (count) => `-${count}`,
  paren: (count) => ` (${count})`,
  copy: (count) => ` (${count - 1})`,
};
const isStyle = (value: unknown): value is FreeNameStyle =>
  typeof value === "string" && Object.hasOwn(ENDINGS, value);

/** "clip.mp4", or with a number where that is taken. */
export function freeNameIn(
  folder: string,
  stem: string,
  ext: string,
  isTaken: (path: string) => boolean = existsSync,
  style: FreeNameStyle = "dash",
): string {
  const numbered = (count: number) => `${stem}${ENDINGS[style](count)}.${ext}`;
  for (let count = 1; count <= MAX_TRIES; count++) {
    const name = count === 1 ? `${stem}.${ext}` : numbered(count);
    if (!isTaken(join(folder, name))) return name;
  }
  return numbered(Date.now());
}

/** The folders that the person picked from each tab. */
const folders = new WeakMap<Owner, Set<string>>();

export function rememberFolder(view: Owner, folder: string): void {
  if (view.gone) return;
  const known = folders.get(view) ?? new Set();
  folders.set(view, known.add(folder));
}

/** Asks the person where an export goes, and lets its tab write there. */
export function exportSaveHandlers(desk: Pick<Desk, "askSave" | "askFolder">): Handlers {
  async function askPath(view: Owner, suggestedName: unknown, format: unknown) {
    if (!isExportFile(format)) throw new Error(`Unsupported export format: ${format}`);
    const { name, endings } = EXPORT_FILES[format];
    const filter = { name, extensions: [...endings] };
    const path = await desk.askSave({ name: String(suggestedName ?? ""), filter });
    // The dialog has asked about a file that is there. One that appears from now on is nobody's to replace.
    if (path) grantFileWrite(view, path, existsSync(path) ? "replace" : "create");
    return { path: path || null };
  }
  return {
    [C.EXPORT_VIDEO_SAVE_DIALOG](data, { view }) {
      const { suggestedName, format } = recordOf(data);
      return askPath(view, suggestedName, format);
    },
    [C.EXPORT_SAVE_DIALOG]: (data, { view }) => askPath(view, recordOf(data).suggestedName, "mov"),
    [C.EXPORT_RELEASE_GRANT]: (data, { view }) => revokeFileWrite(view, textOf(recordOf(data), "path")),
    async [C.EXPORT_FOLDER_DIALOG](_, { view }) {
      const path = await desk.askFolder({ title: "Export to folder", button: "Export Here" });
      if (path) rememberFolder(view, path);
      return { path: path || null };
    },
    [C.EXPORT_FREE_NAME](data, { view }) {
      const { folder, stem, ext, style } = recordOf(data);
      if (typeof folder !== "string" || !folders.get(view)?.has(folder)) {
        throw new Error("Pick the export folder first.");
      }
      // Hidden files are settings of other programs, never exports.
      const isName = typeof stem === "string" && /^[^./\\\0][^/\\\0]*$/.test(stem);
      if (!isName || typeof ext !== "string" || !/^[A-Za-z0-9]+$/.test(ext)) {
        throw new Error("Invalid export file name.");
      }
      const name = freeNameIn(folder, stem, ext, existsSync, isStyle(style) ? style : "dash");
      const path = join(folder, name);
      grantFileWrite(view, path, "create");
      return { name, path };
    },
  };
}
