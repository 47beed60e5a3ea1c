import { randomBytes } from "node:crypto";
import { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { setTimeout as pause } from "node:timers/promises";
import type { Service } from "../server";
import { removeLeftFolders } from "./bucket";
import { storeOf } from "./store";

const TRIES = 10;
const PAUSE_MS = 500;

const newName = () => randomBytes(16).toString("hex");

/** Rejects, with a sentence for whoever starts the program, when its bucket takes no files. */
async function tryBucket({ settings }: Service): Promise<void> {
  const store = storeOf(settings);
  const name = newName();
  try {
    await store.write(name, Readable.from(["velk"]));
    await text(await store.read(name, null));
    await store.remove(name);
  } catch (error) {
    throw new Error(`The bucket that VELK_BUCKET names can't be used. ${(error as Error).message}`);
  }
}

/** Whether this copy of the program sees what the others have stored. */
async function hasCommonStore({ db, settings }: Service): Promise<boolean> {
  const store = storeOf(settings);
  const name = newName();
  const [first] = await db.query(
    `with marked as (insert into store_mark (file) values ($1) on conflict do nothing returning file)
     insert into stored_files (name, size, is_kept) select file, 4, true from marked returning name`,
    [name],
  );
  if (first) {
    await store.write(name, Readable.from(["velk"]));
    return true;
  }
  const [mark] = await db.query<{ file: string }>("select file from store_mark");
  // The first copy may just be writing it.
  for (let tries = 0; tries < TRIES; tries++) {
    const found = await store
      .read(mark!.file, null)
      .then(text, () => null)
      .catch(() => null);
    if (found === "velk") return true;
    await pause(PAUSE_MS);
  }
  return false;
}

/** Looks, before anybody's work is taken, whether files are safe here and readable for all copies of the program. */
export async function checkStore(service: Service): Promise<void> {
  const { database, bucket } = service.settings;
  if (bucket) {
    await removeLeftFolders();
    await tryBucket(service);
  }
  if (database && !(await hasCommonStore(service))) {
    console.warn(
      "Files that this service has stored before can't be found from here. Copies on several machines need one VELK_BUCKET; on one machine, the same VELK_SERVICE_DATA.",
    );
  }
}
