import { randomUUID } from "node:crypto";
import { z } from "zod";
import { findObject } from "../objects";
import { mediaUsedByProjects } from "../projects";
import { type Area, refuse, route } from "../server";
import { binMediaOfDeletedProjects, binRoutes, refuseUsed, tidyBin } from "./bin";
import bin from "./bin.sql?raw";
import { describeRow, type LibraryRow } from "./rows";
import tables from "./tables.sql?raw";

const key = z.string().max(1000);
/** Room for a thumbnail's colours and a sound's peaks. */
const MAX_META_LENGTH = 8000;

const saveRow = route(
  "POST /v1/save-asset",
  {
    body: z.object({
      key,
      name: z.string().max(1000),
      mime: z.string().max(200),
      thumbKey: key.optional(),
      meta: z
        .record(z.string(), z.unknown())
        .default({})
        .refine((meta) => JSON.stringify(meta).length <= MAX_META_LENGTH, "is too long"),
    }),
  },
  async ({ db, origin, person, body }) => {
    const object = await findObject(db, body.key);
    if (!object || object.person_id !== person.id) return refuse(400, "upload_not_found");
    const thumb = body.thumbKey ? await findObject(db, body.thumbKey) : null;
    const [row] = await db.query<LibraryRow>(
      `insert into library_rows (id, person_id, path, name, mime, thumb_key, meta)
       values ($1, $2, $3, $4, $5, $6, $7::text::jsonb)
       on conflict (path) do update set deleted_at = null returning *`,
      [
        randomUUID(),
        person.id,
        body.key,
        body.name,
        body.mime,
        thumb?.person_id === person.id ? thumb.key : null,
        JSON.stringify(body.meta),
      ],
    );
    return { row: describeRow(origin, { ...row!, size: object.size }) };
  },
);

const listRows = route("GET /v1/library", {}, async ({ db, origin, person }) => {
  const rows = await db.query<LibraryRow>(
    `select library_rows.*, size from library_rows join objects on key = path
     where library_rows.person_id = $1 and deleted_at is null order by library_rows.created_at desc, id`,
    [person.id],
  );
  return { rows: rows.map((row) => describeRow(origin, row)), folders: [], truncated: false };
});

const deleteRow = route("DELETE /v1/library/rows/:id", {}, async (call) => {
  const { db, person, path } = call;
  const [row] = await db.query<{ path: string }>(
    "select path from library_rows where id::text = $1 and person_id = $2 and deleted_at is null",
    [path.id, person.id],
  );
  if (!row) return refuse(404, "no_such_file");
  const users = (await mediaUsedByProjects(call, person.id, [row.path])).get(row.path);
  if (users) refuseUsed(users);
  await db.query("update library_rows set deleted_at = now() where path = $1 and deleted_at is null", [
    row.path,
  ]);
});

export const libraryArea: Area = {
  name: "library",
  routes: [saveRow, listRows, deleteRow, ...binRoutes],
  migrations: [tables, bin],
  async tidyForAll(service) {
    await binMediaOfDeletedProjects(service);
    await tidyBin(service);
  },
};
