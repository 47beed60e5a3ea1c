import { createHash, randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Readable } from "node:stream";
import type { Queries } from "../db";
import { type Part, Refusal, refuse, type Service } from "../server";
import { storeOf } from "./store";

/** The least that a file takes of its person's room, so that many tiny ones fill it, too. */
const BLOCK_BYTES = 4096;

export interface StoredFile {
  name: string;
  size: number;
  /** The same bytes have the same one. Null where nobody compares them. */
  digest: string | null;
}

const declaredSize = ({ headers }: IncomingMessage): number | null =>
  headers["content-length"] ? Number(headers["content-length"]) : null;

/** Stores a request's body, as `storeBytes` does. */
export const storeBody = (service: Service, request: IncomingMessage, personId: string, maxBytes: number) =>
  storeBytes(service, request, personId, maxBytes, declaredSize(request));

/** The same for what is never compared with other files: the digest takes longer than all else about a save. */
export const storeDocument = (
  service: Service,
  request: IncomingMessage,
  personId: string,
  maxBytes: number,
): Promise<StoredFile> => storePlainly(service, request, personId, maxBytes, declaredSize(request));

/**
 * Stores bytes, of which there are as many as declared; nobody's fill no room. Nothing names the file yet: `keepFile` does, in the transaction
 * that refers to it. Whatever ends the sender or this program in between leaves no more than a file that is removed
 * after a day.
 */
export async function storeBytes(
  service: Service,
  bytes: Readable,
  personId: string | null,
  maxBytes: number,
  declared: number | null,
): Promise<StoredFile & { digest: string }> {
  const digest = createHash("sha256");
  lookOn(bytes, (piece) => digest.update(piece));
  const file = await storePlainly(service, bytes, personId, maxBytes, declared);
  return { ...file, digest: digest.digest("hex") };
}

/** Sees the pieces on their way to whoever reads them later. A stream in between would take longer. */
const lookOn = (bytes: Readable, look: (piece: Buffer) => void) => bytes.pause().on("data", look);

async function storePlainly(
  { db, settings }: Service,
  bytes: Readable,
  personId: string | null,
  maxBytes: number,
  declared: number | null,
): Promise<StoredFile> {
  if ((declared ?? 0) > maxBytes) refuse(413, "too_large", { maxBytes });
  const name = randomBytes(16).toString("hex");
  await reserveRoom({ db, settings }, name, personId, declared ?? maxBytes);
  let size = 0;
  const ending = new AbortController();
  lookOn(bytes, (piece) => {
    if ((size += piece.length) > maxBytes) ending.abort(new Refusal(413, "too_large", { maxBytes }));
  });
  try {
    await storeOf(settings).write(name, bytes, ending.signal);
    if (declared === null) await resize(db, name, size);
  } catch (error) {
    await removeFile({ db, settings }, name);
    throw ending.signal.reason ?? error;
  }
  return { name, size, digest: null };
}

async function reserveRoom({ db, settings }: Service, name: string, personId: string | null, bytes: number) {
  const size = Math.max(bytes, BLOCK_BYTES);
  if (personId === null) {
    await db.query("insert into stored_files (name, size, room) values ($1, $2, $2)", [name, size]);
    return;
  }
  // The sum's row makes those wait for each other who would fill the room together.
  const [row] = await db.query(
    `with taken as (
       insert into rooms select $2::uuid, $3::bigint where $3::bigint <= $4::bigint
       on conflict (person_id) do update set used = rooms.used + excluded.used
         where rooms.used + excluded.used <= $4::bigint
       returning person_id
     )
     insert into stored_files (name, person_id, size, room)
     select $1, person_id, $5::bigint, $3::bigint from taken returning name`,
    [name, personId, size, settings.roomBytes, bytes],
  );
  if (!row) refuse(413, "quota_exceeded");
}

/** Whether so many bytes more fit into a person's room, for whoever would rather know before they are sent. */
export async function hasRoom({ db, settings }: Service, personId: string, bytes: number): Promise<boolean> {
  const [full] = await db.query("select from rooms where person_id = $1 and used + $2::bigint > $3::bigint", [
    personId,
    Math.max(bytes, BLOCK_BYTES),
    settings.roomBytes,
  ]);
  return !full && bytes <= settings.roomBytes;
}

