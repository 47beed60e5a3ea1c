import { randomUUID } from "node:crypto";
import { z } from "zod";
import { findObject, mediaAddress } from "../objects";
import { type Area, refuse, route } from "../server";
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
}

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
       on conflict (path) do update set path = excluded.path returning *`,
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
    const { id, path, name, mime, thumb_key, meta, created_at } = row!;
    return {
      row: {
        id,
        path,
        name,
        mime,
        size_bytes: object.size,
        folder_id: null,
        thumb_url: thumb_key && mediaAddress(origin, thumb_key),
        url: mediaAddress(origin, path),
        created_at: created_at.toISOString(),
        meta,
      },
    };
  },
);

export const libraryArea: Area = { name: "library", routes: [saveRow], migrations: [tables] };
