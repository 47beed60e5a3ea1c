/*
 * Keeps what each person has saved, as rows in bookmarks: a row without a folder puts a picture
 * among all assets, and a row with one puts it on that board. Changes to a picture run through
 * change, which locks the person's row, does the work and reads back the resulting state within
 * one transaction. Creating a board takes the same lock. The listings read the same tables and
 * leave out pictures that are not live.
 */
import { randomUUID } from "node:crypto";
import {
  createStockBoard,
  deleteStockBoard,
  listSavedStockIds,
  listStockBoards,
  renameStockBoard,
  type StockSaveState,
  setStockInBoard,
  setStockSaved,
} from "@contracts/stock";
import type { Database, Queries } from "../db";
import { refuse, route } from "../server";
import { type Listing, listingOf, openCatalogue, STOCK_IMAGE_COLUMNS } from "./catalogue";
import { copyAddress, signAddress } from "./files";

const MOST_BOARDS = 500;

/**
 * The row without a folder is the one that makes a picture saved. Rows for null and board A give 2
 * > 1, so saved is true with boardIds [A]; a row for A alone would give 1 > 1, so false.
 */
async function getSaveState({ query }: Queries, personId: string, imageId: number): Promise<StockSaveState> {
  const rows = await query<{ folder_id: string | null }>(
    "select folder_id from bookmarks where user_id = $1 and image_id = $2",
    [personId, imageId],
  );
  const boardIds = rows.flatMap(({ folder_id }) => folder_id ?? []);
  return { saved: rows.length > boardIds.length, boardIds };
}

/**
 * Changes what a person keeps of one picture. Whoever has a picture on a board has it among all assets, too; what
 * another device does at the same moment comes before or after.
 */
const change = (db: Database, personId: string, imageId: number, work: (queries: Queries) => Promise<void>) =>
  db.transaction(async (queries): Promise<{ data: StockSaveState }> => {
    // The lock on the person's row makes changes by the same person wait for one another, while
    // other people are not held up.
    await queries.query("select from people where id = $1 for update", [personId]);
    // The select names no columns, so a picture that exists comes back as an empty object, which
    // still passes the check below.
    const [known] = await queries.query("select from images where id = $1", [imageId]);
    if (!known) refuse(404, "no_such_picture");
    await work(queries);
    // Read inside the transaction, so the answer shows the state this change left and not that of
    // a later one.
    return { data: await getSaveState(queries, personId, imageId) };
  });

const setSaved = route(setStockSaved, async ({ db, person, body }) => {
  await openCatalogue(db);
  return change(db, person.id, body.p_image_id, async ({ query }) => {
    // Unsaving deletes every row of the picture, those on boards included; otherwise it would sit
    // on a board without being among all assets.
    await query(
      body.p_saved
        ? "insert into bookmarks (user_id, image_id) values ($1, $2) on conflict do nothing"
        : "delete from bookmarks where user_id = $1 and image_id = $2",
      [person.id, body.p_image_id],
    );
  });
});

const setInBoard = route(setStockInBoard, async ({ db, person, body }) => {
  await openCatalogue(db);
  return change(db, person.id, body.p_image_id, async ({ query }) => {
    const place = [person.id, body.p_image_id, body.p_folder_id];
    // Matching on user_id as well makes somebody else's board look the same as a deleted one.
    const [board] = await query("select from folders where id = $2 and user_id = $1", [
      person.id,
      body.p_folder_id,
    ]);
    if (!board) refuse(404, "no_such_board", { message: "This board no longer exists." });
    if (body.p_in) {
      await query(
        "insert into bookmarks (user_id, image_id, folder_id) values ($1, $2, $3) on conflict do nothing",
        place,
      );
      // A row the person saved by hand wins the conflict and keeps its own auto_added, which is
      // how it later outlasts the boards.
      await query(
        "insert into bookmarks (user_id, image_id, auto_added) values ($1, $2, true) on conflict do nothing",
        place.slice(0, 2),
      );
      return;
    }
    // The board's row has to go first, because the next delete looks for boards that remain. With
    // the picture on A and B, leaving A keeps the automatic row; leaving B then removes it too.
    await query("delete from bookmarks where user_id = $1 and image_id = $2 and folder_id = $3", place);
    // It was among all assets only because of its boards.
    await query(
      `delete from bookmarks where user_id = $1 and image_id = $2 and auto_added and not exists
           (select from bookmarks where user_id = $1 and image_id = $2 and folder_id is not null)`,
      place.slice(0, 2),
    );
  });
});

