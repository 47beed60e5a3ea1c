import { randomBytes } from "node:crypto";
import { Readable } from "node:stream";
import { createGunzip, createGzip } from "node:zlib";
import type { Queries } from "../db";
import {
  copyForNobody,
  dropFiles,
  keepFile,
  keyOfNobody,
  readFile,
  type StoredFile,
  storeBytes,
} from "../objects";
import type { Service } from "../server";
import { KEY, KEY_LENGTH, noteMediaOfProject, peekAtText, readKeys } from "./media";
import { describeProject, type Project } from "./record";

/** A project's newest version as it can belong to nobody: with media of its own. */
export interface Snapshot {
  file: StoredFile;
  sha256: string;
  /** The keys of media that it names now, by those that the project names. */
  media: ReadonlyMap<string, string>;
  /** Keys of media that are gone, or that whoever saved it couldn't read. */
  missing: readonly string[];
}

/** Exchanges keys in a text that comes in pieces. Both kinds are as long, so that all else stays where it is. */
async function* exchangeKeys(text: AsyncIterable<Buffer>, fresh: ReadonlyMap<string, string>) {
  let rest = "";
  for await (const piece of text) {
    const known = (rest + piece.toString("latin1")).replace(KEY, (key) => fresh.get(key) ?? key);
    // What is cut off here comes whole with the next piece.
    rest = known.slice(-KEY_LENGTH);
    yield Buffer.from(known.slice(0, -KEY_LENGTH), "latin1");
  }
  yield Buffer.from(
    rest.replace(KEY, (key) => fresh.get(key) ?? key),
    "latin1",
  );
}

const NEWEST = `select file, sha256 from projects
  join project_versions on project_id = projects.id and project_versions.version = projects.version
  where projects.id = $1 and deleted_at is null`;

/** Copies what a project's newest version says, for nobody; null when it was never saved. */
export async function takeSnapshot(service: Service, id: string, maxBytes: number): Promise<Snapshot | null> {
  const { db } = service;
  await noteMediaOfProject(service, id);
  const [newest] = await db.query<{ file: string; sha256: string }>(NEWEST, [id]);
  if (!newest) return null;
  const named = await readKeys(await readFile(service, newest.file, null));
  const open = await db.query<{ key: string }>(
    `select distinct key from project_media join projects on id = project_id
     where id = $1 and version between first_version and last_version
       and key in (select jsonb_array_elements_text($2::text::jsonb))`,
    [id, JSON.stringify([...named])],
  );
  const media = new Map(open.map(({ key }) => [key, keyOfNobody(key)]));
  const { text, isPacked } = await peekAtText(await readFile(service, newest.file, null));
  const changed = Readable.from(exchangeKeys(isPacked ? text.pipe(createGunzip()) : text, media));
  const file = await storeBytes(
    service,
    isPacked ? changed.pipe(createGzip()) : changed,
    null,
    maxBytes,
    null,
  );
  return { file, sha256: newest.sha256, media, missing: [...named].filter((key) => !media.has(key)) };
}

const nameMedia = ({ query }: Queries, id: string, version: number, media: readonly string[]) =>
  query(
    `insert into project_media select $1, key, $2::int, $2::int from objects
     where key in (select jsonb_array_elements_text($3::text::jsonb))`,
    [id, version, JSON.stringify(media)],
  );

const addVersion = async (
  queries: Queries,
  id: string,
  version: number,
  { file, sha256 }: Pick<Snapshot, "file" | "sha256">,
  personId: string | null,
) => {
  await keepFile(queries, file);
  await queries.query(
    `insert into project_versions (project_id, version, file, bytes, sha256, person_id)
     values ($1, $2, $3, $4, $5, $6)`,
    [id, version, file.name, file.size, sha256, personId],
  );
};

/** Keeps a snapshot in nobody's project of that id, or in a new one, in the place of the one before. */
export async function keepSnapshot(queries: Queries, id: string | null, snapshot: Snapshot): Promise<string> {
  const kept = id ?? randomBytes(16).toString("base64url").slice(0, 21);
  await queries.query("insert into projects (id, name) values ($1, '') on conflict do nothing", [kept]);
  const old = await queries.query<{ file: string }>(
    "delete from project_versions where project_id = $1 returning file",
    [kept],
  );
  // Media that nothing names any more go by themselves.
  await queries.query("delete from project_media where project_id = $1 and first_version > 0", [kept]);
  await dropFiles(
    queries,
    old.map(({ file }) => file),
  );
  await addVersion(queries, kept, 1, snapshot, null);
  await copyForNobody(queries, snapshot.media);
  await nameMedia(queries, kept, 1, [...snapshot.media.values()]);
  await queries.query("update projects set version = 1, media_version = 1 where id = $1", [kept]);
  return kept;
}

/** Nobody's object that goes along with a snapshot, but into no project that begins with it. */
export const nameExtra = (queries: Queries, id: string, key: string) => nameMedia(queries, id, 0, [key]);

export async function dropSnapshot(queries: Queries, id: string): Promise<void> {
  const files = await queries.query<{ file: string }>(
    "delete from project_versions where project_id = $1 returning file",
    [id],
  );
  await queries.query("delete from projects where id = $1", [id]);
  await dropFiles(
    queries,
    files.map(({ file }) => file),
  );
}

/** Begins a person's project with a snapshot; null when they have one under that id. */
export async function beginWith(
  service: Service,
  personId: string,
  snapshotId: string,
  { id, name }: { id: string; name: string },
): Promise<ReturnType<typeof describeProject> | null> {
  const { db } = service;
  const [newest] = await db.query<{ file: string; sha256: string; bytes: number }>(
    NEWEST.replace("select file", "select bytes, file"),
    [snapshotId],
  );
  if (!newest) return null;
  const { bytes, sha256 } = newest;
  const file = await storeBytes(service, await readFile(service, newest.file, null), personId, bytes, bytes);
  return db.transaction(async (queries) => {
    const [made] = await queries.query<Project>(
      `insert into projects (id, person_id, name, version, media_version, doc_bytes, doc_sha256)
       values ($1, $2, $3, 1, 1, $4, $5) on conflict do nothing returning *`,
      [id, personId, name, bytes, sha256],
    );
    if (!made) return null;
    await addVersion(queries, id, 1, { file, sha256 }, personId);
    const media = await queries.query<{ key: string }>(
      "select key from project_media where project_id = $1",
      [snapshotId],
    );
    await nameMedia(
      queries,
      id,
      1,
      media.map(({ key }) => key),
    );
    return describeProject(made);
  });
}
