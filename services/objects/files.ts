import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { Readable } from "node:stream";
import type { Queries } from "../db";
import { type Part, refuse, type Service } from "../server";
import { storeOf } from "./store";

export interface StoredFile {
  name: string;
  size: number;
}

/**
 * Stores a request's body. Nothing names the file yet: `keepFile` does, in the transaction that refers to it. Whatever
 * ends the request or this program in between leaves no more than a file that is removed after a day.
 */
export async function storeBody(
  { db, settings }: Service,
  request: IncomingMessage,
  personId: string,
  maxBytes: number,
): Promise<StoredFile> {
  const declared = request.headers["content-length"] ? Number(request.headers["content-length"]) : null;
  const tooLarge = (): never => refuse(413, "too_large", { maxBytes });
  if ((declared ?? 0) > maxBytes) tooLarge();
  const name = randomBytes(16).toString("hex");
  const [row] = await db.query(
    `insert into stored_files (name, person_id, size) select $1, $2::uuid, $3::bigint
     where (select coalesce(sum(size), 0) from stored_files where person_id = $2::uuid) + $3::bigint <= $4
     returning name`,
    [name, personId, declared ?? maxBytes, settings.roomBytes],
  );
  if (!row) refuse(413, "quota_exceeded");
  let size = 0;
  async function* counted() {
    for await (const piece of request) {
      if ((size += piece.length) > maxBytes) tooLarge();
      yield piece;
    }
  }
  try {
    // The listener has checked a declared size, so only an undeclared one is counted here.
    await storeOf(settings).write(name, declared === null ? Readable.from(counted()) : request);
  } catch (error) {
    await removeFile({ db, settings }, name);
    throw error;
  }
  return { name, size: declared ?? size };
}

/** Removes at once a file that nothing has referred to. */
export async function removeFile({ db, settings }: Service, name: string): Promise<void> {
  await storeOf(settings).remove(name);
  await db.query("delete from stored_files where name = $1 and not is_kept", [name]);
}

/** Keeps a stored file from the transaction on that refers to it. */
export const keepFile = (queries: Queries, { name, size }: StoredFile) =>
  queries.query("update stored_files set is_kept = true, size = $2 where name = $1", [name, size]);

/** The files are removed some time later. Nothing may refer to them any more. */
export async function dropFiles(queries: Queries, names: readonly string[]): Promise<void> {
  await queries.query(
    `update stored_files set is_kept = false, size = 0, changed_at = now()
     where name in (select jsonb_array_elements_text($1::text::jsonb))`,
    [JSON.stringify(names)],
  );
}

export const readFile = ({ settings }: Service, name: string, part: Part | null): Promise<Readable> =>
  storeOf(settings).read(name, part);

/** Removes files that nothing refers to. */
export async function removeLooseFiles(service: Service): Promise<void> {
  const loose = await service.db.query<{ name: string }>(
    "select name from stored_files where not is_kept and changed_at < now() - interval '1 day' limit 10000",
  );
  for (const { name } of loose) await removeFile(service, name);
}
