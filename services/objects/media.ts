import { randomUUID } from "node:crypto";
import { Readable } from "node:stream";
import { z } from "zod";
import type { Queries } from "../db";
import { isSigned, signText } from "../db/secrets";
import { type Call, openRoute, type Part, refuse, type Service, sendBytes } from "../server";
import { openBare } from "./bare";
import { dropFiles, keepFile, leaveShared, readFile, type StoredFile } from "./files";
import { mediaAddress } from "./uploads";

const HOUR_SECONDS = 60 * 60;

export interface StoredObject {
  key: string;
  /** Null when they have gone, and others need it. */
  person_id: string | null;
  type: string;
  size: number;
  /** Whether everybody gets it without what a camera has written beside the picture. */
  is_bare: boolean;
}

export async function findObject(queries: Queries, key: string): Promise<StoredObject | null> {
  const [found] = await queries.query<StoredObject>("select * from objects where key = $1", [key]);
  return found ?? null;
}

/** Makes an object of one stored file. */
export async function addObject(
  queries: Queries,
  { key, person_id, type }: Pick<StoredObject, "key" | "person_id" | "type">,
  file: StoredFile,
): Promise<void> {
  await keepFile(queries, file);
  await queries.query("insert into objects (key, person_id, type, size) values ($1, $2, $3, $4)", [
    key,
    person_id,
    type,
    file.size,
  ]);
  await queries.query("insert into object_parts values ($1, 0, $2, $3)", [key, file.size, file.name]);
}

/** Null where some are unknown: the database takes two lists of unknown ones for the same. */
const digestsOf = (key: string) =>
  `(select array_agg(digest order by start) from object_parts join stored_files on name = file where key = ${key}
    having count(digest) = count(*))`;

/** Which of the others has the same bytes as an object, as far as they came in the same parts. */
export async function findSameObject(
  { query }: Queries,
  key: string,
  others: readonly string[],
): Promise<string | undefined> {
  if (others.length === 0) return undefined;
  const [same] = await query<{ other: string }>(
    `select other from jsonb_array_elements_text($2::text::jsonb) as others (other)
     where ${digestsOf("other")} = ${digestsOf("$1")} limit 1`,
    [key, JSON.stringify(others)],
  );
  return same?.other;
}

/** An object's bytes, from all the files in which they lie. */
export async function readObject(
  service: Service,
  { key, size }: StoredObject,
  wanted: Part | null,
): Promise<Readable> {
  const { start, end } = wanted ?? { start: 0, end: size - 1 };
  const parts = await service.db.query<{ start: number; size: number; file: string }>(
    "select start, size, file from object_parts where key = $1 and start <= $3 and start + size > $2 order by start",
    [key, start, end],
  );
  const open = (part: (typeof parts)[number]) =>
    readFile(service, part.file, {
      start: Math.max(0, start - part.start),
      end: Math.min(part.size - 1, end - part.start),
    });
  if (parts.length === 1) return open(parts[0]!);
  return Readable.from(
    (async function* () {
      for (const part of parts) yield* await open(part);
    })(),
  );
}

/** What a browser could run as a page or program of this origin. Pictures of that kind are shown, but run nothing. */
const CAN_RUN = /html|xml|script|wasm/i;
/** All else that browsers open by themselves could look like a page of this origin. */
const IS_MEDIA = /^(image|video|audio)\//;

/** A request that gets a file for an answer. */
export type Answering = Service & Pick<Call<unknown, unknown, unknown>, "request" | "response">;

/**
 * Sends a stored file so that nothing in it ever runs as a page of this origin. Strangers get it bare: they must not learn
 * from it where somebody lives.
 */
export async function sendObject(
  service: Answering,
  object: StoredObject,
  { isBare = object.is_bare } = {},
): Promise<void> {
  const { type } = object;
  const read = isBare ? await openBare(service, object) : null;
  const canRun = CAN_RUN.test(type);
  await sendBytes(
    service.request,
    service.response,
    object.size,
    (part) => (read ? read(part) : readObject(service, object, part)),
    {
      "Content-Type": canRun && !type.startsWith("image/") ? "application/octet-stream" : type,
      ...((canRun || !IS_MEDIA.test(type)) && { "Content-Disposition": "attachment" }),
      "Content-Security-Policy": "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
      // A key's bytes never change.
      "Cache-Control": "private, max-age=3600, immutable",
    },
  );
}

