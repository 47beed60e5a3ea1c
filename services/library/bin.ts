/*
 * Keeps the bin of the library: files go in when nothing needs them, come back on request or when
 * needed again, and leave for good by hand or after their time. A row is in the bin while its
 * deleted_at is set, and is_unwanted tells whether the person put it there. Before binning or
 * removing a file, the code asks mediaUsedByProjects what is still in use. Pages come in through
 * the routes, while binMediaOfDeletedProjects and tidyBin do the same work for everybody.
 */
import {
  readLibraryBin,
  recycleUnusedFiles,
  removeLibraryFile,
  restoreLibraryFile,
} from "@contracts/library";
import type { z } from "zod";
import type { Queries } from "../db";
import { removeObjects } from "../objects";
import {
  forgetDeletedMedia,
  type MediaUser,
  mediaOfDeletedProjects,
  mediaUsedByProjects,
  peopleWithDeletedMedia,
} from "../projects";
import { refuse, route, type Service } from "../server";
import { describeRow, type LibraryRow, noFile } from "./rows";

/** "Recently deleted" keeps files for so long. */
const DAYS_IN_BIN = 30;

type Binned = z.infer<typeof recycleUnusedFiles.answer>;

const namesOf = (users: readonly MediaUser[]) => users.map(({ name }) => name);

/** Moves files to the bin that nothing needs. */
async function binUnused(service: Service, personId: string, paths: readonly string[]): Promise<Binned> {
  const used = await mediaUsedByProjects(service, personId, paths);
  const unused = paths.filter((path) => !used.has(path));
  // A row that is already in the bin keeps its first date, so asking again doesn't prolong its
  // stay, and it still counts as deleted in the answer. is_unwanted stays untouched, which lets
  // emptyBin bring the file back.
  const rows = await service.db.query<{ path: string }>(
    `update library_rows set deleted_at = coalesce(deleted_at, now()), changed_at = now()
     where person_id = $1 and path in (select jsonb_array_elements_text($2::text::jsonb)) returning path`,
    [personId, JSON.stringify(unused)],
  );
  const deleted = new Set(rows.map(({ path }) => path));
  // Paths without a row of this person come back as absent, also when the file belongs to somebody
  // else.
  return {
    deleted: [...deleted],
    kept: [...used].map(([path, users]) => ({ path, projects: namesOf(users) })),
    absent: unused.filter((path) => !deleted.has(path)),
  };
}

const recycle = route(recycleUnusedFiles, async (call) => {
  const { db, person, body } = call;
  const left = body.project && (await mediaOfDeletedProjects(db, person.id)).get(body.project);
  const needed = new Set(body.needed);
  // With a and b in the paths, b and c left by the deleted project and c needed, a and b go on to
  // binUnused.
  const paths = [...new Set([...body.paths, ...(left || [])])].filter((path) => !needed.has(path));
  const binned = await binUnused(call, person.id, paths);
  // While the page still needs one of these files, the record of the deleted project stays, so
  // that a later tidying looks at them again.
  if (left && !left.some((path) => needed.has(path))) await forgetDeletedMedia(db, body.project!);
  return binned;
});

/** Puts the media into the bin that only deleted projects needed, also where no page has asked for it. */
export async function binMediaOfDeletedProjects(service: Service): Promise<void> {
  for (const { person_id } of await peopleWithDeletedMedia(service.db)) {
    for (const [id, paths] of await mediaOfDeletedProjects(service.db, person_id)) {
      // Binning comes before forgetting: if it fails, the record is still there for the next run.
      await binUnused(service, person_id, paths);
      await forgetDeletedMedia(service.db, id);
    }
  }
}

const listBinned = ({ query }: Queries, personId: string) =>
  query<LibraryRow>(
    `select library_rows.*, size from library_rows join objects on key = path
     where library_rows.person_id = $1 and deleted_at is not null order by deleted_at desc, id`,
    [personId],
  );

/**
 * Removes files of the bin for good, but for those that something needs. Where nobody but this program had thrown them
 * away, these go back to the library: a copy that was yet to be saved may use them. Answers what needs them.
 */
async function emptyBin(
  service: Service,
  personId: string,
  isMeant: (row: LibraryRow) => boolean,
): Promise<MediaUser[]> {
  const rows = await listBinned(service.db, personId);
  const paths = rows.map(({ path }) => path);
  // This looks at the whole bin, not just at the rows meant, so a needed file that the person
  // didn't throw away goes back even when another one is being removed.
  const used = await mediaUsedByProjects(service, personId, paths);
  const gone = rows.filter((row) => !used.has(row.path) && isMeant(row));
  await service.db.transaction(async (queries) => {
    await queries.query(
      `update library_rows set deleted_at = null, changed_at = now()
       where person_id = $1 and not is_unwanted and path in (select jsonb_array_elements_text($2::text::jsonb))`,
      [personId, JSON.stringify([...used.keys()])],
    );
    await removeObjects(
      queries,
      gone.flatMap(({ path, thumb_key }) => (thumb_key ? [path, thumb_key] : [path])),
    );
  });
  return rows.filter(isMeant).flatMap(({ path }) => used.get(path) ?? []);
}

/** Takes out of the bin what is needed again, and removes for good what has lain there for long enough. */
export async function tidyBin(service: Service): Promise<void> {
  const people = await service.db.query<{ person_id: string }>(
    "select distinct person_id from library_rows where deleted_at is not null",
  );
  // 30 days are 2,592,000,000 milliseconds: a file binned 31 days ago is due, one binned 29 days
  // ago is not.
  const before = Date.now() - DAYS_IN_BIN * 24 * 60 * 60 * 1000;
  for (const { person_id } of people) {
    await emptyBin(service, person_id, ({ deleted_at }) => deleted_at!.getTime() < before);
  }
}

const readBin = route(readLibraryBin, async (call) => {
  const rows = await listBinned(call.db, call.person.id);
  const describe = async (row: LibraryRow) => ({
    ...(await describeRow(call, row)),
    deleted_at: row.deleted_at!,
  });
  return { rows: await Promise.all(rows.map(describe)), retentionDays: DAYS_IN_BIN };
});

const restore = route(restoreLibraryFile, async (call) => {
  const { db, person, path } = call;
  // The id is compared as text, so one that is no uuid finds no row instead of failing in the
  // database. is_unwanted is cleared as well, since the person wants the file again.
  const [row] = await db.query<LibraryRow>(
    `update library_rows set deleted_at = null, is_unwanted = false, changed_at = now() from objects
     where key = path and id::text = $1 and library_rows.person_id = $2 and deleted_at is not null
     returning library_rows.*, size`,
    [path.id, person.id],
  );
  return { row: await describeRow(call, row ?? noFile()) };
});

const removeForGood = route(removeLibraryFile, async (call) => {
  const { db, person, path } = call;
  // Without this check an id outside the bin would look like a success, as emptyBin answers an
  // empty list for it.
  if (!(await listBinned(db, person.id)).some(({ id }) => id === path.id)) noFile();
  const users = await emptyBin(call, person.id, ({ id }) => id === path.id);
  if (users.length > 0) refuse(409, "in_use", { projects: namesOf(users) });
});

export const binRoutes = [recycle, readBin, restore, removeForGood];
