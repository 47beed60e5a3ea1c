import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, isAbsolute, join, resolve } from "node:path";
import { isFileOfType } from "./files";

export interface FileEntry {
  name: string;
  fits: boolean;
  bytes: number;
  /** When it was last written, in milliseconds. */
  modified: number;
}

export interface FolderListing {
  path: string;
  parent: string;
  folders: string[];
  files: FileEntry[];
  /** What the asked path named in the folder, and whether it is there. */
  asked: { name: string; isThere: boolean } | null;
}

const isFolder = async (path: string) => !!(await stat(path).catch(() => null))?.isDirectory();

/**
 * Reads folders for the file dialogs. The next dialog begins where the last one was, also after a restart.
 * `accept` is that of a page's file input; all files fit an empty one.
 */
export function createFolderReader(dataFolder: () => string) {
  const memory = () => join(dataFolder(), "last-folder.txt");
  const remembered = () => {
    try {
      return readFileSync(memory(), "utf8");
    } catch {
      return "";
    }
  };
  const remember = (folder: string) => {
    try {
      mkdirSync(dataFolder(), { recursive: true });
      writeFileSync(memory(), folder);
    } catch (error) {
      console.warn("[ground] the folder can't be remembered:", error);
    }
  };

  async function firstFolder() {
    const usual = ["Videos", "Movies", "Downloads"].map((name) => join(homedir(), name));
    for (const folder of [remembered(), ...usual]) if (folder && (await isFolder(folder))) return folder;
    return homedir();
  }

  /** Null for what isn't there. An empty path stands for the folder where the person was last. */
  return async function readFolder(
    wanted: string,
    accept: string,
    isVisited = true,
  ): Promise<FolderListing | null> {
    const whole = wanted.replace(/^~(?=$|[\\/])/, homedir());
    let path = isAbsolute(whole) ? resolve(whole) : await firstFolder();
    let asked: FolderListing["asked"] = null;
    if (!(await isFolder(path))) {
      asked = { name: basename(path), isThere: !!(await stat(path).catch(() => null)) };
      path = dirname(path);
      if (!(await isFolder(path))) return null;
    }
    if (wanted && isVisited) remember(path);

    const folders: string[] = [];
    const files: string[] = [];
    for (const entry of await readdir(path, { withFileTypes: true }).catch(() => [])) {
      if (entry.name.startsWith(".")) continue;
      const leadsToFolder = entry.isSymbolicLink() && (await isFolder(join(path, entry.name)));
      (entry.isDirectory() || leadsToFolder ? folders : files).push(entry.name);
    }
    const order = new Intl.Collator(undefined, { numeric: true }).compare;
    return {
      path,
      parent: dirname(path),
      folders: folders.sort(order),
      files: await Promise.all(
        files.sort(order).map(async (name) => {
          const facts = await stat(join(path, name)).catch(() => null);
          const { size: bytes = 0, mtimeMs: modified = 0 } = facts ?? {};
          return { name, fits: isFileOfType(name, accept), bytes, modified };
        }),
      ),
      asked,
    };
  };
}