/**
 * Only rows without a folder are read, so a picture on several boards is not repeated.
 */
const savedIds = route(listSavedStockIds, async ({ db, person }) => {
  const rows = await db.query<{ image_id: number }>(
    `select image_id from bookmarks join images on images.id = image_id
     where user_id = $1 and folder_id is null and status = 'live'`,
    [person.id],
  );
  return { data: rows.map(({ image_id }) => image_id) };
});

/** What a person keeps, or has on one board, the newest first. */
export async function listSaved(
  db: Database,
  personId: string,
  {
    page,
    pageSize,
    folderId,
    aspectRatio,
  }: {
    page: number;
    pageSize: number;
    folderId: string | null;
    aspectRatio?: string | null | undefined;
  },
): Promise<Listing> {
  // Without a folder the parameter is null, and "is not distinct from" matches null with null
  // where "=" would match nothing. The window count is taken before limit and offset, so total
  // spans all pages.
  return listingOf(
    await db.query(
      `select ${STOCK_IMAGE_COLUMNS}, count(*) over () as total from bookmarks join images on images.id = image_id
       where user_id = $1 and status = 'live' and folder_id is not distinct from $2::uuid
         and ($3::text is null or aspect_ratio = $3)
       order by bookmarks.created_at desc, image_id limit $4 offset $5`,
      [personId, folderId, aspectRatio ?? null, pageSize, page * pageSize],
    ),
  );
}

interface Board {
  id: string;
  name: string;
  count: number;
  /**
   * Id of the picture kept last on the board; null when the board has no live picture.
   */
  cover: number | null;
}

const listBoards = route(listStockBoards, async ({ db, origin, person }) => {
  // The left join keeps empty boards in the list, and count(image_id) skips the null they produce,
  // giving 0 instead of 1.
  const boards = await db.query<Board>(
    `select folders.id, name, count(image_id) as count,
       (array_agg(image_id order by kept.created_at desc, image_id))[1] as cover
     from folders left join (select bookmarks.* from bookmarks join images on images.id = image_id
       where status = 'live') as kept on folder_id = folders.id
     where folders.user_id = $1 group by folders.id order by order_position, folders.id`,
    [person.id],
  );
  const described = boards.map(async ({ cover, ...board }) => ({
    ...board,
    cover: cover === null ? "" : await signAddress(db, copyAddress(origin, cover, "micro")),
  }));
  return { data: await Promise.all(described) };
});

const createBoard = route(createStockBoard, ({ db, person, body }) =>
  db.transaction(async ({ query }) => {
    // Without this lock two requests at once could read the same count and position, and so pass
    // the limit together or share a place.
    await query("select from people where id = $1 for update", [person.id]);
    const [last] = await query<{ count: number; position: number }>(
      "select count(*) as count, coalesce(max(order_position), 0) as position from folders where user_id = $1",
      [person.id],
    );
    // At 499 boards one more is allowed; at 500 it is refused.
    if (last!.count >= MOST_BOARDS) {
      refuse(409, "too_many_boards", { message: `There can be at most ${MOST_BOARDS} boards.` });
    }
    const id = randomUUID();
    // The values go in by position, so they must follow the column order of the folders table.
    await query("insert into folders values ($1, $2, $3, $4)", [
      id,
      person.id,
      body.p_name,
      last!.position + 1,
    ]);
    return { data: { id, name: body.p_name, count: 0, cover: "" } };
  }),
);

const noBoard = () => refuse(404, "no_such_board", { message: "This board no longer exists." });

/**
 * The update returns a row only if the board exists and belongs to this person; otherwise the
 * answer is a 404.
 */
const renameBoard = route(renameStockBoard, async ({ db, person, body }) => {
  const [board] = await db.query("update folders set name = $3 where id = $2 and user_id = $1 returning id", [
    person.id,
    body.p_folder_id,
    body.p_name,
  ]);
  return { data: board ? null : noBoard() };
});

/**
 * Deleting a board that is already gone, or is not one's own, changes nothing and still succeeds,
 * so a repeated request does no harm.
 */
const deleteBoard = route(deleteStockBoard, async ({ db, person, body }) => {
  await db.query("delete from folders where id = $2 and user_id = $1", [person.id, body.p_folder_id]);
  return { data: null };
});

export const saveRoutes = [setSaved, setInBoard, savedIds, listBoards, createBoard, renameBoard, deleteBoard];