/** Corrects what a file takes of its person's room. */
const resize = (queries: Queries, name: string, size: number) =>
  changeRoom(queries, [name], "size = $3::bigint, room = $2::bigint", [Math.max(size, BLOCK_BYTES), size]);

/** Gives back the room of files that nothing needs. */
const giveBack = (queries: Queries, names: readonly string[]) =>
  changeRoom(queries, names, "size = 0, room = 0, is_kept = false, changed_at = now()");

const changeRoom = (
  { query }: Queries,
  names: readonly string[],
  change: string,
  values: readonly unknown[] = [],
) =>
  query(
    `with old as (
       select name, room from stored_files
       where name in (select jsonb_array_elements_text($1::text::jsonb)) for update
     ), changed as (
       update stored_files set ${change} from old where stored_files.name = old.name
       returning person_id, stored_files.room - old.room as more
     )
     update rooms set used = used + more
     from (select person_id, sum(more) as more from changed group by person_id) as sums
     where rooms.person_id = sums.person_id`,
    [JSON.stringify(names), ...values],
  );

/**
 * Removes at once a file that nothing has referred to. Where the store can't do that now, the file goes later; the room
 * is free in any case.
 */
export async function removeFile(service: Service, name: string): Promise<void> {
  await giveBack(service.db, [name]);
  await removeBytes(service, name).catch((error) =>
    console.error(`A file that nothing needs stays for now: ${(error as Error).message}`),
  );
}

async function removeBytes({ db, settings }: Service, name: string): Promise<void> {
  await storeOf(settings).remove(name);
  await db.query("delete from stored_files where name = $1 and not is_kept", [name]);
}

/** Keeps a stored file from the transaction on that refers to it. */
export const keepFile = (queries: Queries, { name, digest }: StoredFile) =>
  queries.query("update stored_files set is_kept = true, digest = $2 where name = $1", [name, digest]);

/** The files are removed some time later. Nothing may refer to them any more. */
export async function dropFiles(queries: Queries, names: readonly string[]): Promise<void> {
  if (names.length > 0) await giveBack(queries, names);
}

/**
 * Of files that an object has just lost, those that another one still has. Where that is nobody's, they leave their
 * person's room.
 */
export async function leaveShared({ query }: Queries, names: readonly string[]): Promise<string[]> {
  const shared = await query<{ file: string; is_owned: boolean }>(
    `select file, bool_or(objects.person_id is not null) as is_owned from object_parts join objects using (key)
     where file in (select jsonb_array_elements_text($1::text::jsonb)) group by file`,
    [JSON.stringify(names)],
  );
  const left = shared.filter(({ is_owned }) => !is_owned).map(({ file }) => file);
  if (left.length > 0) {
    await query(
      `with old as (
         select name, person_id, room from stored_files
         where name in (select jsonb_array_elements_text($1::text::jsonb)) and person_id is not null for update
       ), changed as (
         update stored_files set person_id = null from old where stored_files.name = old.name
       )
       update rooms set used = used - less
       from (select person_id, sum(room) as less from old group by person_id) as sums
       where rooms.person_id = sums.person_id`,
      [JSON.stringify(left)],
    );
  }
  return shared.map(({ file }) => file);
}

export const readFile = ({ settings }: Service, name: string, part: Part | null): Promise<Readable> =>
  storeOf(settings).read(name, part);

const REMOVED_AT_ONCE = 8;

/** Removes files that nothing refers to. */
async function removeLooseFiles(service: Service): Promise<void> {
  const loose = await service.db.query<{ name: string }>(
    "select name from stored_files where not is_kept and changed_at < now() - interval '1 day' limit 10000",
  );
  const waiting = loose.values();
  const removeSome = async () => {
    for (const { name } of waiting) await removeBytes(service, name);
  };
  await Promise.all(Array.from({ length: REMOVED_AT_ONCE }, removeSome));
}

/**
 * Removes what people have stored who are gone, along with all files that nothing refers to. What their team needs stays.
 * What was being written when they went stays a day longer, or its bytes would come after their removal.
 */
export async function removeFilesOfNobody(service: Service): Promise<void> {
  await service.db.query(
    `update stored_files set is_kept = false, changed_at = 'epoch'
     where person_id is null and (is_kept or room = 0) and name not in (select file from store_mark)
       and not exists (select from object_parts where file = name)
       and not exists (select from project_versions where file = name)
       and not exists (select from projects where thumb_file = stored_files.name)`,
  );
  await removeLooseFiles(service);
}
