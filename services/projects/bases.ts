import { keepProjectBase, keepProjectVersion, type placeInRoom } from "@contracts/projects";
import type { z } from "zod";
import type { Queries } from "../db";
import { route } from "../server";
import { findOpen, lockForEdit, noProject, refuseEdit } from "./record";

/** Notes which version a device's copy builds on. */
export const keepBase = ({ query }: Queries, id: string, device: string, version: number) =>
  query(
    `insert into device_copies values ($1, $2, $3) on conflict (project_id, device)
     do update set version = excluded.version, told_at = excluded.told_at`,
    [id, device, version],
  );

/** Notes how far a version goes in a room. */
export const keepPlace = (
  { query }: Queries,
  id: string,
  version: number,
  { room, all, last, edits }: z.infer<typeof placeInRoom>,
) =>
  query(
    `insert into project_rooms values ($1, $2, $3, $4, $5, $6) on conflict (project_id, room) do update
     set has_all = greatest(project_rooms.has_all, excluded.has_all), version = excluded.version, last = excluded.last,
         edits = coalesce(excluded.edits, project_rooms.edits)`,
    [id, room, all, last === undefined ? null : version, last ?? null, edits ?? null],
  );

/** A device that was away for longer compares its copy with the version that it builds on. */
const ROOMS_KEPT = "interval '100 days'";

export const forgetOldRooms = ({ query }: Queries) =>
  query(`delete from project_rooms where room < extract(epoch from now() - ${ROOMS_KEPT}) * 1000000`);

const tellBase = route(keepProjectBase, async ({ db, person, body }) => {
  if (!(await findOpen(db, person.id, body.id))) noProject();
  const [known] = await db.query(
    "select from project_versions where project_id = $1 and version = $2 and ($3::text is null or sha256 = $3)",
    [body.id, body.version, body.sha256 ?? null],
  );
  if (known) await keepBase(db, body.id, body.device, body.version);
  const { room, all, last } = body.place ?? {};
  const [newest] = room
    ? await db.query<{ has_all: boolean; has_more: boolean; edits: string | null }>(
        `select has_all >= $4 as has_all, edits,
             project_rooms.version is distinct from projects.version or last > $3 as has_more
           from project_rooms join projects on id = project_id where project_id = $1 and room = $2`,
        [body.id, room, all, last],
      )
    : [];
  return {
    // After a restored backup the account may lack it, or have another version under its number.
    is_known: !!known,
    /** Whether the newest version was made from all that the copy has of the room. */
    has_all: newest?.has_all ?? false,
    /** Whether the newest version may have something that isn't in the copy. */
    has_more: newest?.has_more ?? true,
    ...(newest?.edits && { edits: newest.edits }),
  };
});

const keepVersion = route(keepProjectVersion, async ({ db, person, body }) => {
  const outcome = await db.transaction(async (queries) => {
    // Their teammates may be at work on what they went back to.
    const project = await lockForEdit(queries, person.id, body.id, { besideOthers: true });
    if (typeof project === "string") return project;
    const [kept] = await queries.query(
      "update project_versions set is_kept = true where project_id = $1 and version = $2 returning version",
      [body.id, body.version],
    );
    return kept ? null : "no_such_project";
  });
  if (outcome) refuseEdit(outcome);
});

export const baseRoutes = [tellBase, keepVersion];
