import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, mkdir, rename, rm } from "node:fs/promises";
import { createRequire } from "node:module";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { PGlite, types } from "@electric-sql/pglite";
import { version } from "../../node_modules/@electric-sql/pglite/package.json";
import type { Database } from ".";
import { openStatements } from "./statements";

/** The build brings an empty database; it has the version of the library that made it. */
const MODEL = fileURLToPath(new URL(`../database/${version}`, import.meta.url));

/** Without a model. Run apart, since it takes half a gigabyte that would never be given back. */
const MAKE = `
  const { PGlite } = require(process.argv[1]);
  PGlite.create(process.argv[2]).then((db) => db.close());
`;

/** Makes the database's folder. One that was left half-made by a program that ended is never used. */
async function makeDatabase(folder: string): Promise<void> {
  const making = `${folder}.new`;
  await rm(making, { recursive: true, force: true });
  await mkdir(making, { recursive: true, mode: 0o700 });
  if (existsSync(MODEL)) await cp(MODEL, making, { recursive: true });
  else {
    const library = createRequire(import.meta.url).resolve("@electric-sql/pglite");
    await promisify(execFile)(process.execPath, ["-e", MAKE, library, making]);
  }
  await rename(making, folder);
}

const SMALL = [
  // Its own buffers are made for many people on a large disk. The system keeps the files in memory anyway.
  ...["-c", "shared_buffers=8MB", "-c", "wal_buffers=256kB"],
  // It has some memory ready for each connection that could come. There is one.
  ...["-c", "max_connections=5", "-c", "max_wal_senders=0", "-c", "autovacuum_worker_slots=1"],
  // All tables are made in one transaction, which locks each of them with its indexes until its end.
  ...["-c", "max_locks_per_transaction=256"],
];

const folderIn = (dataFolder: string) => join(dataFolder, "database");

export const hasEmbedded = (dataFolder: string): boolean => existsSync(folderIn(dataFolder));

/** PostgreSQL inside this process. Only one program may open a folder's database. */
export async function openEmbedded(dataFolder: string): Promise<Database> {
  const folder = folderIn(dataFolder);
  if (!existsSync(folder)) await makeDatabase(folder);
  const client = await PGlite.create(folder, {
    parsers: { [types.INT8]: Number },
    startParams: [...PGlite.defaultStartParams, ...SMALL],
  });
  const statements = openStatements(client);
  return { ...statements, upgrade: statements.transaction, isShared: false };
}
