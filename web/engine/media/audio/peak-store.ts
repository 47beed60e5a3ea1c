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
  await (await open()).put("data", new Blob([data as Uint8Array<ArrayBuffer>]), id);
}

export async function readPeakBlock(id: string): Promise<Uint8Array | null> {
  const blob: Blob | undefined = await (await open()).get("data", id);
  return blob ? new Uint8Array(await blob.arrayBuffer()) : null;
}

export async function clearPeakBlocks(): Promise<void> {
  if (opening) await (await opening).clear("data");
}
