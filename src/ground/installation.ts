import { copyFileSync, readdirSync, readFileSync, readlinkSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";

/** Whatever is younger may still be on its way. */
const LEFTOVER_AGE_MS = 60 * 60 * 1000;

/**
 * Where this application is installed: its versions lie beside each other in "versions", and the links "current" and
 * "next" tell the starter which to take. A link changes in one step, so whenever a process is killed, one whole
 * version starts.
 */
export class Installation {
  /** Starts the version whose turn it is. */
  readonly command: readonly string[];
  /** Fulfilled once this version has shown that it works: only then may it change what an older one has to read. */
  readonly proven: Promise<void>;
  private tellProven = () => {};
  private readonly isOnTrial: boolean;

  constructor(
    readonly folder: string,
    private readonly ownName: string,
  ) {
    this.command = [join(folder, "velk")];
    this.isOnTrial = this.linked("next") === ownName;
    this.proven = this.isOnTrial ? new Promise((tell) => (this.tellProven = tell)) : Promise.resolve();
  }

  /** Holds this version. */
  get own(): string {
    return join(this.folder, "versions", this.ownName);
  }

  /** The version that lies ready for the next start. */
  get next(): string | null {
    return versionOf(this.linked("next"));
  }

  /** The version that didn't get as far as its first window. */
  get givenUp(): string | null {
    return versionOf(this.linked("given-up"));
  }

  /** The first window stands, so this version is the one to start from now on. */
  prove(): void {
    if (!this.isOnTrial || this.linked("next") !== this.ownName) return;
    try {
      const starter = join(this.folder, "velk");
      copyFileSync(join(this.own, "velk"), `${starter}.new`);
      renameSync(`${starter}.new`, starter);
    } catch (error) {
      // The older one starts it as well.
      console.warn("[ground] the starter stays as it was:", (error as Error).message);
    }
    renameSync(join(this.folder, "next"), join(this.folder, "current"));
    this.tellProven();
  }

  /** This process ends without a window, since another one has it. That was no trial. */
  leaveUntried(): void {
    for (const name of ["tried", "tried-again"]) {
      const mark = join(this.own, name);
      try {
        if (readFileSync(mark, "utf8").startsWith(`${process.pid} `)) rmSync(mark);
      } catch {
        // Not on trial, or not by this process.
      }
    }
  }

  /** Removes versions that nobody starts any more, and what killed processes left. */
  tidy(): void {
    const kept = [this.ownName, this.linked("current"), this.linked("next")];
    const versions = join(this.folder, "versions");
    for (const name of readdirSync(versions)) {
      const path = join(versions, name);
      if (kept.includes(name) || Date.now() - statSync(path).ctimeMs < LEFTOVER_AGE_MS) continue;
      rmSync(path, { recursive: true, force: true });
    }
  }

  private linked(link: string): string | null {
    try {
      return basename(readlinkSync(join(this.folder, link)));
    } catch {
      return null;
    }
  }
}

/** "0.3.0-x1Y2z3" is a folder of version 0.3.0. */
const versionOf = (folder: string | null) => folder?.slice(0, folder.lastIndexOf("-")) ?? null;

/** Null for an application that runs from its sources. */
export function findInstallation(appFolder: string): Installation | null {
  const own = dirname(resolve(appFolder));
  const versions = dirname(own);
  const folder = dirname(versions);
  try {
    readlinkSync(join(folder, "current"));
  } catch {
    return null;
  }
  return basename(versions) === "versions" ? new Installation(folder, basename(own)) : null;
}
