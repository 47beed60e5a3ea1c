import type { DBSchema, IDBPDatabase, OpenDBCallbacks } from "idb";
import { openDB } from "idb";

/**
 * Opens at the build's version. A database that a later build wrote is opened as it is, as long as it has the
 * stores that this build needs.
 */
export async function openDatabaseTolerant<Schema extends DBSchema>(
  open: () => Promise<IDBPDatabase<Schema>>,
  openAsStored: () => Promise<IDBPDatabase<Schema>>,
  name: string,
  version: number,
  requiredStores: readonly string[],
): Promise<IDBPDatabase<Schema>> {
  try {
    return await open();
  } catch (error) {
    if (!(error instanceof DOMException) || error.name !== "VersionError") throw error;
  }
  const database = await openAsStored();
  const stores = [...(database.objectStoreNames as unknown as Iterable<string>)];
  const missing = requiredStores.filter((store) => !stores.includes(store));
  if (missing.length > 0) {
    database.close();
    throw new Error(
      `the "${name}" database on this browser is newer than this build and is missing ${missing.join(", ")}` +
        ` — delete "${name}" in devtools (Application → IndexedDB) to start clean`,
    );
  }
  console.warn(
    `[velk/cloud] the "${name}" database on this browser is newer than v${version} — opening it as-is. Nothing is lost; this profile ran an unreleased build.`,
  );
  return database;
}

interface SharedDatabase<Schema extends DBSchema> {
  name: string;
  version: number;
  upgrade: NonNullable<OpenDBCallbacks<Schema>["upgrade"]>;
  requiredStores: readonly string[];
}

/** A function that opens a database once a page, and again after another tab needed it closed. */
export function shareDatabase<Schema extends DBSchema>({
  name,
  version,
  upgrade,
  requiredStores,
}: SharedDatabase<Schema>): () => Promise<IDBPDatabase<Schema>> {
  let opening: Promise<IDBPDatabase<Schema>> | undefined;
  const forget = () => {
    opening = undefined;
  };
  const callbacks: OpenDBCallbacks<Schema> = {
    blocked: (current, blocked) =>
      console.warn(
        `[velk/cloud] the "${name}" database (v${current}) cannot upgrade to v${blocked ?? "?"} while another tab holds it open — close the other tabs of this app.`,
      ),
    blocking(_current, _blocked, event) {
      forget();
      (event.target as IDBDatabase).close();
    },
    terminated: forget,
  };
  return () => {
    opening ??= openDatabaseTolerant(
      () => openDB<Schema>(name, version, { ...callbacks, upgrade }),
      () => openDB<Schema>(name, undefined, callbacks),
      name,
      version,
      requiredStores,
    );
    opening.catch(forget);
    return opening;
  };
}
