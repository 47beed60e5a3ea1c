import { randomUUID } from "node:crypto";
import type { ExportRecord, KeptExport } from "@contracts/exports";
import * as contract from "@contracts/exports";
import type { Queries } from "../db";
import { addObject, removeFile, removeObjects, signMedia, storeBody } from "../objects";
import { type Area, refuse, route } from "../server";
import tables from "./exports.sql?raw";

const MAX_COPY_BYTES = 75 * 2 ** 20;
/** The oldest copies go once all take more than this part of their person's room. */
const MOST_OF_ROOM = 0.1;
/** Older records make way. */
const MAX_RECORDS = 5000;
const MAX_LISTED = 100;

interface Row {
  id: number;
  record: ExportRecord;
  copy: KeptExport["copy"];
  copy_key: string | null;
  created_at: Date;
}

const noRecord = (): never => refuse(404, "no_such_export");

/** Removes records along with their copies. */
async function removeRecords(queries: Queries, personId: string, which: string, value: unknown) {
  const gone = await queries.query<{ copy_key: string | null }>(
    `delete from export_records where person_id = $1 and ${which} returning copy_key`,
    [personId, value],
  );
  const keys = gone.flatMap(({ copy_key }) => copy_key ?? []);
  if (keys.length > 0) await removeObjects(queries, keys);
  return gone.length;
}

const wantsCopies = async ({ query }: Queries, personId: string): Promise<boolean> =>
  (await query("select from export_copies_off where person_id = $1", [personId])).length === 0;

const chooseCopies = route(contract.chooseExportCopies, ({ db, person, body }) =>
  db.transaction(async ({ query }) => {
    if (body.on) return void (await query("delete from export_copies_off where person_id = $1", [person.id]));
    await query("insert into export_copies_off values ($1) on conflict do nothing", [person.id]);
    // They may be made later, by a device that hasn't heard of it.
    await query("update export_records set copy = 'none' where person_id = $1 and copy = 'coming'", [
      person.id,
    ]);
  }),
);

const add = route(contract.addExport, ({ db, person, body: { copy, ...described } }) =>
  db.transaction(async (queries) => {
    const copies = await wantsCopies(queries, person.id);
    const [added] = await queries.query<{ id: number }>(
      "insert into export_records (person_id, record, copy) values ($1, $2::text::jsonb, $3) returning id::int",
      [person.id, JSON.stringify(described), copies ? copy : "none"],
    );
    await removeRecords(
      queries,
      person.id,
      "id <= (select id from export_records where person_id = $1 order by id desc offset $2 limit 1)",
      MAX_RECORDS,
    );
    return { ...added, copies };
  }),
);

const list = route(contract.listExports, async ({ db, person, origin, query }) => {
  const rows = await db.query<Row>(
    `select id::int, record, copy, copy_key, created_at from export_records
       where person_id = $1 and ($2::bigint is null or id < $2) order by export_records.id desc limit $3`,
    [person.id, query.before ?? null, MAX_LISTED + 1],
  );
  const listed = rows.slice(0, MAX_LISTED);
  return {
    exports: await Promise.all(
      listed.map(async ({ id, record, copy, copy_key, created_at }) => ({
        ...record,
        id,
        at: created_at,
        copy,
        copyUrl: copy_key && (await signMedia(db, origin, copy_key)),
      })),
    ),
    copies: await wantsCopies(db, person.id),
    next: rows.length > MAX_LISTED ? listed.at(-1)!.id : null,
  };
});

const readCopyState = async ({ query }: Queries, personId: string, id: string, lock = "") => {
  const [row] = await query<Pick<Row, "copy">>(
    `select copy from export_records where id::text = $1 and person_id = $2 ${lock}`,
    [id, personId],
  );
  return row ? row.copy : noRecord();
};

/** Takes away the oldest copies beyond what all may take of their person's room. */
async function makeRoom(queries: Queries, personId: string, allowed: number): Promise<void> {
  const tooMany = await queries.query<{ copy_key: string }>(
    `select copy_key from (
       select copy_key, row_number() over newest as place, sum(size) over newest as taken
       from export_records join objects on key = copy_key
       where export_records.person_id = $1 window newest as (order by id desc)
     ) as copies where taken > $2::bigint and place > 1`,
    [personId, Math.floor(allowed)],
  );
  if (tooMany.length === 0) return;
  const keys = tooMany.map(({ copy_key }) => copy_key);
  await queries.query(
    `update export_records set copy = 'none', copy_key = null
     where copy_key in (select jsonb_array_elements_text($1::text::jsonb))`,
    [JSON.stringify(keys)],
  );
  await removeObjects(queries, keys);
}

/** The first copy counts; a sender who didn't hear that it arrived may repeat it. */
const saveCopy = route(contract.saveExportCopy, async (call) => {
  const { db, person, path, settings } = call;
  const state = await readCopyState(db, person.id, path.id);
  if (state === "there") return;
  // They have turned it off since the film was made.
  if (state === "none" || !(await wantsCopies(db, person.id))) refuse(409, "copies_off");
  const file = await storeBody(call, call.request, person.id, MAX_COPY_BYTES);
  const key = `users/${person.id}/${randomUUID().replaceAll("-", "")}_export.mp4`;
  let isKept = false;
  try {
    isKept = await db.transaction(async (queries) => {
      const now = await readCopyState(queries, person.id, path.id, "for update");
      if (now === "there" || now === "none") return false;
      await addObject(queries, { key, person_id: person.id, type: "video/mp4" }, file);
      await queries.query("update export_records set copy = 'there', copy_key = $2 where id::text = $1", [
        path.id,
        key,
      ]);
      await makeRoom(queries, person.id, settings.roomBytes * MOST_OF_ROOM);
      return true;
    });
  } finally {
    if (!isKept) await removeFile(call, file.name);
  }
});

const missCopy = route(contract.missExportCopy, async ({ db, person, path }) => {
  await readCopyState(db, person.id, path.id);
  await db.query(
    "update export_records set copy = 'missing' where id::text = $1 and person_id = $2 and copy = 'coming'",
    [path.id, person.id],
  );
});

const remove = route(contract.removeExport, ({ db, person, path }) =>
  db.transaction(async (queries) => {
    if (!(await removeRecords(queries, person.id, "id::text = $2", path.id))) noRecord();
  }),
);

/** The films that people exported: what they were, and small copies to play. */
export const exportsArea: Area = {
  name: "exports",
  routes: [chooseCopies, add, list, saveCopy, missCopy, remove],
  migrations: [tables],
};
