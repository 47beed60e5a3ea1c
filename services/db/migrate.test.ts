import { spawnSync } from "node:child_process";
import { existsSync, rmSync } from "node:fs";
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
  onTestFinished(async () => {
    await db.close();
    rmSync(folder, { recursive: true });
  });
  return db;
}

it("leaves a database alone that a newer version has changed", async () => {
  const db = await openEmpty();
  const migrations = ["create table a ()", "create table b ()"];
  const areas = (count: number): Area[] => [
    { name: "a", routes: [], migrations: migrations.slice(0, count) },
  ];
  await migrate(db, areas(1));
  await migrate(db, areas(2));
  await expect(migrate(db, areas(1))).rejects.toThrow("A newer version of Velk");
});

/** Everything that tables are made of, in an order that doesn't tell when it came. */
const tablesIn = ({ query }: Database) =>
  query(
    `select table_name as place, column_name as name, concat(data_type, is_nullable, column_default) as what
       from information_schema.columns where table_schema = 'public'
     union all
     select conrelid::regclass::text, conname, pg_get_constraintdef(oid) from pg_constraint
       where connamespace = 'public'::regnamespace
     union all
     select tablename, indexname, indexdef from pg_indexes where schemaname = 'public'
     order by place, name, what`,
  );

const [ADA, PICTURE] = ["00000000-0000-4000-8000-000000000001", "00000000-0000-4000-8000-000000000002"];

it("brings a database of the first version up to date, with what people have in it", async () => {
  const [db, fresh] = [await openEmpty(), await openEmpty()];
  await migrate(
    db,
    areas.map((area) => ({ ...area, migrations: area.migrations.slice(0, 1) })),
  );
  await db.run(`
    insert into people (id, email) values ('${ADA}', 'ada@example.com');
    insert into stored_files (name, person_id, size, is_kept) values ('film', '${ADA}', 5000, true);
    insert into projects (id, person_id, name, version) values ('p', '${ADA}', 'Film', 1);
    insert into project_versions (project_id, version, file, bytes, sha256) values ('p', 1, 'film', 5000, 'a');
    insert into objects (key, person_id, type, size) values ('a.png', '${ADA}', 'image/png', 1);
    insert into library_rows (id, person_id, path, name, mime) values ('${PICTURE}', '${ADA}', 'a.png', 'A', 'image/png');
    insert into mails (id, recipient, subject, body) values ('${PICTURE}', 'ada@example.com', 'Hello', '');
    insert into orvel_media (id, owner_id, kind, title, width, height, colors, color_words, blurhash, tags)
      values ('${PICTURE}', '${ADA}', 'image', 'Three lemons', 1, 1, '{#ffee00}', '{yellow}', '', '{fruit}');
  `);
  await migrate(db, areas);
  expect(await db.query("select person_id from project_versions")).toEqual([{ person_id: ADA }]);
  expect(await db.query("select used from rooms")).toEqual([{ used: 5000 }]);
  expect(
    await db.query("select id from orvel_media where words @@ 'lemon' and shades = '{fe0}'"),
  ).toHaveLength(1);
  await migrate(fresh, areas);
  expect(await tablesIn(db)).toEqual(await tablesIn(fresh));
});

it("leaves scripts as they are that databases may have run: what comes later is a script of its own", () => {
  const git = (...args: string[]) =>
    spawnSync("git", args, { encoding: "utf8" }).stdout.split("\n").filter(Boolean);
  const added = git(
    ...["log", "--reverse", "--diff-filter=A", "--no-renames", "--no-abbrev", "--raw", "--format="],
    ...["--", "services/*.sql"],
  );
  const asAdded = new Map(
    added.map((line) => line.split(/\s/).slice(3)).map(([hash, , file]) => [file!, hash]),
  );
  const changed = [...asAdded].filter(
    ([file, hash]) => existsSync(file) && git("hash-object", file)[0] !== hash,
  );
  expect(changed.map(([file]) => file)).toEqual([]);
});
