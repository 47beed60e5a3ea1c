/*
 * Tests migrate against real embedded databases, and the SQL scripts against the git history. Two
 * tests run it on fresh folders: one goes back to fewer scripts, the other compares tables from
 * the earlier scripts with newly made ones. The last needs no database; it compares each script's
 * present content with what was first committed.
 */
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { gunzipSync } from "node:zlib";
import { expect, it, onTestFinished } from "vitest";
import { areas } from "../areas";
import type { Area } from "../server";
import { makeDataFolder } from "../testing";
import type { Database } from ".";
import { openEmbedded } from "./embedded";
import { migrate } from "./migrate";

async function openEmpty(): Promise<Database> {
  const folder = await makeDataFolder();
  const db = await openEmbedded(folder);
  // The database closes before its folder goes, since it works on the files in there.
  onTestFinished(async () => {
    await db.close();
    rmSync(folder, { recursive: true });
  });
  return db;
}

it("leaves a database alone that a newer version has changed", async () => {
  const db = await openEmpty();
  const migrations = ["create table a ()", "create table b ()"];
  // Hides the imported areas within this test: one area "a" with the first one or two scripts.
  const areas = (count: number): Area[] => [
    { name: "a", routes: [], migrations: migrations.slice(0, count) },
  ];
  await migrate(db, areas(1));
  await migrate(db, areas(2));
  // With one script known, migrate looks for "a/2", finds it done and refuses. It does so only
  // because an embedded database is not shared.
  await expect(migrate(db, areas(1))).rejects.toThrow("A newer version of Velk");
});

/** Everything that tables are made of, and what works on them. */
const tablesIn = ({ query }: Database) =>
  query(
    `select table_name as place, column_name as name, concat_ws(' ', data_type, is_nullable, column_default,
         row_number() over (partition by table_name order by ordinal_position)) as what
       from information_schema.columns where table_schema = 'public' and table_name <> 'migrations'
     union all
     select conrelid::regclass::text, conname, pg_get_constraintdef(oid) from pg_constraint
       where connamespace = 'public'::regnamespace
     union all
     select tablename, indexname, indexdef from pg_indexes where schemaname = 'public'
     union all
     select tgrelid::regclass::text, tgname, pg_get_triggerdef(oid) from pg_trigger where not tgisinternal
     union all
     select '', proname, pg_get_functiondef(oid) from pg_proc where pronamespace = 'public'::regnamespace
     union all
     select '', viewname, definition from pg_views where schemaname = 'public'
     order by place, name, what`,
  );

// Columns are compared by their rank, not their stored position, so gaps left by dropped columns
// make no difference, but a different order does.
it("goes on with a database whose tables several scripts for each area have made", async () => {
  const [db, fresh] = [await openEmpty(), await openEmpty()];
  const scripts = readFileSync(new URL("testing/58-scripts.sql.gz", import.meta.url));
  await db.run(gunzipSync(scripts).toString());
  // A row from before the migration shows that the data outlives it.
  await db.run("insert into people (id, email) values (gen_random_uuid(), 'ada@example.com')");
  await migrate(db, areas);
  await migrate(fresh, areas);
  expect(await tablesIn(db)).toEqual(await tablesIn(fresh));
  expect(await db.query("select email from people")).toEqual([{ email: "ada@example.com" }]);
  // That leaves 57 names with a space instead of 58, so the earlier scripts count as incomplete
  // and migrate throws.
  await db.run("delete from migrations where name = 'projects 10'");
  await expect(migrate(db, areas)).rejects.toThrow("from before 3 January 2027");
});

it("leaves scripts as they are that databases may have run: what comes later is a script of its own", () => {
  const git = (...args: string[]) =>
    spawnSync("git", args, { encoding: "utf8" }).stdout.split("\n").filter(Boolean);
  // Oldest first, so a path added twice keeps its latest addition in the map. Full hashes are
  // needed to compare with those of hash-object, and without rename detection a moved script
  // counts as added under its new path.
  const added = git(
    ...["log", "--reverse", "--diff-filter=A", "--no-renames", "--no-abbrev", "--raw", "--format="],
    ...["--", "services/*.sql"],
  );
  // Split at white space, a raw line has two modes, the old hash, the new hash, the status and the
  // path. Dropping three leaves hash, status and path.
  const asAdded = new Map(
    added.map((line) => line.split(/\s/).slice(3)).map(([hash, , file]) => [file!, hash]),
  );
  // Scripts that are no longer there are passed over, so one may be deleted but not edited.
  const changed = [...asAdded].filter(
    ([file, hash]) => existsSync(file) && git("hash-object", file)[0] !== hash,
  );
  expect(changed.map(([file]) => file)).toEqual([]);
});
