/*
 * Moves a data folder's contents to another database, a bucket or both. `moveOut` checks what is
 * set and sends files to the bucket before rows go to the database. The rows go table by table in
 * the order of their references, and at last the counters are set, so that new rows get numbers
 * that are still free.
 */
import { createReadStream, existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { areas } from "./areas";
import { type Database, hasDatabase, openDatabase } from "./db";
import { migrate } from "./db/migrate";
import { storeOf } from "./objects/store";
import type { Settings } from "./server";

const ROWS_AT_ONCE = 1000;

/** All tables but the list of migrations, each after those that it refers to. */
async function listTables(db: Database): Promise<string[]> {
  // `refers` joins the names of the tables that foreign keys point to, and is null without any. A
  // table's references to itself are left out, or it would wait for itself forever.
  const tables = await db.query<{ name: string; refers: string | null }>(
    `select t.relname as name, (select string_agg(r.relname, ',') from pg_constraint c
       join pg_class r on r.oid = c.confrelid where c.conrelid = t.oid and r.oid <> t.oid) as refers
     from pg_class t
     where t.relkind = 'r' and t.relnamespace = current_schema()::regnamespace and t.relname <> 'migrations'`,
  );
  const listed = new Set<string>();
  // Goes round until all are listed: if `a` refers to `b` and comes first, the first round lists
  // `b` and the second one `a`. Tables that refer to each other in a circle would keep this from
  // ending.
  while (listed.size < tables.length) {
    for (const { name, refers } of tables) {
      if (!refers || refers.split(",").every((other) => listed.has(other))) listed.add(name);
    }
  }
  return [...listed];
}

/** What numbers the rows of tables. */
async function listCounters(db: Database): Promise<string[]> {
  const counters = await db.query<{ name: string }>(
    `select pg_get_serial_sequence(attrelid::regclass::text, attname) as name from pg_attribute
     join pg_class on pg_class.oid = attrelid
     where attidentity <> '' and relnamespace = current_schema()::regnamespace`,
  );
  return counters.map(({ name }) => name);
}

/** Copies everything into an empty database, all or nothing. */
export async function copyDatabase(from: Database, to: Database): Promise<void> {
  // Both get the same tables first, since rows are copied from each table to the one of the same
  // name.
  await migrate(from, areas);
  await migrate(to, areas);
  const [someone] = await to.query("select from people limit 1");
  if (someone) throw new Error("The new database holds accounts already. Name an empty one.");
  const tables = await listTables(from);
  await to.upgrade(async ({ query }) => {
    for (const table of tables) {
      // Pieces start at 0, 1000, 2000 and so on. The order by place on disk keeps them from
      // overlapping as long as nothing writes to the old database meanwhile.
      for (let first = 0; ; first += ROWS_AT_ONCE) {
        const [piece] = await from.query<{ rows: string | null }>(
          `select json_agg(t)::text as rows
           from (select * from ${table} order by ctid limit ${ROWS_AT_ONCE} offset ${first}) t`,
        );
        // Over no rows `json_agg` gives null, which ends the table, an empty one at once.
        if (!piece?.rows) break;
        // Columns are matched by name through the JSON. Rows keep their old numbers even where the
        // database would give its own, so references still fit.
        await query(
          `insert into ${table} overriding system value
           select * from json_populate_recordset(null::${table}, $1::text::json)`,
          [piece.rows],
        );
      }
    }
    for (const counter of await listCounters(from)) {
      // Takes the next number from the old counter and has the new one give out that very number
      // first: after a row 1, both say 2. The old counter moves on by this, which leaves a gap
      // there at most.
      const [next] = await from.query(`select nextval($1::text::regclass)::text as value`, [counter]);
      await query(`select setval($1::text::regclass, $2::text::bigint, false)`, [counter, next!.value]);
    }
  });
}

async function copyFiles(settings: Settings): Promise<void> {
  const folder = join(settings.dataFolder, "files");
  if (!settings.bucket || !existsSync(folder)) return;
  // Files lie one folder deeper, but the store is given their bare names.
  for (const part of await readdir(folder)) {
    for (const name of await readdir(join(folder, part))) {
      await storeOf(settings).write(name, createReadStream(join(folder, part, name)));
    }
  }
}

/**
 * Copies what a single machine has kept in its data folder to the database and the bucket that the settings name. The
 * folder stays as it is.
 */
export async function moveOut(settings: Settings): Promise<void> {
  // Without a database in the settings, the one in the data folder is meant.
  const own = { ...settings, database: null };
  if (!settings.database && !settings.bucket)
    throw new Error("Set VELK_DATABASE, VELK_BUCKET or both to where everything is to go.");
  if (!hasDatabase(own)) throw new Error(`There is no database in ${settings.dataFolder}.`);
  if (!settings.database) return copyFiles(settings);
  const from = await openDatabase(own);
  const to = await openDatabase(settings);
  // Files go first: if one fails, the new database has no accounts yet and the move can be started
  // again.
  await copyFiles(settings);
  await copyDatabase(from, to);
  await from.close();
  await to.close();
}
