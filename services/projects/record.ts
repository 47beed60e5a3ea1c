import { z } from "zod";
import type { Queries } from "../db";
import { refuse } from "../server";

export const projectId = z.string().regex(/^[\w-]{21}$/);

export interface Project {
  id: string;
  person_id: string;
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
  version: project.version,
  doc_bytes: project.doc_bytes,
  doc_sha256: project.doc_sha256,
  provisional_since: project.provisional_since,
  team_id: null,
  thumb_at: project.thumb_at,
  source_project_id: provenance.source_project_id ?? null,
  source_mode_key: provenance.source_mode_key ?? null,
});

/** A project that the person may open, or null; other people's are no different from none. */
export async function findOpen(queries: Queries, personId: string, id: string): Promise<Project | null> {
  const [project] = await queries.query<Project>(
    "select * from projects where id = $1 and person_id = $2 and deleted_at is null",
    [id, personId],
  );
  return project ?? null;
}

export const noProject = (): never =>
  refuse(404, "no_such_project", { message: "There is no such project." });

/**
 * Locks a project that the person may change until the transaction ends, and makes it when there is none. A text says
 * why it can't be had.
 */
export async function lockForEdit(
  { query }: Queries,
  personId: string,
  first: { id: string; name: string; provenance: object },
): Promise<Project | "no_such_project" | "project_deleted"> {
  await query(
    "insert into projects (id, person_id, name, provenance) values ($1, $2, $3, $4::text::jsonb) on conflict do nothing",
    [first.id, personId, first.name || "Untitled", JSON.stringify(first.provenance)],
  );
  const [project] = await query<Project>("select * from projects where id = $1 for update", [first.id]);
  if (project?.person_id !== personId) return "no_such_project";
  return project.deleted_at ? "project_deleted" : project;
}
