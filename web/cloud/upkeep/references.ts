import { isProjectId, projectDatabaseName } from "@document/store";

const DATABASE_PREFIX = projectDatabaseName("");
/** A file of the own storage as texts name it. */
const FILE_NAME = /[\w-]{21}-[\w.-]+/g;

/** Opens a database only if it is there: opening it otherwise would make one. */
export function openExistingDatabase(name: string): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name);
    let isMissing = false;
    request.onupgradeneeded = () => {
      isMissing = true;
      request.transaction?.abort();
    };
    request.onerror = () =>
      reject(
        isMissing
          ? new Error(`${name} no longer exists`)
          : new Error(`could not open ${name}`, { cause: request.error }),
      );
    request.onblocked = () => reject(new Error(`${name} is blocked`));
    request.onsuccess = () => {
      const database = request.result;
      database.onversionchange = () => database.close();
      resolve(database);
    };
  });
}

async function readAll(database: IDBDatabase, store: string): Promise<unknown[]> {
  if (!database.objectStoreNames.contains(store)) return [];
  const request = database.transaction(store).objectStore(store).getAll();
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** The names of the files that stored media and fonts lie in. */
export function collectReferencedFiles(assets: readonly unknown[], fonts: readonly unknown[]): Set<string> {
  const names = new Set<string>();
  for (const asset of assets as { handle?: unknown }[]) {
    if (asset?.handle instanceof FileSystemFileHandle) names.add(asset.handle.name);
  }
  for (const font of fonts as { source?: unknown }[]) {
    for (const name of String(font?.source ?? "").match(FILE_NAME) ?? []) names.add(name);
  }
  return names;
}

/**
 * The projects that have a database on this device, and the files that any of them names. Rejects when one can't be
 * read: its files would look unused.
 */
export async function readAllReferences(): Promise<{ projects: Set<string>; files: Set<string> }> {
  const projects = new Set<string>();
  const files = new Set<string>();
  for (const { name = "" } of await indexedDB.databases()) {
    const id = name.slice(DATABASE_PREFIX.length);
    if (!name.startsWith(DATABASE_PREFIX) || !isProjectId(id)) continue;
    projects.add(id);
    const database = await openExistingDatabase(name);
    try {
      const [assets, fonts] = await Promise.all([readAll(database, "assets"), readAll(database, "fonts")]);
      for (const file of collectReferencedFiles(assets, fonts)) files.add(file);
    } finally {
      database.close();
    }
    // Between two projects the page can do other things.
    await new Promise((next) => setTimeout(next));
  }
  return { projects, files };
}
