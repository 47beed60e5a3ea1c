import { z } from "zod";
import { type Area, refuse, route } from "../server";
import tables from "./tables.sql?raw";

const version = z.coerce.number().int().min(0);
/** A page's storage holds no more. */
const MAX_BYTES = 8 * 2 ** 20;

const read = route(
  "GET /v1/studio/prefs",
  { query: z.object({ known: version.optional() }) },
  async ({ db, person, query }) => {
    const [found] = await db.query<{ version: number; prefs: object }>(
      "select version, record as prefs from preferences where person_id = $1",
      [person.id],
    );
    if (!found) return { version: 0, prefs: {} };
    return found.version === query.known ? { version: found.version } : found;
  },
);

const save = route(
  "PUT /v1/studio/prefs",
  {
    // Whoever names no version takes the place of any.
    query: z.object({ version: version.optional() }),
    body: z.record(z.string(), z.unknown()),
    maxBytes: MAX_BYTES,
  },
  async ({ db, person, query, body }) => {
    const [saved] = await db.query<{ version: number }>(
      `insert into preferences values ($1, $2::text::jsonb, 1)
       on conflict (person_id) do update set record = excluded.record, version = preferences.version + 1
         where $3::integer is null or preferences.version = $3::integer
       returning version`,
      [person.id, JSON.stringify(body), query.version ?? null],
    );
    return saved ?? refuse(409, "version_moved");
  },
);

export const prefsArea: Area = { name: "prefs", routes: [read, save], migrations: [tables] };
