import { randomUUID } from "node:crypto";
import { z } from "zod";
import { findObject, mediaAddress, removeObjects } from "../objects";
import { type Area, refuse, route } from "../server";
import bin from "./bin.sql?raw";
import tables from "./tables.sql?raw";

const key = z.string().max(1000);

interface LibraryRow {
  id: string;
  path: string;
  name: string;
  mime: string;
  thumb_key: string | null;
  meta: object;
  created_at: Date;
  size: number;
}

/** A file of the library as pages read it. */
const describeRow = (origin: string, row: LibraryRow) => ({
  id: row.id,
  path: row.path,
  name: row.name,
  mime: row.mime,
  size_bytes: row.size,
  folder_id: null,
  thumb_url: row.thumb_key && mediaAddress(origin, row.thumb_key),
  url: mediaAddress(origin, row.path),
  created_at: row.created_at,
  meta: row.meta,
});

const saveRow = route(
  "POST /v1/save-asset",
  {
    body: z.object({
      key,
      name: z.string().max(1000),
      mime: z.string().max(200),
      thumbKey: key.optional(),
      meta: z.record(z.string(), z.unknown()).optional(),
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
        JSON.stringify(body.meta ?? {}),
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

const deleteRow = route("DELETE /v1/library/rows/:id", {}, async ({ db, person, path }) => {
  const [row] = await db.query(
    "update library_rows set deleted_at = now() where id::text = $1 and person_id = $2 and deleted_at is null returning id",
    [path.id, person.id],
  );
  if (!row) refuse(404, "no_such_file");
});

export const libraryArea: Area = {
  name: "library",
  routes: [saveRow, listRows, deleteRow],
  migrations: [tables, bin],
  tidy: ({ db }) =>
    db.transaction(async (queries) => {
      const rows = await queries.query<{ path: string; thumb_key: string | null }>(
        "delete from library_rows where deleted_at < now() - interval '30 days' returning path, thumb_key",
      );
      await removeObjects(
        queries,
        rows.flatMap(({ path, thumb_key }) => (thumb_key ? [path, thumb_key] : [path])),
      );
    }),
};
