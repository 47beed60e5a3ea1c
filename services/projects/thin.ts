import type { Database } from "../db";
import { dropFiles } from "../objects";

const PROJECTS_AT_ONCE = 100;

/** The time of which only the newest version stays. */
const SPAN = `case
  when created_at > now() - interval '1 hour' then 'version ' || version
  when created_at > now() - interval '1 day' then 'hour ' || date_trunc('hour', created_at, 'UTC')
  when created_at > now() - interval '1 month' then 'day ' || date_trunc('day', created_at, 'UTC')
  else 'month ' || date_trunc('month', created_at, 'UTC') end`;

/** A project that rested for so long has lost all that it will lose. */
const RESTING = "interval '62 days'";

/**
 * Removes older versions, the more the older they are. Those stay that somebody went back to, the newest one from which the
 * project's room can go on, and those that a device's copy builds on, unless that device hasn't been heard of for a year.
 */
export async function thinVersions(db: Database): Promise<void> {
  const [{ now } = { now: new Date() }] = await db.query<{ now: Date }>("select now()");
  for (;;) {
    const count = await db.transaction(async (queries) => {
      const projects = await queries.query<{ id: string }>(
        `update projects set thinned_at = $1 where id in (
           select id from projects where deleted_at is null and version > 1
             and (thinned_at is null or (thinned_at < $1 and updated_at > thinned_at - ${RESTING}))
           order by id limit ${PROJECTS_AT_ONCE} for update skip locked
         ) returning id`,
        [now],
      );
      const ids = JSON.stringify(projects.map(({ id }) => id));
      const gone = await queries.query<{ file: string }>(
        `with places as (
           select project_id, version, row_number() over (
             partition by project_id, ${SPAN} order by version desc
           ) as place, max(version) filter (where room_seq is not null) over (partition by project_id) as base
           from project_versions where project_id in (select jsonb_array_elements_text($1::text::jsonb))
         )
         delete from project_versions old using places
         where old.project_id = places.project_id and old.version = places.version and place > 1 and not is_kept
           and old.version is distinct from base
           and not exists (select from device_copies copy where copy.project_id = old.project_id
             and copy.version = old.version and told_at > now() - interval '1 year')
         returning file`,
        [ids],
      );
      await queries.query(
        `delete from project_media using projects
         where id = project_id and id in (select jsonb_array_elements_text($1::text::jsonb))
           and last_version < media_version and not exists (
             select from project_versions where project_versions.project_id = id
               and project_versions.version between first_version and last_version)`,
        [ids],
      );
      await dropFiles(
        queries,
        gone.map(({ file }) => file),
      );
      return projects.length;
    });
    if (count < PROJECTS_AT_ONCE) return;
  }
}
