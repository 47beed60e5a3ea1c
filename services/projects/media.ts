import type { Queries } from "../db";
import { removeObjects } from "../objects";
import { type Service, whenIdle } from "../server";
import { KEY, readKeys } from "./keys";

/** How many keys a statement gets: everybody waits for each. */
const KEYS_AT_ONCE = 1000;

function* portionsOf(keys: readonly string[]): Generator<string> {
  for (let at = 0; at < keys.length; at += KEYS_AT_ONCE)
    yield JSON.stringify(keys.slice(at, at + KEYS_AT_ONCE));
}

/** Those of the names in a document that stand for something: anybody can make up thousands. */
export async function findKept({ query }: Queries, named: readonly string[]): Promise<string[]> {
  const kept: string[] = [];
  for (const list of portionsOf(named)) {
    const found = await query<{ key: string }>(
      "select key from objects where key in (select jsonb_array_elements_text($1::text::jsonb))",
      [list],
    );
    for (const { key } of found) kept.push(key);
  }
  return kept;
}

/**
 * Whether somebody may read an object: their own, and all that a project needs which they can open. `person` is a place
 * in the statement, such as "$1".
 */
const mayRead = (person: string) => `(objects.person_id = ${person} or exists (
  select from project_media named join project_rights rights on rights.project_id = named.project_id
  where named.key = objects.key and rights.person_id = ${person} and not is_deleted))`;

/**
 * Writes down what one version names, unless another copy of the program has. Versions come in their order. Whoever ends
 * half-way leaves what the next one finds done.
 */
async function noteVersion({ db }: Service, id: string, version: number, keys: readonly string[]) {
  for (const list of portionsOf(keys)) {
    const isNew = await db.transaction(async ({ query }) => {
      const [project] = await query<{ media_version: number }>(
        "select media_version from projects where id = $1 and media_version < $2 for update",
        [id, version],
      );
      if (!project) return false;
      await query(
        `update project_media set last_version = $2 where project_id = $1 and last_version = $3
           and key in (select jsonb_array_elements_text($4::text::jsonb))`,
        [id, version, project.media_version, list],
      );
      // Whoever guesses the key of somebody else's film must not get a right to it by naming it.
      await query(
        `insert into project_media select $1, objects.key, $2::int, $2::int
         from objects join project_versions saved on saved.project_id = $1 and saved.version = $2::int
         where objects.key in (select jsonb_array_elements_text($3::text::jsonb)) and ${mayRead("saved.person_id")}
           and objects.key not in (select key from project_media where project_id = $1 and last_version = $2::int)`,
        [id, version, list],
      );
      return true;
    });
    if (!isNew) return;
  }
  await db.query("update projects set media_version = $2 where id = $1 and media_version < $2", [
    id,
    version,
  ]);
}

function groupBy<T>(list: readonly T[], keyOf: (item: T) => string): Map<string, T[]> {
  const groups = new Map<string, T[]>();
  for (const item of list) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}

const READ_AT_ONCE = 4;

interface Noted {
  /** How many versions hadn't been read. */
  found: number;
  /** Why some couldn't be, by project. */
  failures: ReadonlyMap<string, unknown>;
}

/**
 * Writes down what all versions of the projects name that `condition` picks and that hasn't been read yet, in the order
 * in which they were saved: a copy's right to the media of others rests on what it was made from. `isAlone` tells that
 * this may not be among them.
 */
async function noteNewVersions(
  service: Service,
  condition: string,
  value: string,
  isAlone = false,
): Promise<Noted> {
  const versions = await service.db.query<{
    id: string;
    version: number;
    file: string;
    bytes: number;
    person_id: string | null;
  }>(
    `select projects.id, saved.version, file, bytes, saved.person_id from projects
     join project_versions saved on project_id = projects.id and saved.version > media_version
     where media_version < projects.version and ${condition}
     -- Clocks may go back; a project's versions come in their order even so.
     order by max(saved.created_at) over (partition by projects.id order by saved.version), saved.version`,
    [value],
  );
  const failures = new Map<string, unknown>();
  for (let at = 0; at < versions.length; at += READ_AT_ONCE) {
    const some = versions.slice(at, at + READ_AT_ONCE);
    const read = await Promise.allSettled(
      some.map(async (document) => findKept(service.db, await readKeys(service, document))),
    );
    for (const [i, { id, version, person_id: saver }] of some.entries()) {
      const keys = read[i]!;
      if (keys.status === "rejected") failures.set(id, keys.reason);
      if (keys.status === "rejected" || failures.has(id)) continue;
      if (isAlone && saver && (await namesUnreadable(service.db, saver, keys.value)))
        await noteOpenMedia(service, saver);
      await noteVersion(service, id, version, keys.value);
    }
  }
  return { found: versions.length, failures };
}

