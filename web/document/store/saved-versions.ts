import type { DBSchema } from "idb";
import { shareDatabase } from "./tolerant-database";

/** What this device knows of a version in the account. */
export interface SavedVersion {
  projectId: string;
  version: number;
  /** This device saved it. */
  isOwn?: true;
  /** What the project looked like then, where a picture was taken. */
  picture?: Blob;
}

interface VersionSchema extends DBSchema {
  versions: { key: [projectId: string, version: number]; value: SavedVersion };
}

const openVersionDatabase = shareDatabase<VersionSchema>({
  name: "velk-saved-versions",
  version: 1,
  requiredStores: ["versions"],
  upgrade(database) {
    if (!database.objectStoreNames.contains("versions")) {
      database.createObjectStore("versions", { keyPath: ["projectId", "version"] });
    }
  },
});

const KEPT = 200;
const versionsOf = (projectId: string) => IDBKeyRange.bound([projectId, 0], [projectId, Infinity]);

/** Notes by which a person later tells one version from the others. */
export async function noteSavedVersion(saved: SavedVersion): Promise<void> {
  const { store, done } = (await openVersionDatabase()).transaction("versions", "readwrite");
  const known = await store.get([saved.projectId, saved.version]);
  await store.put({ ...known, ...saved });
  const keys = await store.getAllKeys(versionsOf(saved.projectId));
  for (const key of keys.slice(0, -KEPT)) await store.delete(key);
  await done;
}

export async function listSavedVersions(projectId: string): Promise<Map<number, SavedVersion>> {
  const saved = await (await openVersionDatabase()).getAll("versions", versionsOf(projectId));
  return new Map(saved.map((one) => [one.version, one]));
}

export const forgetSavedVersions = async (projectId: string): Promise<void> =>
  (await openVersionDatabase()).delete("versions", versionsOf(projectId));
