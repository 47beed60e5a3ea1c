/*
 * Reads pictures and films from the database and turns them into what pages get. `findMedia`
 * fetches one row if the person may know of it; `MEDIA` and `mediaFor` give other queries the same
 * joined source, from which `MEDIA_COLUMNS` selects. `describeMediaFor` then adds likes and saves
 * to such rows, as seen by one viewer.
 */
import { ORVEL_API_BASE } from "@contracts/orvel";
import { z } from "zod";
import { describeKnown } from "../../auth/people";
import type { Queries } from "../../db";
import { IS_OWN_OR_OPENED } from "../boards/record";
import { isKnownTo, isSeenBy, ON_WALL } from "./audience";
import { noMedia } from "./files";

/** A row of `MEDIA`. */
export interface MediaRow {
  id: string;
  owner_id: string;
  /** The file of what the program has brought along. */
  seed: string | null;
  kind: "image" | "video";
  title: string;
  description: string | null;
  source_url: string | null;
  width: number;
  height: number;
  /**
   * The first is sent as the dominant colour; a fixed dark one stands in when the list is empty.
   */
  colors: string[];
  blurhash: string;
  tags: string[];
  view_count: number;
  is_private: boolean;
  /**
   * Until it is `ready`, a request for the whole file is answered with a 409.
   */
  status: "processing" | "ready" | "failed";
  /**
   * Makes the `detail` variant send the upload itself instead of a copy.
   */
  is_animated: boolean;
  has_poster: boolean;
  color_script: { hex: string; t: number; weight: number }[];
  created_at: Date;
  /**
   * Null where the owner has no row in `account_handles`, since that table is joined with a left
   * join.
   */
  handle: string | null;
  /**
   * Belongs to the owner, not to the picture: the name and avatar are taken from it.
   */
  metadata: Record<string, unknown>;
}

const withOwners = (media: string) =>
  `${media}
   join people on people.id = media.owner_id left join account_handles on user_id = media.owner_id`;
/** What everybody sees, with its owners, to select `MEDIA_COLUMNS` from. */
export const MEDIA = withOwners(ON_WALL);
/** The same as one person sees it, with what not everybody does. */
export const mediaFor = (person: string, isFor = isSeenBy): string =>
  withOwners(`(select media.* from orvel_media media where ${isFor(person)}) media`);
/**
 * These names need `media` and `people` in the query, so select them from `MEDIA` or `mediaFor`.
 */
export const MEDIA_COLUMNS = "media.*, handle, people.metadata";

/** Refuses ids that name nothing, or nothing for this person. */
export async function findMedia({ query }: Queries, personId: string, id: string): Promise<MediaRow> {
  // Text that is no uuid gets the usual 404 and never reaches the query.
  if (!z.uuid().safeParse(id).success) return noMedia();
  const [row] = await query<MediaRow>(
    `select ${MEDIA_COLUMNS} from ${mediaFor("$1", isKnownTo)} where media.id = $2`,
    [personId, id],
  );
  // A hidden picture and one that doesn't exist get the same answer, so it doesn't tell which it
  // was.
  return row ?? noMedia();
}

/** What has been done with a picture, and by whoever asks. */
interface MediaDeeds {
  /**
   * Counts people, not saves: somebody who has it on three boards counts once.
   */
  saved_count: number;
  viewer_saved: boolean;
  like_count: number;
  viewer_liked: boolean;
}

/** What pages learn of pictures and films. */
export async function describeMediaFor({ query }: Queries, viewerId: string, rows: readonly MediaRow[]) {
  // One query serves the whole list. It starts from the ids asked for, so a picture without likes
  // or saves still gets a row, with zeros and false.
  const deeds = await query<MediaDeeds & { id: string }>(
    `select id,
       (select count(distinct saver_id) from orvel_saves where media_id = id) as saved_count,
       exists (select from orvel_saves join orvel_boards board on board.id = board_id
         where media_id = asked.id and ${IS_OWN_OR_OPENED}) as viewer_saved,
       (select count(*) from orvel_likes where media_id = id) as like_count,
       exists (select from orvel_likes where media_id = id and person_id = $1) as viewer_liked
     from unnest($2::uuid[]) as asked (id)`,
    [viewerId, rows.map(({ id }) => id)],
  );
  const known = new Map(deeds.map((one) => [one.id, one]));
  // The order is that of `rows`, whatever order the database answers in. The `!` holds because
  // each id was asked for above.
  return rows.map((row) => describeMedia(row, known.get(row.id)!));
}

/** Pages take it as it comes: what it promises stands in the contracts. */
function describeMedia(row: MediaRow, deeds: MediaDeeds) {
  const address = `${ORVEL_API_BASE}/media/${row.id}/object`;
  const owner = describeKnown(row.owner_id, "", row.metadata);
  return {
    id: row.id,
    mediaType: row.kind,
    status: row.status,
    title: row.title,
    description: row.description,
    sourceUrl: row.source_url,
    width: row.width,
    height: row.height,
    aspectRatio: row.width / row.height,
    src: address,
    previewUrl: address,
    ...(row.has_poster && { posterUrl: address.replace(/object$/, "poster") }),
    ...(row.kind === "video" && { videoColorScript: row.color_script }),
    dominantColor: row.colors[0] ?? "#26221f",
    palette: row.colors,
    blurhash: row.blurhash,
    tags: row.tags,
    creator: owner.name || (row.handle ?? ""),
    createdAt: row.created_at.toISOString(),
    ownerId: row.owner_id,
    ownerUsername: row.handle,
    ownerDisplayName: owner.name || null,
    ownerAvatarUrl: owner.avatarUrl,
    likeCount: deeds.like_count,
    savedCount: deeds.saved_count,
    viewCount: row.view_count,
    viewerReacted: deeds.viewer_liked,
    viewerSaved: deeds.viewer_saved,
    animated: row.is_animated,
    ...(row.is_private && { isPrivate: true }),
    savedBy: [],
  };
}
