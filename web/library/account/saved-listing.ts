import type { LibraryFileRow, LibraryFolderRow } from "@document/store";
import { shareDatabase } from "@document/store/tolerant-database";
import type { CloudProject } from "@service/studio";
import type { DBSchema } from "idb";

// The last list of the account's library, kept on this device: a page that has it asks the service only for news.

export interface KnownLibrary {
  ownerId: string;
  rows: ReadonlyMap<string, LibraryFileRow>;
  folders: LibraryFolderRow[];
  /** The service's time of the newest change in it. */
  at: string;
  /** When all of it was read from the service. */
  wholeAt: number;
}

type Head = Omit<KnownLibrary, "rows"> & { id: "head"; pieces: number };

interface KnownProjects {
  id: "projects";
  ownerId: string;
  projects: readonly CloudProject[];
}

interface Schema extends DBSchema {
  heads: { key: string; value: Head | KnownProjects };
  rows: { key: number; value: LibraryFileRow[] };
}

const openSaved = shareDatabase<Schema>({
  name: "velk-library",
  version: 1,
  requiredStores: ["heads", "rows"],
  upgrade(database) {
    database.createObjectStore("heads", { keyPath: "id" });
    database.createObjectStore("rows");
  },
});

/** Copying more rows at once would hold a frame. */
const ROWS_AT_ONCE = 200;

/** The list of that person, or null. */
export async function readSavedLibrary(ownerId: string): Promise<KnownLibrary | null> {
  const transaction = (await openSaved()).transaction(["heads", "rows"]);
  const head = await transaction.objectStore("heads").get("head");
  if (head?.id !== "head" || head.ownerId !== ownerId) return null;
  const rows = new Map<string, LibraryFileRow>();
  for (let piece = 0; piece < head.pieces; piece++) {
    for (const row of (await transaction.objectStore("rows").get(piece)) ?? []) rows.set(row.id, row);
  }
  return { ownerId, rows, folders: head.folders, at: head.at, wholeAt: head.wholeAt };
}

export async function saveLibrary({ rows, ...known }: KnownLibrary): Promise<void> {
  const all = [...rows.values()];
  const pieces = Math.ceil(all.length / ROWS_AT_ONCE);
  const transaction = (await openSaved()).transaction(["heads", "rows"], "readwrite");
  await transaction.objectStore("rows").clear();
  for (let piece = 0; piece < pieces; piece++) {
    const some = all.slice(piece * ROWS_AT_ONCE, (piece + 1) * ROWS_AT_ONCE);
    await transaction.objectStore("rows").put(some, piece);
  }
  await transaction.objectStore("heads").put({ id: "head", ...known, pieces });
  await transaction.done;
}

/** The account's projects as this device listed them last, or null. */
export async function readStoredProjectList(ownerId: string): Promise<readonly CloudProject[] | null> {
  const known = await (await openSaved()).get("heads", "projects");
  return known?.id === "projects" && known.ownerId === ownerId ? known.projects : null;
}

export async function storeProjectList(ownerId: string, projects: readonly CloudProject[]): Promise<void> {
  await (await openSaved()).put("heads", { id: "projects", ownerId, projects });
}
