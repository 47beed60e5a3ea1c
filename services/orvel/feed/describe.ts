/*
 * Turns the ids in feed entries and suggestions into cards with people, pictures and boards. Both
 * kinds first gather all their ids, have findShown fetch them together, and then look each one up
 * in its maps. What isn't found there is left out, and the rest keeps its order.
 */
import type { Queries } from "../../db";
import { type BoardRow, selectBoards } from "../boards/record";
import { describeMediaFor, MEDIA, MEDIA_COLUMNS, type MediaRow } from "../media/record";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";
import type { Entry, Suggestion } from "./ranking";

/**
 * The most pictures that stand for one board.
 */
const COVERS = 4;

/** Where an entry stands in somebody's feed. */
type Placement = Record<"placementId" | "requestId" | "snapshotId", string> & { position: number };

/** Media, boards and people that everybody may still see, by their ids. */
async function findShown(
  db: Queries,
  viewerId: string,
  ids: { media: readonly string[]; boards: readonly string[]; people: readonly string[] },
) {
  // Asks for the visibility of now, so a board made private since the entry was written is no
  // longer found.
  const boards = await db.query<BoardRow>(selectBoards("board.id = any($2) and visibility = 'public'"), [
    viewerId,
    ids.boards,
  ]);
  // Ranks the pictures within each board, newest first, and by id where times are equal. Boards
  // with six and two pictures give four and two rows.
  const covers = await db.query<{ board_id: string; media_id: string }>(
    `select board_id, media_id from (
       select board_id, media_id, row_number() over (partition by board_id order by saved_at desc, media_id desc)
         as rank from orvel_saves where board_id = any($1)
     ) as saved where rank <= ${COVERS} order by rank`,
    [ids.boards],
  );
  // Covers and the entries' own pictures are fetched together. An id that is in both lists still
  // gives one row.
  const rows = await db.query<MediaRow>(`select ${MEDIA_COLUMNS} from ${MEDIA} where media.id = any($1)`, [
    [...ids.media, ...covers.map(({ media_id }) => media_id)],
  ]);
  const media = new Map((await describeMediaFor(db, viewerId, rows)).map((item) => [item.id, item]));
  const people = await db.query<PersonRow>(
    `select ${PERSON_COLUMNS} from ${PEOPLE} where people.id = any($1)`,
    [ids.people],
  );
  return {
    media,
    people: new Map(people.map((row) => [row.person_id, describeMember(row)])),
    boards: new Map(
      boards.map(({ id, owner_id, name, slug, count, visibility }) => {
        const own = covers.filter(({ board_id }) => board_id === id);
        // A cover that can't be shown is dropped and not replaced by the fifth picture, since the
        // query has already cut the list.
        const coverImages = own.flatMap(({ media_id }) => media.get(media_id) ?? []);
        return [
          id,
          { kind: "board" as const, id, ownerId: owner_id, name, slug, count, visibility, coverImages },
        ];
      }),
    ),
  };
}

/** The cards of a page as they are now, without those that must no longer be shown. */
export async function describeEntries(
  db: Queries,
  viewerId: string,
  entries: readonly Entry[],
  placementOf: (index: number) => Placement,
) {
  const idsOf = (type: Entry["targetType"]) =>
    entries.filter(({ targetType }) => targetType === type).map(({ targetId }) => targetId);
  // Boards are also fetched for entries that only name one as the place of a save, since those
  // depend on it too.
  const { media, boards, people } = await findShown(db, viewerId, {
    media: idsOf("media"),
    boards: [...idsOf("board"), ...entries.flatMap(({ boardId }) => boardId ?? [])],
    people: entries.map(({ actorId }) => actorId),
  });
  // The index counts the dropped entries as well: if the second of three goes, the others keep the
  // placements of 0 and 2.
  return entries.flatMap((entry, index) => {
    const { type, targetType, targetId, at, reason, score } = entry;
    const actor = people.get(entry.actorId);
    // For a board this is undefined, hence the zero and the false values below.
    const picture = media.get(targetId);
    const item = targetType === "board" ? boards.get(targetId) : picture;
    // A picture saved to a board goes with it: once the board can't be shown, neither can the
    // save, even if the picture still could be.
    if (!actor || !item || (entry.boardId && !boards.has(entry.boardId))) return [];
    return {
      eventId: `${type}:${entry.actorId}:${targetId}`,
      type,
      targetType,
      targetId,
      createdAt: at,
      actor,
      item,
      reactionCount: picture?.likeCount ?? 0,
      viewerReacted: picture?.viewerReacted ?? false,
      viewerSaved: picture?.viewerSaved ?? false,
      ...(reason && { reason }),
      score,
      placement: placementOf(index),
    };
  });
}

export async function describeSuggestions(db: Queries, viewerId: string, suggestions: readonly Suggestion[]) {
  const { media, people } = await findShown(db, viewerId, {
    media: suggestions.flatMap(({ mediaIds }) => mediaIds),
    boards: [],
    people: suggestions.map(({ id }) => id),
  });
  // Somebody who can't be found is left out, but somebody whose pictures can't be shown stays,
  // with fewer previews or none.
  return suggestions.flatMap(({ id, mediaIds, isSimilar }) => {
    const actor = people.get(id);
    if (!actor) return [];
    return {
      actor,
      previewItems: mediaIds.flatMap((id) => media.get(id) ?? []),
      reason: isSimilar ? "Has pictures like yours" : "New to you",
    };
  });
}