async function namesUnreadable({ query }: Queries, personId: string, keys: readonly string[]) {
  for (const list of portionsOf(keys)) {
    const found = await query(
      `select from objects where key in (select jsonb_array_elements_text($2::text::jsonb)) and not ${mayRead("$1")}
       limit 1`,
      [personId, list],
    );
    if (found.length > 0) return true;
  }
  return false;
}

export async function noteMediaOfProject(service: Service, id: string): Promise<void> {
  const { failures } = await noteNewVersions(service, "projects.id = $1", id, true);
  if (failures.has(id)) throw failures.get(id);
}

/** Projects that a person can open. */
const OPEN_TO = `exists (select from project_rights rights
  where rights.project_id = projects.id and rights.person_id::text = $1 and not is_deleted)`;

/** A teammate may have saved a moment ago. What can't be read just now is asked for again. */
const noteOpenMedia = (service: Service, personId: string): Promise<unknown> =>
  noteNewVersions(service, OPEN_TO, personId).catch(() => {});

/**
 * The same for all projects that may name what a person has: theirs, their team's, the copies that others in it have
 * made, and what has held their media before. Comes before anybody's right to a project ends, since a copy that was
 * saved a moment ago may rest on it.
 */
export async function noteMediaAround(service: Service, personId: string): Promise<void> {
  const note = async () => {
    const { found, failures } = await noteNewVersions(
      service,
      `projects.deleted_at is null and (${OPEN_TO}
         or projects.person_id in (
           select others.person_id from team_members own join team_members others on others.team_id = own.team_id
           where own.person_id::text = $1)
         or exists (select from project_media join objects using (key)
           where project_media.project_id = projects.id and objects.person_id::text = $1))`,
      personId,
    );
    for (const failure of failures.values()) throw failure;
    return found > 0;
  };
  // Reading may last for seconds, in which more is saved.
  if (await note()) await note();
}

/** So long it may wait for a moment in which nobody asks for anything. */
const NOTED_WITHIN_MS = 30_000;

/** Projects that somebody has saved, and when it is their turn at the latest. */
const waiting = new Map<string, { on: Service; latest: number }>();
let isNoting = false;

/**
 * The same once nobody waits for an answer, one project at a time: reading what was saved takes several times as long as
 * saving it. Whoever asks for a project's media before, or after this program was ended, reads what is missing.
 */
export async function noteMediaSoon(service: Service, id: string): Promise<void> {
  if (!waiting.has(id)) waiting.set(id, { on: service, latest: performance.now() + NOTED_WITHIN_MS });
  if (isNoting) return;
  isNoting = true;
  for (const [next, { on, latest }] of waiting) {
    await whenIdle(latest);
    waiting.delete(next);
    await noteMediaOfProject(on, next).catch(() => {});
  }
  isNoting = false;
}

/** Notes what a copy names that is on some device alone. Answers those media that the account doesn't have. */
export async function noteUnsavedMedia(
  service: Service,
  personId: string,
  id: string,
  keys: readonly string[],
): Promise<string[]> {
  const list = JSON.stringify(keys);
  const note = async () => {
    await service.db.query(
      `insert into project_media select id, objects.key, 0, 0 from projects, objects
       where id = $1 and version = 0 and projects.person_id = $2 and ${mayRead("$2")}
         and objects.key in (select jsonb_array_elements_text($3::text::jsonb))
       on conflict do nothing`,
      [id, personId, list],
    );
    const missing = await service.db.query<{ key: string }>(
      `select key from jsonb_array_elements_text($2::text::jsonb) as asked (key)
       where not exists (select from objects where objects.key = asked.key and ${mayRead("$1")})`,
      [personId, list],
    );
    return missing.map(({ key }) => key);
  };
  const missing = await note();
  if (missing.length === 0) return missing;
  await noteOpenMedia(service, personId);
  return note();
}

