/*
 * Serves profiles: reading one, following and unfollowing, and paging through a person's uploads
 * or saves. Profile and follow routes first turn the path into a person with findPerson, while the
 * library takes an id straight from its query. The SQL pieces share one convention, $1 for who is
 * looking and $2 for whose things these are; swapped, they would apply the wrong person's rights.
 * SAVES feeds both the count in the profile and the list in the library.
 */
import { DETAIL_COLUMNS, type DetailColumn, type ShownDetail, shownDetailOf } from "@contracts/account";
import { ORVEL_API_BASE, ORVEL_BOARD_LIMITS, ORVEL_INBOX } from "@contracts/orvel";
import * as contract from "@contracts/orvel-profiles";
import { z } from "zod";
import type { Queries } from "../../db";
import { type Area, readNewest, refuse, route } from "../../server";
import { type BoardRow, describeBoards, listBoards, selectBoards } from "../boards/record";
import { isFoundBy, isKnownTo, isSeenBy } from "../media/audience";
import { tellFollowed, untellFollowed } from "../media/notices";
import { describeMediaFor, MEDIA_COLUMNS, type MediaRow, mediaFor } from "../media/record";
import { describeMember, type PersonRow } from "../people";
import tables from "./follows.sql?raw";

/**
 * A longer bio is cut when shown, not refused.
 */
const LONGEST_BIO = 2000;
/** Strangers see so many boards of a person. */
const SHOWN_BOARDS = 100;
const COVERS = 3;

/**
 * Its type is never, so findPerson can put it behind ?? and still return a row for certain.
 */
const noPerson = (): never => refuse(404, "no_such_profile", { message: "This person is no longer there." });

type ProfileRow = PersonRow & Record<DetailColumn, string | null>;

/**
 * Renames each column to the name it is shown by; an empty string becomes null, just like a
 * missing row of details.
 */
const describeDetails = (row: ProfileRow) =>
  Object.fromEntries(DETAIL_COLUMNS.map((column) => [shownDetailOf(column), row[column] || null])) as Record<
    ShownDetail,
    string | null
  >;

/** By id or by name, with an "@" or without. */
async function findPerson({ query }: Queries, identifier: string): Promise<ProfileRow> {
  const isId = z.uuid().safeParse(identifier).success;
  // The left joins keep people who have no handle or no details; those columns are then null.
  const [row] = await query<ProfileRow>(
    `select details.*, people.id as person_id, handle, metadata
     from people left join account_handles handles on handles.user_id = people.id
     left join account_public_details details on details.user_id = people.id
     where ${isId ? "people.id = $1" : "handle = $1"}`,
    [isId ? identifier : identifier.toLowerCase().replace(/^@/, "")],
  );
  return row ?? noPerson();
}

/**
 * Two counts in one select without a table always give exactly one row, with 0 for nobody, so
 * counts is never undefined.
 */
const countFollows = async ({ query }: Queries, id: string) => {
  const [counts] = await query<{ followers: number; following: number }>(
    `select (select count(*) from orvel_follows where followed_id = $1) as followers,
       (select count(*) from orvel_follows where follower_id = $1) as following`,
    [id],
  );
  return { followerCount: counts!.followers, followingCount: counts!.following };
};

/** The boards whose saves are in somebody's library, as the person $1 sees it; $2 is whose. */
const LIBRARY_BOARDS = `select id from orvel_boards where owner_id = $2 and ($1 = $2 or visibility = 'public')
  union all select board_id from orvel_board_members where person_id = $2 and $1 = $2 and opened_at is not null`;

/** A picture stands where it was first saved: saving it once more, on another board, moves it in no page. */
const SAVES = `select media_id, min(saved_at) as listed_at
  from orvel_saves save join orvel_media media on media.id = media_id
  where board_id in (${LIBRARY_BOARDS}) and ${isFoundBy("$1")} group by media_id`;

/**
 * The owner gets all that listBoards gives; others get only public boards, without the inbox even
 * if that is public.
 */