/** With `small`, the picture by which lists show a file is sent in its place. */
export const mediaSize = z.object({ small: z.literal("true").optional() });

/** Sends a file to who may read it. One without a small picture answers nothing: that is no failure. */
export async function sendMedia(
  service: Answering & { query: z.infer<typeof mediaSize> },
  object: StoredObject,
  options?: { isBare: boolean },
): Promise<void> {
  if (!service.query.small) return sendObject(service, object, options);
  const [picture] = await service.db.query<StoredObject>(
    "select objects.* from library_rows join objects on objects.key = thumb_key where path = $1",
    [object.key],
  );
  if (picture) await sendObject(service, picture, options);
}

/** The same address for up to one span, so that browsers find what they have; good for one to two spans. */
export async function signMedia(
  db: Service["db"],
  origin: string,
  key: string,
  spanSeconds = HOUR_SECONDS,
): Promise<string> {
  const exp = (Math.floor(Date.now() / 1000 / spanSeconds) + 2) * spanSeconds;
  return `${mediaAddress(origin, key)}?exp=${exp}&signature=${await signText(db, "media", `${exp} ${key}`)}`;
}

/** Deletes objects with their bytes, but for those that another object has as well. */
export async function removeObjects(queries: Queries, keys: readonly string[]): Promise<void> {
  const list = JSON.stringify(keys);
  const parts = await queries.query<{ file: string }>(
    "delete from object_parts where key in (select jsonb_array_elements_text($1::text::jsonb)) returning file",
    [list],
  );
  await queries.query(
    "delete from objects where key in (select jsonb_array_elements_text($1::text::jsonb))",
    [list],
  );
  const files = parts.map(({ file }) => file);
  const needed = new Set(await leaveShared(queries, files));
  await dropFiles(
    queries,
    files.filter((file) => !needed.has(file)),
  );
}

const NOBODY = "00000000-0000-0000-0000-000000000000";

/** For a copy that belongs to nobody: another key of the same length. */
export const keyOfNobody = (key: string): string =>
  key.replace(/^users\/[^/]+\/[\da-f]{32}/, `users/${NOBODY}/${randomUUID().replaceAll("-", "")}`);

/**
 * Gives nobody objects with the same bytes as others, under new keys by the old ones. They take no room, and stay as
 * long as a project names them.
 */
export async function copyForNobody({ query }: Queries, keys: ReadonlyMap<string, string>): Promise<void> {
  const list = JSON.stringify([...keys].map(([old, fresh]) => ({ old, fresh })));
  const LIST = "jsonb_to_recordset($1::text::jsonb) as list (old text, fresh text)";
  // Whoever deletes one of them just now waits, and then finds that its bytes are needed.
  await query(
    `insert into objects (key, person_id, type, size, is_bare)
     select fresh, null, type, size, true from ${LIST} join objects on key = old for share of objects`,
    [list],
  );
  await query(
    `insert into object_parts select fresh, start, size, file from ${LIST} join object_parts on key = old`,
    [list],
  );
}

const readMedia = openRoute(
  "GET /v1/media/*key",
  {
    query: mediaSize.extend({ exp: z.coerce.number().default(0), signature: z.string().default("") }),
  },
  async (call) => {
    const { exp, signature } = call.query;
    const key = call.path.key!;
    const isOpen = exp * 1000 > Date.now() && (await isSigned(call.db, "media", `${exp} ${key}`, signature));
    const object = isOpen ? await findObject(call.db, key) : null;
    await sendMedia(call, object ?? refuse(403, "signature_required"));
  },
);

/** Files that were given along for a generation stay as long as it does, so that it can be made again. */
export async function removeOldReferences({ db }: Service): Promise<void> {
  const old = await db.query<{ key: string }>(
    `select key from objects where key like 'uploads/%' and created_at < now() - interval '1 day'
       and not exists (select from generation_references where generation_references.key = objects.key)
     limit 10000`,
  );
  await db.transaction((queries) =>
    removeObjects(
      queries,
      old.map(({ key }) => key),
    ),
  );
}

/** References for generations: nobody can guess their names. */
const readReference = openRoute("GET /v1/file/*key", {}, async (call) => {
  const key = call.path.key!;
  const object = /^(uploads|generations)\//.test(key) ? await findObject(call.db, key) : null;
  await sendObject(call, object ?? refuse(404, "no_such_file"));
});

export const mediaRoutes = [readMedia, readReference];
