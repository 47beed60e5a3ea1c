import type { Queries } from "../db";
import { dropFiles } from "../objects";

/** For the team's owner, who sees when somebody was last here. */
export const noteMemberActive = ({ query }: Queries, personId: string): Promise<unknown> =>
  query(
    `update team_members set active_at = now()
     where person_id = $1 and (active_at is null or active_at < now() - interval '1 minute')`,
    [personId],
  );

/** Removes teams that nobody is in any more, with their projects. */
export async function removeEmptyTeams(queries: Queries): Promise<void> {
  const teams = await queries.query<{ id: string }>(
    `select id from teams where not exists (
       select from team_members where team_id = teams.id and person_id is not null)`,
  );
  for (const { id } of teams) {
    const files = await queries.query<{ file: string }>(
      `select file from project_versions join projects on projects.id = project_id where team_id = $1
       union all select thumb_file from projects where team_id = $1 and thumb_file is not null`,
      [id],
    );
    await queries.query("delete from teams where id = $1", [id]);
    await dropFiles(
      queries,
      files.map(({ file }) => file),
    );
  }
}