const readProfile = route(contract.readPerson, async ({ db, person, path }) => {
  const row = await findPerson(db, path.id);
  const id = row.person_id;
  const isOwn = id === person.id;
  const boards = isOwn
    ? await listBoards(db, id)
    : await db.query<BoardRow>(
        selectBoards(
          `board.owner_id = $2 and visibility = 'public' and slug <> '${ORVEL_INBOX}'`,
          "place, board.id",
        ),
        [person.id, id],
      );
  // Saves leave out pictures that the person uploaded, so none counts twice: of five saved
  // pictures, two of them their own, three are counted. Uploads count only when ready, and private
  // ones only for the owner.
  const [facts] = await db.query<{ uploads: number; saves: number; follows: boolean }>(
    `select (select count(*) from orvel_media where owner_id = $2 and ($1 = $2 or not is_private) and status = 'ready') as uploads,
       (select count(*) from (${SAVES}) as saved join orvel_media on id = media_id where owner_id <> $2) as saves,
       exists (select from orvel_follows where follower_id = $1 and followed_id = $2) as follows`,
    [person.id, id],
  );
  // Takes the first three covers across all boards in their order: boards with 2, 0 and 4 covers
  // give two from the first and one from the third.
  const covers = isOwn ? boards.flatMap(({ covers }) => covers).slice(0, COVERS) : [];
  // Metadata may be null, and its bio may be of any type. Only text is shown, trimmed, and a blank
  // one becomes null.
  const { bio } = row.metadata ?? {};
  return {
    profile: {
      ...describeMember(row),
      bio: typeof bio === "string" ? bio.trim().slice(0, LONGEST_BIO) || null : null,
      ...describeDetails(row),
    },
    boards: await describeBoards(
      db,
      person.id,
      boards.slice(0, isOwn ? ORVEL_BOARD_LIMITS.boards : SHOWN_BOARDS),
    ),
    ...(await countFollows(db, id)),
    isFollowing: facts!.follows,
    uploadCount: facts!.uploads,
    /** Besides the uploads: together they are the whole library. */
    savedCount: facts!.saves,
    ...(isOwn && {
      libraryCoverUrls: covers.map((id) => `${ORVEL_API_BASE}/media/${id}/object?variant=thumb`),
    }),
  };
});

/**
 * Makes both routes from one body; the contract passed in also tells which way to go.
 */
const followRoute = (asked: typeof contract.followPerson | typeof contract.unfollowPerson) =>
  route(asked, async ({ db, person, path }) => {
    const { person_id: id } = await findPerson(db, path.id);
    // Compared only after the lookup, since people can also name themselves by handle.
    if (id === person.id) refuse(400, "own_profile", { message: "You can’t follow yourself." });
    const isFollowing = asked === contract.followPerson;
    // A row comes back only if one was really added or removed. Following twice gives an empty
    // list the second time, so the answer is still ok but didMutate is false.
    const changed = await db.query(
      isFollowing
        ? "insert into orvel_follows values ($1, $2) on conflict do nothing returning since"
        : "delete from orvel_follows where follower_id = $1 and followed_id = $2 returning since",
      [person.id, id],
    );
    // Depends on a real change, so repeating the request does not tell the followed person again.
    if (changed.length > 0) await (isFollowing ? tellFollowed : untellFollowed)(db, person.id, id);
    return {
      ok: true,
      didMutate: changed.length > 0,
      following: isFollowing,
      ...(await countFollows(db, id)),
    };
  });

/**
 * Has the same two columns as SAVES, so readLibrary can put either in the same place. It does not
 * look at the status.
 */
const UPLOADS = `select id as media_id, created_at as listed_at from orvel_media
  where owner_id = $2 and ($1 = $2 or not is_private)`;

const readLibrary = route(contract.readLibrary, async ({ db, person, query }) => {
  // Saves, and uploads asked for with readyOnly, pass through isSeenBy; other uploads pass through
  // isKnownTo. Neither list may skip this filter, as UPLOADS takes pictures of any status.
  const isFor = query.readyOnly || query.tab === "saves" ? isSeenBy : isKnownTo;
  // Without a profileId both values are the viewer's id, which opens their private uploads and
  // boards. Everything but the rows goes into the answer as it is.
  const { rows, ...page } = await readNewest<MediaRow>(
    db,
    {
      list: `select ${MEDIA_COLUMNS}, listed_at from (${query.tab === "saves" ? SAVES : UPLOADS}) as kept
        join (${mediaFor("$1", isFor)}) on media.id = media_id`,
      values: [person.id, query.profileId ?? person.id],
      id: "id",
    },
    query.cursor,
    query.limit,
  );
  // The items must keep the order and number of the rows, because savedAt is looked up by position
  // below.
  const items = await describeMediaFor(db, person.id, rows);
  return {
    items: items.map((item, at) => ({
      ...item,
      ...(query.tab === "saves" && { savedAt: rows[at]!.listed_at.toISOString() }),
      ...(query.labels && {
        labels: { title: item.title, description: item.description ?? "", tags: item.tags },
      }),
    })),
    ...page,
  };
});

export const profilesArea: Area = {
  name: "orvel-profiles",
  routes: [
    readProfile,
    followRoute(contract.followPerson),
    followRoute(contract.unfollowPerson),
    readLibrary,
  ],
  migrations: [tables],
};
