/*
 * Serves the folders of a person's library: routes create, change and remove them, while
 * listFolders and checkFolder are there for the code that lists files and files them. A folder
 * whose parent_id is null lies at the top. Names that clash come back from the database as an
 * error, which whileNameIsFree turns into a refusal.
 */
import { randomUUID } from "node:crypto";
import { changeLibraryFolder, createLibraryFolder, removeLibraryFolder } from "@contracts/library";
import { isTaken, type Queries } from "../db";
import { LIMITS, refuse, route } from "../server";

interface Folder {
  id: string;
  parent_id: string | null;
  name: string;
  sort: number;
  created_at: Date;
}

const COLUMNS = "id, parent_id, name, sort, created_at";

export const listFolders = ({ query }: Queries, personId: string) =>
  query<Folder>(
    `select ${COLUMNS} from library_folders where person_id = $1 order by sort, lower(name), id`,
    [personId],
  );

const noFolder = (): never => refuse(404, "no_such_folder");

function checkName(wanted: string): string {
  const trimmed = wanted.trim();
  if (!trimmed) refuse(400, "name_required");
  // Cuts by code points, so no surrogate pair is split in half; of 81 letters the last one is
  // dropped.
  return [...trimmed].slice(0, 80).join("");
}

export async function checkFolder({ query }: Queries, personId: string, id: string | null): Promise<void> {
  // Null is the top level, which needs no row.
  if (id === null) return;
  const [folder] = await query("select from library_folders where id = $1 and person_id = $2", [
    id,
    personId,
  ]);
  if (!folder) noFolder();
}

const whileNameIsFree = <T>(work: Promise<T>): Promise<T> =>
  work.catch((error) => (isTaken(error) ? refuse(409, "duplicate_name") : Promise.reject(error)));

const create = route(createLibraryFolder, async ({ db, person, body }) => {
  await checkFolder(db, person.id, body.parent_id);
  const [all] = await db.query<{ count: number }>(
    "select count(*) from library_folders where person_id = $1",
    [person.id],
  );
  if (all!.count >= LIMITS.libraryFolders) {
    refuse(409, "too_many_folders", { message: `There can be at most ${LIMITS.libraryFolders} folders.` });
  }
  // A new folder goes behind those beside it: after 0, 1 and 2 it gets 3, and the first one gets
  // 0. "is not distinct from" also matches null with null, so the folders at the top count as one
  // group.
  const [folder] = await whileNameIsFree(
    db.query<Folder>(
      `insert into library_folders (id, person_id, parent_id, name, sort)
         select $1, $2, $3, $4, coalesce(max(sort), -1) + 1 from library_folders
           where person_id = $2 and parent_id is not distinct from $3::uuid
         returning ${COLUMNS}`,
      [randomUUID(), person.id, body.parent_id, checkName(body.name)],
    ),
  );
  return { folder: folder! };
});

const change = route(changeLibraryFolder, async ({ db, person, path, body }) => {
  const { parent_id } = body;
  const folder = await whileNameIsFree(
    db.transaction(async (queries) => {
      // Two folders that are moved at once could end up inside each other.
      const folders = await queries.query<Folder>(
        `select ${COLUMNS} from library_folders where person_id = $1 order by id for update`,
        [person.id],
      );
      const byId = new Map(folders.map((folder) => [folder.id, folder]));
      const old = byId.get(path.id) ?? noFolder();
      if (parent_id && !byId.has(parent_id)) noFolder();
      // Climbs from the wanted parent to the top. With Alps inside Trips, moving Trips into Alps
      // meets Alps, then Trips, and is refused; a folder as its own parent is refused at the first
      // step.
      for (let above = parent_id; above; above = byId.get(above)!.parent_id) {
        if (above === old.id) refuse(409, "inside_itself");
      }
      // A parent_id of null moves the folder to the top, while leaving it out keeps its place.
      const [changed] = await queries.query<Folder>(
        `update library_folders set name = $2, parent_id = $3, sort = $4 where id = $1 returning ${COLUMNS}`,
        [
          old.id,
          body.name === undefined ? old.name : checkName(body.name),
          parent_id === undefined ? old.parent_id : parent_id,
          body.sort ?? old.sort,
        ],
      );
      return changed!;
    }),
  );
  return { folder };
});

const remove = route(removeLibraryFolder, async ({ db, person, path }) => {
  const [gone] = await db.query(
    "delete from library_folders where id::text = $1 and person_id = $2 returning id",
    [path.id, person.id],
  );
  if (!gone) noFolder();
});

export const folderRoutes = [create, change, remove];
