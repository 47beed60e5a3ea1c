import { ORVEL_INBOX } from "@contracts/orvel";
import type { Queries } from "../../db";
import { compareTo, readTaste } from "./taste";

/** A card of the feed: what somebody did, and why it is shown. */
export interface Entry {
  type: "board" | "save" | "upload";
  targetType: "board" | "media";
  targetId: string;
  actorId: string;
  /** Where something was saved to. */
  boardId?: string;
  at: string;
  /** For what the person has not asked for by following somebody. */
  reason?: "community" | "explore" | "fresh" | "similar" | "trending";
  score: number;
}
/** Somebody to follow, with pictures of theirs. */
export interface Suggestion {
  id: string;
  mediaIds: string[];
  isSimilar: boolean;
}

interface Candidate {
  type: Entry["type"];
  target_id: string;
  actor_id: string;
  board_id: string | null;
  at: Date;
  is_followed: boolean;
  tags: string[];
  /** People who have it on a board that everybody sees, and those of them who came lately. */
  savers: number;
  new_savers: number;
  is_seen: boolean;
}

/** The newest of each kind that are compared with each other. */
const COMPARED = 1500;
const FOLLOWED = "select followed_id from orvel_follows where follower_id = $1";

/** All that could come next. $2 are the pictures and boards that the person has just been shown. */
const CANDIDATES = `
  with done as (
    (select 'upload' as type, id as target_id, owner_id as actor_id, null::uuid as board_id, created_at as at,
       true as is_followed
     from orvel_media where owner_id in (${FOLLOWED}) order by created_at desc limit ${COMPARED})
    union all
    (select 'save', media_id, saver_id, board_id, saved_at, true
     from orvel_saves join orvel_boards board on board.id = board_id and visibility = 'public'
     where saver_id in (${FOLLOWED}) order by saved_at desc limit ${COMPARED})
    union all
    (select 'board', id, owner_id, null, created_at, true
     from orvel_boards where visibility = 'public' and slug <> '${ORVEL_INBOX}' and owner_id in (${FOLLOWED})
     order by created_at desc limit ${COMPARED})
    union all
    (select 'upload', id, owner_id, null, created_at, false
     from orvel_media media where owner_id <> $1 and owner_id not in (${FOLLOWED})
       and not exists (select from orvel_saves where media_id = media.id and saver_id = $1)
     order by created_at desc limit ${COMPARED})
  ), savers as (
    select media_id, count(distinct saver_id) as all_savers,
      count(distinct saver_id) filter (where saved_at > now() - interval '7 days') as new_savers
    from orvel_saves join orvel_boards board on board.id = board_id and visibility = 'public' group by media_id
  )
  select done.*, coalesce(tags, '{}') as tags, coalesce(all_savers, 0) as savers,
    coalesce(new_savers, 0) as new_savers, exists (
      select from orvel_feed_events event where person_id = $1 and type = 'feed.impression'
        and event.target_id = done.target_id and received_at > now() - interval '7 days') as is_seen
  from done left join orvel_media media on media.id = done.target_id left join savers on media_id = done.target_id
  where is_private is not true and coalesce(media.status, 'ready') = 'ready' and done.target_id <> all($2) and not exists (
    select from orvel_feed_preferences hidden where person_id = $1 and hidden.media_id = done.target_id
      and (preference = 'not_interested' or preference = 'not_now' and since > now() - interval '7 days'))
  order by done.target_id`;

const DAY_MS = 24 * 60 * 60 * 1000;
/** After so many days something is half as new. */
const HALF_NEW_DAYS = 3;
const FRESH_DAYS = 14;
const SIMILAR = 0.3;
const MANY_SAVERS = 5;

function reasonOf(
  { savers, new_savers }: Candidate,
  ageDays: number,
  likeness: number,
): NonNullable<Entry["reason"]> {
  if (likeness >= SIMILAR) return "similar";
  if (new_savers >= MANY_SAVERS) return "trending";
  if (ageDays < FRESH_DAYS) return "fresh";
  return savers > 1 ? "community" : "explore";
}

/** Two cards of one person side by side are worth less, and so is each further thing of one kind that they have done. */
const BESIDE = 0.4;
const LOOKED_BACK = 2;
const FURTHER = 0.15;

/** Takes the best ones of a list that begins with them, not all of the same. */
function pick(cards: readonly { entry: Entry }[], count: number): Entry[] {
  const left = new Set(cards);
  const picked: Entry[] = [];
  const taken = new Set<string>();
  const done = new Map<string, number>();
  const kindOf = ({ actorId, type }: Entry) => `${type} ${actorId}`;
  while (picked.length < count) {
    const last = picked.slice(-LOOKED_BACK);
    let best: { entry: Entry } | undefined;
    let most = Number.NEGATIVE_INFINITY;
    for (const card of left) {
      const { entry } = card;
      if (entry.score <= most) break;
      const beside = last.filter(({ actorId }) => actorId === entry.actorId).length;
      const worth = entry.score - BESIDE * beside - FURTHER * (done.get(kindOf(entry)) ?? 0);
      if (worth > most) [best, most] = [card, worth];
    }
    if (!best) return picked;
    left.delete(best);
    const { entry } = best;
    if (taken.has(entry.targetId)) continue;
    taken.add(entry.targetId);
    done.set(kindOf(entry), (done.get(kindOf(entry)) ?? 0) + 1);
    picked.push(entry);
  }
  return picked;
}

const MOST_SUGGESTED = 8;
const SHOWN_MEDIA = 3;

/** What comes next in somebody's feed, the best first, and whom they could follow. */
export async function rankFeed(
  db: Queries,
  personId: string,
  { shown, count }: { shown: readonly string[]; count: number },
): Promise<{ entries: Entry[]; suggestions: Suggestion[] }> {
  const taste = await readTaste(db, personId);
  const candidates = await db.query<Candidate>(CANDIDATES, [personId, shown]);
  const likenessOf = compareTo(taste, candidates);
  const now = Date.now();
  const cards = candidates
    .map((one) => {
      const likeness = likenessOf(one.tags);
      const ageDays = (now - one.at.getTime()) / DAY_MS;
      const entry: Entry = {
        type: one.type,
        targetType: one.type === "board" ? "board" : "media",
        targetId: one.target_id,
        actorId: one.actor_id,
        ...(one.board_id && { boardId: one.board_id }),
        at: one.at.toISOString(),
        ...(!one.is_followed && { reason: reasonOf(one, ageDays, likeness) }),
        score:
          2 * likeness + 0.5 ** (ageDays / HALF_NEW_DAYS) + (one.is_followed ? 1 : 0) - (one.is_seen ? 1 : 0),
      };
      return { entry, likeness };
    })
    .sort((a, b) => b.entry.score - a.entry.score);

  const people = new Map<string, Suggestion>();
  for (const { entry, likeness } of cards) {
    if (!entry.reason) continue;
    const known = people.get(entry.actorId);
    if (!known) {
      const isSimilar = likeness >= SIMILAR;
      people.set(entry.actorId, { id: entry.actorId, mediaIds: [entry.targetId], isSimilar });
    } else if (known.mediaIds.length < SHOWN_MEDIA) known.mediaIds.push(entry.targetId);
  }
  return { entries: pick(cards, count), suggestions: [...people.values()].slice(0, MOST_SUGGESTED) };
}
