import type { Readable } from "node:stream";
import { readFile } from "../objects";
import type { Part, Service } from "../server";
import { noteMediaOfProject } from "./media";

/** The newest version of a project, for people whom something else than their account lets in. */
export interface ShownVersion {
  version: number;
  bytes: number;
  read(part: Part | null): Promise<Readable>;
}

export async function openNewestVersion(service: Service, id: string): Promise<ShownVersion | null> {
  const [found] = await service.db.query<{ version: number; bytes: number; file: string }>(
    `select project_versions.version, bytes, file from projects
     join project_versions on project_id = projects.id and project_versions.version = projects.version
     where projects.id = $1 and deleted_at is null`,
    [id],
  );
  if (!found) return null;
  const { version, bytes, file } = found;
  return { version, bytes, read: (part) => readFile(service, file, part) };
}

/** Those of the media that the newest version names, as far as whoever saved it could read them. */
export async function listShownMedia(service: Service, id: string, keys: readonly string[]) {
  await noteMediaOfProject(service, id);
  const found = await service.db.query<{ key: string }>(
    `select distinct key from project_media join projects on id = project_id
     where id = $1 and deleted_at is null and version > 0 and version between first_version and last_version
       and key in (select jsonb_array_elements_text($2::text::jsonb))`,
    [id, JSON.stringify(keys)],
  );
  return found.map(({ key }) => key);
}
