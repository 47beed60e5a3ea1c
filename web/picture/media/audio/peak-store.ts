import { type IDBPDatabase, openDB } from "idb";

// Blocks of loudness live on disk: an hour of sound has three million of them.
let opening: Promise<IDBPDatabase> | null = null;

function open(): Promise<IDBPDatabase> {
  if (!opening) {
    const pending = openDB("peak-cache-db", 1, {
      upgrade: (database) => void database.createObjectStore("data"),
      terminated: () => {
        opening = null;
      },
    }).then(async (database) => {
      // Left over from an earlier page. Pages beside this one notice and build theirs again.
      await database.clear("data");
      return database;
    });
    pending.catch(() => {
      if (opening === pending) opening = null;
    });
    opening = pending;
  }
  return opening;
}

export async function storePeakBlock(id: string, data: Uint8Array): Promise<void> {
  // As they are: a file for each would cost the page more than drawing them.
  await (await open()).put("data", data, id);
}

export async function readPeakBlock(id: string): Promise<Uint8Array | null> {
  const data: unknown = await (await open()).get("data", id);
  // A page that was opened before may have stored others.
  return data instanceof Uint8Array ? data : null;
}

export async function clearPeakBlocks(): Promise<void> {
  if (opening) await (await opening).clear("data");
}
