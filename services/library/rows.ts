/*
 * Files uploads in the library and serves them to pages, which can also rename, move and bin them
 * and add small pictures and peaks. An upload is an object before it gets a row; the row's path is
 * the key of that object, from which a join reads the size. Updates set changed_at, by which list
 * finds what is new since a page last asked. Handlers that work on one file look it up with
 * readRow, which doesn't see the bin, and rows go out through describeRow.
 */
import { randomUUID } from "node:crypto";
import {
  changeLibraryFile,
  listLibrary,
  type MediaMeta,
  recycleLibraryFile,
  saveLibraryFile,
  saveLibraryPeaks,
  saveLibraryThumb,
} from "@contracts/library";
import type { Queries } from "../db";
import {
  addObject,
  findObject,
  findSameObject,
  mediaAddress,
  removeFile,
  removeObjects,
  type StoredObject,
  signMedia,
  storeBody,
  thumbKeyOf,
} from "../objects";
import { noteMediaAround } from "../projects";
import { refuse, route, type Service } from "../server";
import { checkFolder, listFolders } from "./folders";

/**
 * The size comes from the objects table, so a query on library_rows alone doesn't fill it.
 */
export interface LibraryRow {
  id: string;
  path: string;
  name: string;
  mime: string;
  thumb_key: string | null;
  meta: MediaMeta;
  folder_id: string | null;
  created_at: Date;
  deleted_at: Date | null;
  size: number;
}

const WEEK_SECONDS = 7 * 24 * 60 * 60;

/** A file of the library as pages read it. */
export const describeRow = async (
  { db, origin }: Pick<Service, "db"> & { origin: string },
  row: LibraryRow,
) => ({
  id: row.id,
  path: row.path,
  name: row.name,
  mime: row.mime,
  size_bytes: row.size,
  folder_id: row.folder_id,
  // Pages keep their list, and the pictures in it, for days.
  thumb_url: row.thumb_key && (await signMedia(db, origin, row.thumb_key, WEEK_SECONDS)),
  url: mediaAddress(origin, row.path),
  created_at: row.created_at,
  meta: row.meta,
});

export const noFile = (): never => refuse(404, "no_such_file");

/** The row of the same file by the same name, unless this one is needed. Where a folder is named, only what lies there counts. */
async function findSameRow(
  queries: Queries,
  { key, size, person_id }: StoredObject,
  { name, folder_id }: Pick<LibraryRow, "name" | "folder_id">,
): Promise<LibraryRow | undefined> {
  // An upload that has a row already, or that a project names, finds nothing here, since giving it
  // up would remove a file that something refers to. The rows match by name and size only;
  // findSameObject then decides among them.
  const rows = await queries.query<LibraryRow>(
    `select library_rows.*, size from library_rows join objects on key = path
     where library_rows.person_id = $1 and deleted_at is null and name = $2 and size = $3
       and ($4::uuid is null or folder_id = $4) and not exists (select from library_rows where path = $5)
       and not exists (select from project_media where project_media.key = $5)`,
    [person_id, name, size, folder_id, key],
  );
  const paths = rows.map(({ path }) => path);
  const same = await findSameObject(queries, key, paths);
  return rows.find(({ path }) => path === same);
}

