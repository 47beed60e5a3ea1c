import { ORVEL_INBOX } from "@contracts/orvel";
import type { Queries } from "../../db";

/** Boards on which the owner of a row of `orvel_media media` keeps it. What others save opens it to nobody. */
const KEPT_ON = `orvel_saves join orvel_boards board on board.id = board_id
  where media_id = media.id and saver_id = media.owner_id`;

/** Rows that everybody sees: on the wall, in searches and in the profiles of others. */
export const ON_WALL = "(select * from orvel_media where not is_private and status = 'ready') media";

const seenBy = (person: string, hasLink: string): string =>
  `(media.status = 'ready' and (not media.is_private or media.owner_id = ${person} or exists (
     select from ${KEPT_ON} and (board.owner_id = ${person}
       or (visibility = 'unlisted' and board.owner_id = media.owner_id and ${hasLink})
       or exists (select from orvel_board_members member
         where member.board_id = board.id and person_id = ${person})))))`;

/**
 * Whether a person sees a row of `orvel_media media`. Everybody sees what isn't private; a private picture is for the
 * people on the boards where its owner keeps it, and for whoever has the link of one that isn't listed. All that Orvel
 * shows asks here.
 */
export const isSeenBy = (person: string): string => seenBy(person, "true");

/** The same with the person's own films that can't be played yet, which no list shows. */
export const isKnownTo = (person: string): string => `(media.owner_id = ${person} or ${isSeenBy(person)})`;

/**
 * Whether a person finds it by a row of `orvel_saves save`. What somebody keeps of an unlisted board leads nobody else to
 * it: they don't have its link.
 */
export const isFoundBy = (person: string): string =>
  seenBy(person, `save.saver_id in (media.owner_id, ${person})`);

/** Puts pictures of a person's own on the wall. */
export const showToAll = ({ query }: Queries, ownerId: string, mediaIds: readonly string[]) =>
  query("update orvel_media set is_private = false where owner_id = $1 and id = any($2) and is_private", [
    ownerId,
    mediaIds,
  ]);

/**
 * Takes those of a person's own pictures off the wall that are only on boards which not everybody sees. The first board
 * is where saves go without a choice, so it says nothing, unless it was chosen for an upload.
 */
export async function hideWithBoards(
  { query }: Queries,
  ownerId: string,
  mediaIds: readonly string[],
  isInboxChosen = false,
): Promise<void> {
  // Else two boards that become private at once would each count on the other one.
  await query("select from orvel_media where owner_id = $1 and id = any($2) order by id for no key update", [
    ownerId,
    mediaIds,
  ]);
  await query(
    `update orvel_media media set is_private = true where owner_id = $1 and id = any($2) and not is_private
       and not exists (select from ${KEPT_ON} and visibility = 'public')
       and exists (select from ${KEPT_ON} and (slug <> '${ORVEL_INBOX}' or $3))`,
    [ownerId, mediaIds, isInboxChosen],
  );
}
