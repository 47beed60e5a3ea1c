/*
 * Keeps track of which project version each device's copy builds on, and marks versions to be
 * kept. A device tells its base and learns whether the account has that version and how its edits
 * compare with the newest one.
 */
import { keepProjectBase, keepProjectVersion } from "@contracts/projects";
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

const tellBase = route(keepProjectBase, async ({ db, person, body }) => {
  if (!(await findOpen(db, person.id, body.id))) noProject();
  // Without a hash the number is enough. With one, both must match, or the base isn't noted.
  const [known] = await db.query(
    "select from project_versions where project_id = $1 and version = $2 and ($3::text is null or sha256 = $3)",
    [body.id, body.version, body.sha256 ?? null],
  );
  if (known) await keepBase(db, body.id, body.device, body.version);
  // Compares upTo with the newest version's room_seq. For upTo 12, a room_seq of 12 gives has_all
  // alone, 15 gives both and 9 neither. Without upTo the comparisons are null, so has_all is false
  // and has_more true.
  const [newest] = await db.query<{ has_all: boolean; has_more: boolean; arrived: string[] }>(
    `select coalesce(room_seq >= $2, false) as has_all, coalesce(room_seq > $2, true) as has_more, array(
         select edit_id from room_edits where project_id = id and seq <= room_seq and edit_id = any($3::text[])) as arrived
       from projects join project_versions on project_id = id and project_versions.version = projects.version where id = $1`,
    [body.id, body.upTo ?? null, body.sent ?? []],
  );
  return {
    // After a restored backup the account may lack it, or have another version under its number.
    is_known: !!known,
    has_all: newest?.has_all ?? false,
    has_more: newest?.has_more ?? true,
    arrived: newest?.arrived ?? [],
  };
});

const keepVersion = route(keepProjectVersion, async ({ db, person, body }) => {
  const outcome = await db.transaction(async (queries) => {
    // Their teammates may be at work on what they went back to.
    const project = await lockForEdit(queries, person.id, body.id, { besideOthers: true });
    // A string is the reason for a refusal, handed out so that refuseEdit runs after the
    // transaction has ended.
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
