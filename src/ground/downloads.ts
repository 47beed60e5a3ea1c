import { linkSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { basename, extname, join } from "node:path";
import type { Session } from "./devtools";

/** Most file systems take no longer names, in bytes. */
const LONGEST_NAME = 255;
const LONGEST_ENDING = 16;

/** Has the browser lay what its pages save into the person's folder; `saved` hears of each file that is whole. */
export function saveDownloads(browser: Session, folder: string, saved: (path: string) => void): void {
  try {
    mkdirSync(folder, { recursive: true });
  } catch (error) {
    // It may lie on a disk that isn't there now.
    console.warn("[ground] nothing can be saved in", folder, (error as Error).message);
  }
  const names = new Map<string, string>();
  browser
    .send("Browser.setDownloadBehavior", {
      behavior: "allowAndName",
      downloadPath: folder,
      eventsEnabled: true,
    })
    .catch(() => {});
  browser.on("Browser.downloadWillBegin", ({ guid, suggestedFilename }) =>
    names.set(guid, basename(suggestedFilename) || "download"),
  );
  browser.on("Browser.downloadProgress", ({ guid, state }) => {
    const name = names.get(guid);
    if (!name || state === "inProgress") return;
    names.delete(guid);
    const arrived = join(folder, guid);
    if (state === "completed") saved(giveFreeName(arrived, folder, name));
    else rmSync(arrived, { force: true });
  });
}

/** Moves a finished download to its name, or to "name (2)" where that is taken; never over another file. */
function giveFreeName(file: string, folder: string, name: string): string {
  const last = extname(name);
  const ending = Buffer.byteLength(last) > LONGEST_ENDING ? "" : last;
  const letters = [...name.slice(0, name.length - ending.length)];
  for (let count = 1; ; count++) {
    const more = (count === 1 ? "" : ` (${count})`) + ending;
    while (Buffer.byteLength(letters.join("") + more) > LONGEST_NAME) letters.pop();
    const target = join(folder, letters.join("") + more);
    try {
      linkSync(file, target);
      rmSync(file);
      return target;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") continue;
      renameSync(file, target);
      return target;
    }
  }
}
