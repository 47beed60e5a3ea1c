/*
 * Keeps one JSON record of preferences per person, with a version that counts its saves. A page
 * sends the version it has: as known to be spared a record it already holds, or as version to save
 * only over that one.
 */
import { readPreferences, savePreferences } from "@contracts/preferences";
import { type Area, refuse, route } from "../server";
import tables from "./preferences.sql?raw";

const read = route(readPreferences, async ({ db, person, query }) => {
  const [found] = await db.query<{ version: number; prefs: Record<string, unknown> }>(
    "select version, record as prefs from preferences where person_id = $1",
    [person.id],
  );
  if (!found) return { version: 0, prefs: {} };
  return found.version === query.known ? { version: found.version } : found;
});

const save = route(savePreferences, async ({ db, person, query, body }) => {
  // The where guards the update alone. With version 1 stored, a save over 0 returns no row and
  // ends in 409.
  const [saved] = await db.query<{ version: number }>(
    `insert into preferences values ($1, $2::text::jsonb, 1)
       on conflict (person_id) do update set record = excluded.record, version = preferences.version + 1
         where $3::integer is null or preferences.version = $3::integer
       returning version`,
    [person.id, JSON.stringify(body), query.version ?? null],
  );
  return saved ?? refuse(409, "version_moved");
});

export const prefsArea: Area = { name: "prefs", routes: [read, save], migrations: [tables] };