/** Those of the media that the person may read. */
export async function listReadable(
  service: Service,
  personId: string,
  keys: readonly string[],
): Promise<string[]> {
  const find = async () => {
    const found = await service.db.query<{ key: string }>(
      `select key from objects where key in (select jsonb_array_elements_text($2::text::jsonb)) and ${mayRead("$1")}`,
      [personId, JSON.stringify(keys)],
    );
    return found.map(({ key }) => key);
  };
  const known = await find();
  if (known.length === new Set(keys).size) return known;
  await noteOpenMedia(service, personId);
  return find();
}

export interface MediaUser {
  id: string;
  name: string;
}

/** The media that a person's own settings name, such as the picture behind a look for recordings. */
async function mediaOfPreferences({ query }: Queries, personId: string): Promise<Set<string>> {
  const [found] = await query<{ record: string }>(
    "select record::text as record from preferences where person_id = $1",
    [personId],
  );
  return new Set(found?.record.match(KEY));
}

/**
 * What needs each of a person's media: the looks that they saved, and projects, also those of other people, in their
 * newest version, in an older one that is kept (for its name, for going back, for a device that builds on it), or in a
 * copy that some device has yet to save. Media that are missing in the answer are needed by none. Rejects when a version
 * can't be read: its media would look unused.
 */
export async function mediaUsedByProjects(
  service: Service,
  personId: string,
  keys: readonly string[],
): Promise<Map<string, MediaUser[]>> {
  if (keys.length === 0) return new Map();
  await noteMediaAround(service, personId);
  const uses = await service.db.query<MediaUser & { key: string }>(
    `select distinct key, id, case when exists (
         select from project_rights where project_rights.project_id = id and project_rights.person_id = $2
       ) then name else 'Somebody else’s project' end as name
     from project_media join projects on id = project_id
     where key in (select jsonb_array_elements_text($1::text::jsonb)) and deleted_at is null
       and ((first_version = 0 and projects.version = 0) or exists (
         select from project_versions where project_versions.project_id = id
           and project_versions.version between first_version and last_version))
     order by name, id`,
    [JSON.stringify(keys), personId],
  );
  const named = await mediaOfPreferences(service.db, personId);
  const ofLooks = keys
    .filter((key) => named.has(key))
    .map((key) => ({ key, id: "looks", name: "Saved looks" }));
  return groupBy([...uses, ...ofLooks], ({ key }) => key);
}

/** What deleted projects named, by project, until somebody has looked after it. */
export async function mediaOfDeletedProjects(
  { query }: Queries,
  personId: string,
): Promise<Map<string, string[]>> {
  const rows = await query<{ id: string; key: string }>(
    `select distinct id, key from project_media join projects on id = project_id
     where person_id = $1 and deleted_at is not null`,
    [personId],
  );
  return new Map([...groupBy(rows, ({ id }) => id)].map(([id, uses]) => [id, uses.map(({ key }) => key)]));
}

/** People whose deleted projects named media that nobody has looked after yet. */
export const peopleWithDeletedMedia = ({ query }: Queries) =>
  query<{ person_id: string }>(
    `select distinct person_id from projects
     where deleted_at is not null and person_id is not null
       and exists (select from project_media where project_id = id)`,
  );

export const forgetDeletedMedia = ({ query }: Queries, id: string) =>
  query(
    "delete from project_media using projects where id = project_id and id = $1 and deleted_at is not null",
    [id],
  );

/** Reads what is new in all projects, such as those that were saved before anybody noted their media. */
export async function noteAllMedia(service: Service): Promise<void> {
  const projects = await service.db.query<{ id: string }>(
    "select id from projects where deleted_at is null and media_version < version",
  );
  for (const { id } of projects) {
    await noteMediaOfProject(service, id).catch((error) =>
      console.error(`The media of project ${id} could not be noted:`, error),
    );
  }
}

/** Removes the media of people who are gone, but for those that a project needs. */
export async function removeMediaOfNobody(queries: Queries): Promise<void> {
  const loose = await queries.query<{ key: string }>(
    // References for assistants and the posters of templates belong to all who work there.
    `select key from objects where person_id is null and key not like 'taste/%' and key not like 'presets/%'
       and not exists (select from project_media where project_media.key = objects.key)`,
  );
  if (loose.length === 0) return;
  await removeObjects(
    queries,
    loose.map(({ key }) => key),
  );
}
