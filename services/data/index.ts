/*
 * Answers the pages' reads of their own rows, tells whether somebody is an administrator, claims
 * handles, and gathers these routes with those of the neighbouring modules into one area. A read
 * is checked against openTables before any SQL is built, and the owner condition limits it to the
 * asking person's rows.
 */
import * as contract from "@contracts/account";
import { readAdminRole, readOwnRows } from "@contracts/account";
import { RESERVED_HANDLES } from "@contracts/handles";
import { isAdministrator } from "../auth";
import { isTaken } from "../db";
import { type Area, refuse, route } from "../server";
import tables from "./accounts.sql?raw";
import { savePublicDetails } from "./details";
import { markRead, removeOldNews } from "./notifications";
import { photoRoutes } from "./photos";
import { openTables } from "./tables";

const readRows = route(readOwnRows, async ({ db, person, body }) => {
  // A plain lookup would also find inherited names such as "constructor", so only own keys count
  // as tables.
  const table = Object.hasOwn(openTables, body.table) ? openTables[body.table] : null;
  if (!table) return refuse(400, "42P01", { message: "There is no such table." });
  const { columns, owner } = table;
  // Table and column names go into the statement as text, since parameters can't stand for names.
  // Every column that is selected, filtered or sorted by must therefore pass the check below;
  // filter values travel as parameters.
  const named = [
    ...body.columns,
    ...body.filters.map((filter) => filter.column),
    ...(body.newest ? [body.newest] : []),
    ...body.oldest,
  ];
  if (!named.every((column) => columns.includes(column))) {
    refuse(400, "42703", { message: "There is no such column." });
  }
  // $1 is the owner, so the filter at index 0 compares with $2. Casting the column to text lets it
  // be compared with a value sent as text.
  const conditions = body.filters.map(({ column }, index) => `${column}::text = $${index + 2}`);
  const order = [...(body.newest ? [`${body.newest} desc`] : []), ...body.oldest].join();
  const rows = await db.query(
    `select ${body.columns.join()} from ${body.table} where ${[`${owner} = $1`, ...conditions].join(" and ")}
       ${order && `order by ${order}`} limit ${body.limit}`,
    [person.id, ...body.filters.map((filter) => filter.value)],
  );
  return { data: body.single ? (rows[0] ?? null) : rows };
});

const readRole = route(readAdminRole, async (call) => ({
  data: await isAdministrator(call, call.person.id),
}));

export const claimHandle = route(contract.claimHandle, async ({ db, person, body }) => {
  const handle = body.p_handle.trim().replace(/^@+/, "").toLowerCase();
  if (!/^[a-z0-9][a-z0-9_]{1,22}[a-z0-9]$/.test(handle) || RESERVED_HANDLES.has(handle)) {
    refuse(400, "22023", { message: "handle_invalid" });
  }
  await db
    .query(
      `insert into account_handles values ($1, $2)
         on conflict (user_id) do update set handle = excluded.handle`,
      [person.id, handle],
    )
    .catch((error) => {
      // The upsert settles only conflicts on user_id, so a handle that somebody else holds arrives
      // here as a unique violation.
      throw isTaken(error) ? refuse(409, "23505", { message: "handle_taken" }) : error;
    });
  return { data: handle };
});

export { savePublicDetails } from "./details";
export { notifyPeople } from "./notifications";

export const dataArea: Area = {
  name: "data",
  routes: [readRows, readRole, claimHandle, savePublicDetails, markRead, ...photoRoutes],
  migrations: [tables],
  tidyForAll: ({ db }) => removeOldNews(db),
};
