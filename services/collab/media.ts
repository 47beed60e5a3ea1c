import * as contract from "@contracts/projects";
import { lockForEdit, refuseEdit } from "../projects";
import { route } from "../server";

/**
 * Lets everybody who can open a project read files of the caller's that were put into it a moment ago. The next save
 * names them, and gives the same right.
 */
export const shareMedia = route(contract.shareTeamMedia, async ({ db, person, body }) => {
  const outcome = await db.transaction(async (queries) => {
    const project = await lockForEdit(queries, person.id, body.id, { besideOthers: true });
    if (typeof project === "string") return project;
    const list = JSON.stringify(body.keys);
    await queries.query(
      `insert into project_media select $1, key, $2::int, $2::int from objects
         where person_id = $3 and key in (select jsonb_array_elements_text($4::text::jsonb))
           and key not in (select key from project_media where project_id = $1 and last_version >= $2::int)`,
      [body.id, project.version, person.id, list],
    );
    return queries.query<{ key: string }>(
      `select distinct key from project_media
         where project_id = $1 and key in (select jsonb_array_elements_text($2::text::jsonb))`,
      [body.id, list],
    );
  });
  if (typeof outcome === "string") return refuseEdit(outcome);
  return { shared: outcome.map(({ key }) => key) };
});