const save = route(saveLibraryFile, async (call) => {
  const { person, body } = call;
  /** Null where the library has the same file, and nobody has read yet (`isNoted`) whether a project names this one. */
  const enter = async (queries: Queries, isNoted?: boolean): Promise<LibraryRow | null> => {
    // isNoted is undefined at the first try, true once the projects have been read, and false if
    // that failed: then the upload is filed as it is, without a search.
    const mayBeSame = body.isNew && isNoted !== false;
    // Two devices that send the same file at once would both find that it isn't there.
    if (mayBeSame)
      await queries.query("select pg_advisory_xact_lock(hashtext('library ' || $1))", [person.id]);
    // A key of somebody else gets the same answer as one that doesn't exist.
    const object = await findObject(queries, body.key);
    if (!object || object.person_id !== person.id) return refuse(400, "upload_not_found");
    const same = mayBeSame && (await findSameRow(queries, object, body));
    if (same && !isNoted) return null;
    // The new upload gives way to the file that is there, so the answer may hold another path than
    // the one sent.
    if (same) {
      await removeObjects(queries, [body.key]);
      return same;
    }
    // It goes with the file, so it can be nothing that something else needs.
    const thumb = body.thumbKey === thumbKeyOf(body.key) ? await findObject(queries, body.thumbKey) : null;
    // Saving the same key again only takes the row out of the bin; its name, folder, picture and
    // meta stay as they are.
    const [row] = await queries.query<LibraryRow>(
      `insert into library_rows (id, person_id, path, name, mime, thumb_key, meta, folder_id)
         values ($1, $2, $3, $4, $5, $6, $7::text::jsonb,
           -- Deleted while the file was on its way, it takes nobody's upload along.
           (select id from library_folders where id = $8 and person_id = $2))
         on conflict (path) do update set deleted_at = null, is_unwanted = false, changed_at = now() returning *`,
      [
        randomUUID(),
        person.id,
        body.key,
        body.name,
        body.mime,
        thumb?.person_id === person.id ? thumb.key : null,
        JSON.stringify(body.meta),
        body.folder_id,
      ],
    );
    return { ...row!, size: object.size };
  };
  let saved = await call.db.transaction((queries) => enter(queries));
  if (!saved) {
    // A project that was saved a moment ago may name this very file: then it can't be the same one by another key.
    const isNoted = await noteMediaAround(call, person.id)
      .then(() => true)
      .catch(() => false);
    // This try can't end in null: with true a match is returned, with false none is looked for.
    saved = await call.db.transaction((queries) => enter(queries, isNoted));
  }
  return { row: await describeRow(call, saved!) };
});

/** What was being written when a page last asked comes with its next question. */
const OVERLAP = "interval '1 minute'";

const list = route(listLibrary, async (call) => {
  const { db, person, query } = call;
  const { limit, since, after } = query;
  // The cursor is the time in milliseconds and the id, joined by an underscore, which no uuid
  // contains.
  const [time, id] = after?.split("_") ?? [];
  // With since, rows in the bin come too, so that pages learn what to drop. Without it, time and
  // id are compared together, so that the id decides among files of the same moment.
  const rows = await db.query<LibraryRow>(
    `select library_rows.*, size from library_rows join objects on key = path
       where library_rows.person_id = $1 and ${
         since
           ? `changed_at > $2::timestamptz - ${OVERLAP} and $3::uuid is null`
           : "deleted_at is null and ($2::timestamptz is null or (library_rows.created_at, id) < ($2, $3::uuid))"
       }
       order by library_rows.created_at desc, id desc limit $4`,
    [person.id, since ?? (time ? new Date(Number(time)) : null), id ?? null, limit + 1],
  );
  // One row more than the limit was asked for: with a limit of 2, a third row only shows that
  // there is more.
  const hasMore = rows.length > limit;
  const listed = rows.slice(0, limit);
  const last = listed.at(-1);
  const live = listed.filter(({ deleted_at }) => !deleted_at);
  const answer = {
    rows: await Promise.all(live.map((row) => describeRow(call, row))),
    removed: listed.flatMap(({ id, deleted_at }) => (deleted_at ? [id] : [])),
    next: hasMore && last ? `${last.created_at.getTime()}_${last.id}` : null,
    truncated: hasMore,
  };
  // Later pieces go without the total, the time and the folders, which the first one has brought.
  if (after) return answer;
  const [now] = await db.query<{ total: number; at: Date }>(
    "select count(*)::int as total, now() as at from library_rows where person_id = $1 and deleted_at is null",
    [person.id],
  );
  return { ...answer, ...now, folders: await listFolders(db, person.id), foldersUnavailable: false };
});

async function readRow({ query }: Queries, personId: string, id: string): Promise<LibraryRow> {
  const [row] = await query<LibraryRow>(
    `select library_rows.*, size from library_rows join objects on key = path
     where id::text = $1 and library_rows.person_id = $2 and deleted_at is null`,
    [id, personId],
  );
  return row ?? noFile();
}

