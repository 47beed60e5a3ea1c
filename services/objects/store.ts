import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Part, Settings } from "../server";
import { openBucket } from "./bucket";

/** Holds files under names of our own making; a written file never changes. */
export interface Store {
  /** Fulfils when the bytes are safe. */
  write(name: string, bytes: Readable, ending?: AbortSignal): Promise<void>;
  read(name: string, part: Part | null): Promise<Readable>;
  remove(name: string): Promise<void>;
}

export function openFolder(folder: string): Store {
  const pathOf = (name: string) => join(folder, name.slice(0, 2), name);
  return {
    async write(name, bytes, signal) {
      const path = pathOf(name);
      await mkdir(dirname(path), { recursive: true, mode: 0o700 });
      // Flushed, because the database's row must not outlive a power cut that the bytes don't.
      await pipeline(bytes, createWriteStream(path, { flags: "wx", mode: 0o600, flush: true }), { signal });
    },
    read: async (name, part) => createReadStream(pathOf(name), part ?? {}),
    remove: (name) => rm(pathOf(name), { force: true }),
  };
}

const stores = new WeakMap<Settings, Store>();

export function storeOf(settings: Settings): Store {
  const present = stores.get(settings);
  if (present) return present;
  const store = settings.bucket
    ? openBucket(settings.bucket)
    : openFolder(join(settings.dataFolder, "files"));
  stores.set(settings, store);
  return store;
}
