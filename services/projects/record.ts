import type { Queries } from "../db";
import { LIMITS, refuse } from "../server";

export interface Project {
  id: string;
  /** Null for a project of a team. */
  person_id: string | null;
  team_id: string | null;
  name: string;
  created_at: Date;
  updated_at: Date;
  version: number;
  doc_bytes: number | null;
  doc_sha256: string | null;
  provisional_since: Date | null;
  thumb_at: Date | null;
  thumb_file: string | null;
  provenance: { source_project_id?: string; source_mode_key?: string };
  deleted_at: Date | null;
}

/** A project as pages read it. */
export const describeProject = ({ provenance, ...project }: Project) => ({
  id: project.id,
  name: project.name,
  created_at: project.created_at,
  updated_at: project.updated_at,
  updated_ago_ms: Date.now() - project.updated_at.getTime(),
  version: project.version,
  doc_bytes: project.doc_bytes,
  doc_sha256: project.doc_sha256,
  provisional_since: project.provisional_since,
  team_id: project.team_id,
  thumb_at: project.thumb_at,
  source_project_id: provenance.source_project_id ?? null,
  source_mode_key: provenance.source_mode_key ?? null,
});

/** A project that the person may open, or null; other people's are no different from none. */
export async function findOpen({ query }: Queries, personId: string, id: string): Promise<Project | null> {
  const [project] = await query<Project>(
    `select projects.* from projects join project_rights on project_id = id
     where id = $1 and project_rights.person_id = $2 and not is_deleted`,
    [id, personId],
  );
  return project ?? null;
}

export const noProject = (): never =>
  refuse(404, "no_such_project", { message: "There is no such project." });

/** Why somebody can't change a project. The last three concern those of teams. */
export type EditRefusal =
  "no_such_project" | "project_deleted" | "viewer_seat" | "team_ended" | "editing_elsewhere";

/** Why somebody can't have one more. */
const FULL = "quota_exceeded";

export function refuseEdit(reason: EditRefusal | typeof FULL, details?: object): never {
  if (reason === "no_such_project") return noProject();
  if (reason === FULL) return refuse(413, reason, details);
  return refuse(reason === "project_deleted" ? 410 : 423, reason, details);
}

/** Who else edits a project of a team just now, or null. */
export async function findEditor({ query }: Queries, personId: string, id: string) {
  const [editor] = await query<{ person_id: string; until: Date }>(
    `select person_id, until from edit_locks join sign_ins on sign_ins.id = sign_in_id
     where project_id = $1 and until > now() and person_id <> $2 order by until desc limit 1`,
    [id, personId],
  );
  return editor ?? null;
}

/**
 * Locks a project that the person may change until the transaction ends. A text says why they can't. What doesn't
 * concern its contents, such as its name, may change while somebody else edits it.
 */
export async function lockForEdit(
  queries: Queries,
  personId: string,
  id: string,
  { besideOthers = false } = {},
): Promise<Project | EditRefusal> {
  const [project] = await queries.query<Project>("select * from projects where id = $1 for update", [id]);
  // Asked once the row is ours: a seat may have changed meanwhile.
  const [right] = await queries.query<{ may_edit: boolean; has_ended: boolean }>(
    "select may_edit, has_ended from project_rights where project_id = $1 and person_id = $2",
    [id, personId],
  );
  if (!project || !right) return "no_such_project";
  if (project.deleted_at) return "project_deleted";
  if (!right.may_edit) return right.has_ended ? "team_ended" : "viewer_seat";
  const isTaken = !besideOthers && project.team_id && (await findEditor(queries, personId, id));
  return isTaken ? "editing_elsewhere" : project;
}

/** What a team has counts for the team, so that nobody in it can keep the others from making projects. */
export async function findFull({ query }: Queries, personId: string): Promise<typeof FULL | null> {
  const [all] = await query<{ count: number }>(
    "select count(*) from projects where person_id = $1 and deleted_at is null",
    [personId],
  );
  return all!.count < LIMITS.projects ? null : FULL;
}

/** Locks it as `lockForEdit` does, and makes the project when there is none. */
export async function makeOrLock(
  queries: Queries,
  personId: string,
  first: { id: string; name: string; provenance: object },
  options?: { besideOthers: boolean },
): Promise<Project | EditRefusal | typeof FULL> {
  const known = await lockForEdit(queries, personId, first.id, options);
  if (known !== "no_such_project") return known;
  const full = await findFull(queries, personId);
  if (full) return full;
  await queries.query(
    "insert into projects (id, person_id, name, provenance) values ($1, $2, $3, $4::text::jsonb) on conflict do nothing",
    [first.id, personId, first.name || "Untitled", JSON.stringify(first.provenance)],
  );
  return lockForEdit(queries, personId, first.id, options);
}