const change = route(changeLibraryFile, async (call) => {
  const { db, person, path, body } = call;
  const name = body.name?.trim();
  if (name === "") refuse(400, "name_required");
  // Finding the row first also proves that the id is a uuid, which the update below relies on as
  // it doesn't compare as text.
  await readRow(db, person.id, path.id);
  if (body.folder_id) await checkFolder(db, person.id, body.folder_id);
  // Null is a real value for the folder, so $4 tells whether one was sent: a folder_id of null
  // moves the file to the top, leaving it out changes nothing.
  await db.query(
    `update library_rows set name = coalesce($3, name), folder_id = case when $4 then $5::uuid else folder_id end,
         changed_at = now()
       where id = $1 and person_id = $2`,
    [path.id, person.id, name ?? null, body.folder_id !== undefined, body.folder_id ?? null],
  );
  return { row: await describeRow(call, await readRow(db, person.id, path.id)) };
});

const remove = route(recycleLibraryFile, async ({ db, person, path }) => {
  // is_unwanted marks that a person threw the file away, so emptyBin doesn't put it back even if a
  // project needs it.
  const [row] = await db.query(
    `update library_rows set deleted_at = now(), changed_at = now(), is_unwanted = true
     where id::text = $1 and person_id = $2 and deleted_at is null returning id`,
    [path.id, person.id],
  );
  if (!row) noFile();
});

const MAX_THUMB_BYTES = 256 * 1024;

const saveThumb = route(saveLibraryThumb, async (call) => {
  const { db, person, path, query: meta } = call;
  await readRow(db, person.id, path.id);
  // The body is stored before the transaction begins, so a slow upload doesn't hold the lock on
  // the row.
  const file = await storeBody(call, call.request, person.id, MAX_THUMB_BYTES);
  const isSaved = await db.transaction(async (queries) => {
    // Of two pictures sent at once, the second waits here, then finds the key of the first and
    // removes that one.
    const [row] = await queries.query<{ thumb_key: string | null }>(
      "select thumb_key from library_rows where id = $1 and person_id = $2 for update",
      [path.id, person.id],
    );
    if (!row) return false;
    const thumbKey = `users/${person.id}/${randomUUID().replaceAll("-", "")}_thumb.webp`;
    await addObject(queries, { key: thumbKey, person_id: person.id, type: "image/webp" }, file);
    await queries.query(
      "update library_rows set thumb_key = $2, meta = meta || $3::text::jsonb, changed_at = now() where id = $1",
      [path.id, thumbKey, JSON.stringify(meta)],
    );
    if (row.thumb_key) await removeObjects(queries, [row.thumb_key]);
    return true;
  });
  // The row went away while the picture came in. No object was added for the stored body, so it
  // has to be removed here.
  if (!isSaved) {
    await removeFile(call, file.name);
    noFile();
  }
  return { row: await describeRow(call, await readRow(db, person.id, path.id)) };
});

const MAX_PEAKS = 2048;

const savePeaks = route(saveLibraryPeaks, async ({ db, person, path, request, query }) => {
  await readRow(db, person.id, path.id);
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request) {
    // Counts before keeping the piece, so no more than the limit is held: 2048 bytes pass, 2049
    // are refused.
    if ((size += piece.length) > MAX_PEAKS) refuse(413, "too_large", { maxBytes: MAX_PEAKS });
    pieces.push(piece);
  }
  // As base64, the full 2048 bytes become 2732 characters in meta.
  const peaks = Buffer.concat(pieces).toString("base64");
  // The || replaces only the fields of meta that are sent, so what saveThumb has put there under
  // other names stays.
  await db.query(
    "update library_rows set meta = meta || $3::text::jsonb, changed_at = now() where id = $1 and person_id = $2",
    [path.id, person.id, JSON.stringify({ peaks, ...query })],
  );
});

export const rowRoutes = [save, list, change, remove, saveThumb, savePeaks];
