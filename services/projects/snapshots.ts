import { randomBytes } from "node:crypto";
import { pipeline, Readable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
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
import { Allowances, LIMITS, refuse, type Service, Turns } from "../server";
import { KEY, KEY_LENGTH, peekAtText, readKeys, type StoredDocument } from "./keys";
import { noteMediaOfProject } from "./media";
import { describeProject, findFull, type Project, refuseEdit } from "./record";

/** As it stands in documents. */
const PROJECT_ID = /(?<=")[\w-]{21}(?=")/;

/** A project's newest version as it can belong to nobody: with media of its own. */
export interface Snapshot {
  file: StoredFile;
  sha256: string;
  /** The keys of media that it names now, by those that the project names. */
  media: ReadonlyMap<string, string>;
  /** Keys of media that are gone, or that whoever saved it couldn't read. */
  missing: readonly string[];
}

/**
 * A stored document in which each of the names has become another one. Both are as long, and so is all else where it was.
 */
async function exchangeNames(body: Readable, fresh: ReadonlyMap<string, string>): Promise<Readable> {
  const names = new RegExp(`${KEY.source}|${PROJECT_ID.source}`, "g");
  const exchange = (text: string) => text.replace(names, (name) => fresh.get(name) ?? name);
  async function* exchanged(text: AsyncIterable<Buffer>) {
    let rest = "";
    for await (const piece of text) {
      // What is cut off here comes whole with the next piece.
      const known = exchange(rest + piece.toString("latin1"));
      rest = known.slice(-KEY_LENGTH);
      yield Buffer.from(known.slice(0, -KEY_LENGTH), "latin1");
    }
    yield Buffer.from(exchange(rest), "latin1");
  }
  const { text, isPacked } = await peekAtText(body);
  if (!isPacked) return Readable.from(exchanged(text));
  // What fails on the way ends the last one, too: whoever reads it hears of that.
  return pipeline(text, createGunzip(), exchanged, createGzip(), () => {});
}

/** Stores a copy of a stored document with other names in it. */
async function storeCopy(
  service: Service,
  file: string,
  fresh: ReadonlyMap<string, string>,
  personId: string | null,
  maxBytes: number,
): Promise<StoredFile> {
  const body = await readFile(service, file, null);
  try {
    return await storeBytes(service, await exchangeNames(body, fresh), personId, maxBytes, null);
  } finally {
    // Where there is no room for the copy, nobody has read it to its end.
    body.destroy();
  }
}

/** Room for what packing adds to the shortest texts. */
const SPARE_BYTES = 4096;

const NEWEST = `select file, bytes, sha256 from projects
  join project_versions on project_id = projects.id and project_versions.version = projects.version
  where projects.id = $1 and deleted_at is null`;

/** For a project of nobody. */
export const newSnapshotId = (): string => randomBytes(16).toString("base64url").slice(0, 21);

/** Copies what a project's newest version says to nobody's project of that id; null when it was never saved. */
export async function takeSnapshot(
  service: Service,
  id: string,
  snapshotId: string,
  maxBytes: number,
): Promise<Snapshot | null> {
  const { db } = service;
  await noteMediaOfProject(service, id);
  const [newest] = await db.query<StoredDocument & { sha256: string }>(NEWEST, [id]);
  if (!newest) return null;
  const named = await readKeys(service, newest);
  const open = await db.query<{ key: string }>(
    `select distinct key from project_media join projects on id = project_id
     where id = $1 and version between first_version and last_version
       and key in (select jsonb_array_elements_text($2::text::jsonb))`,
    [id, JSON.stringify(named)],
  );
  const media = new Map(open.map(({ key }) => [key, keyOfNobody(key)]));
  const names = new Map([...media, [id, snapshotId]]);
  const file = await storeCopy(service, newest.file, names, null, maxBytes);
  return { file, sha256: newest.sha256, media, missing: named.filter((key) => !media.has(key)) };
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

/** Keeps a snapshot in nobody's project, in the place of the one before. */
export async function keepSnapshot(queries: Queries, id: string, snapshot: Snapshot): Promise<void> {
  await queries.query("insert into projects (id, name) values ($1, '') on conflict do nothing", [id]);
  const old = await queries.query<{ file: string }>(
    "delete from project_versions where project_id = $1 returning file",
    [id],
  );
  // Media that nothing names any more go by themselves.
  await queries.query("delete from project_media where project_id = $1 and first_version > 0", [id]);
  await dropFiles(
    queries,
    old.map(({ file }) => file),
  );
  await addVersion(queries, id, 1, snapshot, null);
  await copyForNobody(queries, snapshot.media);
  await nameMedia(queries, id, 1, [...snapshot.media.values()]);
  await queries.query("update projects set version = 1, media_version = 1 where id = $1", [id]);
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

const begun = new Allowances(LIMITS.begun);
const beginning = new Turns({ atOnce: 2, forOne: 1, waiting: 10 });

/** Copies a document for somebody in their turn. Whoever has begun with too many has to wait, or to come later. */
const copyInTurn = (personId: string, bytes: number, copy: () => Promise<StoredFile>): Promise<StoredFile> =>
  beginning.take(async () => {
    const waitMs = begun.take(personId, 0);
    if (waitMs > LIMITS.requests.longestWaitMs) {
      refuse(429, "too_many_requests", { message: "That was too much at once. Try again in a moment." });
    }
    if (waitMs > 0) await wait(waitMs);
    begun.take(personId, bytes);
    return copy();
  }, personId);

/** Begins a person's project with a snapshot; null when they have one under that id. */
export async function beginWith(
  service: Service,
  personId: string,
  snapshotId: string,
  { id, name }: { id: string; name: string },
): Promise<ReturnType<typeof describeProject> | null> {
  const { db } = service;
  const [newest] = await db.query<StoredDocument & { sha256: string }>(NEWEST, [snapshotId]);
  if (!newest) return null;
  const full = await findFull(db, personId);
  if (full) refuseEdit(full);
  const { bytes, sha256 } = newest;
  // Packed anew, it may become a little longer.
  const maxBytes = bytes * 2 + SPARE_BYTES;
  const file = await copyInTurn(personId, bytes, () =>
    storeCopy(service, newest.file, new Map([[snapshotId, id]]), personId, maxBytes),
  );
  return db.transaction(async (queries) => {
    const [made] = await queries.query<Project>(
      `insert into projects (id, person_id, name, version, media_version, doc_bytes, doc_sha256)
       values ($1, $2, $3, 1, 1, $4, $5) on conflict do nothing returning *`,
      [id, personId, name, file.size, sha256],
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
