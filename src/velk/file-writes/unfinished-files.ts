import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { PARTIAL_SUFFIX } from "./atomic-write";

/** The list is a file that anybody may have changed: only what this application names so is removed. */
const isOurs = (path: string) =>
  path.endsWith(PARTIAL_SUFFIX) || /velk-(prores-[\w-]+\.wav|playable-[\w-]+\.(mp4|webm))$/.test(path);

/**
 * The partial files that stand on disk now. Killed half-way through an export, the application would leave a hidden
 * film of many gigabytes behind that nobody finds; the next launch removes it.
 */
export class UnfinishedFiles {
  private readonly paths = new Set<string>();

  /** Only the one running application may make this; `list` is where the names are kept. */
  constructor(private readonly list: string) {
    try {
      const left: unknown[] = JSON.parse(readFileSync(list, "utf8"));
      for (const path of left) {
        if (typeof path === "string" && isOurs(path)) rmSync(path, { force: true });
      }
    } catch {
      // Nothing was left, or it cannot be removed.
    }
    rmSync(list, { force: true });
  }

  add(path: string): void {
    this.paths.add(path);
    this.save();
  }

  delete(path: string): void {
    if (this.paths.delete(path)) this.save();
  }

  private save() {
    try {
      if (!this.paths.size) return rmSync(this.list, { force: true });
      mkdirSync(dirname(this.list), { recursive: true });
      writeFileSync(this.list, JSON.stringify([...this.paths]));
    } catch {
      // The export itself must not fail for it.
    }
  }
}
