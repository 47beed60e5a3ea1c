/*
 * Turns lists of media items into at most six people to show, the highest rank first. One shared
 * pass groups the items by owner and adds up a score from saves, likes, views and place in the
 * list. The two ranking functions then drop the working totals, and the one for searches first
 * turns them into a reason. Finished lists are joined by a merge that keeps the higher-ranked
 * entry of each person and adds no ranks together.
 */
import { normalizeSearchQuery } from "@contracts/orvel";
import { softMatchesQuery } from "@contracts/orvel-words";
import type { MediaItem } from "../client";

export interface SearchPerson {
  id: string | null;
  /** Without "@". */
  username: string | null;
  displayName: string;
  avatarUrl: string | null;
  /** Higher comes first. */
  rank: number;
  /** Why they are shown. */
  meta?: string;
}

const MOST = 6;
/**
 * Counts for each recently seen item, not once for each person: two such items lift their owner by
 * 56.
 */
const RECENT_BONUS = 28;
const TRENDING = 44;

const collapse = (text: string | null | undefined) => text?.replace(/\s+/g, " ").trim() ?? "";
const byRank = (a: SearchPerson, b: SearchPerson) =>
  b.rank - a.rank || a.displayName.localeCompare(b.displayName);

function collect(
  items: readonly MediaItem[],
  viewerId: string | null,
  {
    isRecent = () => false,
    isWanted = () => true,
  }: { isRecent?(id: string): boolean; isWanted?(names: string): boolean } = {},
) {
  const people = new Map<string, SearchPerson & { engagement: number; count: number; isRecent: boolean }>();
  for (const [place, item] of items.entries()) {
    const id = item.ownerId?.trim() || null;
    const username = item.ownerUsername?.trim().replace(/^@+/, "") || null;
    const displayName = collapse(item.ownerDisplayName || item.ownerUsername || item.creator);
    const names = [item.ownerDisplayName, item.ownerUsername, item.creator].filter(Boolean).join(" ");
    if (!(id || username) || id === viewerId || !displayName || !isWanted(names)) continue;
    // Each count is capped, so a single item adds at most 126 + 144 + 57.6 = 327.6, however
    // popular it is.
    const engagement =
      Math.min(item.savedCount ?? 0, 180) * 0.7 +
      Math.min(item.likeCount ?? 0, 180) * 0.8 +
      Math.min(item.viewCount ?? 0, 480) * 0.12;
    const wasSeen = isRecent(item.id);
    // The "@" keeps a username apart from an id made of the same letters.
    const key = id ?? `@${username}`;
    const before = people.get(key);
    // Ranks add up, while name, username and avatar stay as the first item that had them gave
    // them; later items only fill gaps.
    people.set(key, {
      id,
      displayName: before?.displayName ?? displayName,
      username: before?.username ?? username,
      avatarUrl: before?.avatarUrl ?? item.ownerAvatarUrl ?? null,
      rank: (before?.rank ?? 0) + engagement + (items.length - place) * 0.12 + (wasSeen ? RECENT_BONUS : 0),
      engagement: (before?.engagement ?? 0) + engagement,
      count: (before?.count ?? 0) + 1,
      isRecent: before?.isRecent || wasSeen,
    });
  }
  return [...people.values()].sort(byRank).slice(0, MOST);
}

/** Whose pictures these are; those that people like most come first. */
export const peopleFromMedia = (items: readonly MediaItem[], viewerId: string | null): SearchPerson[] =>
  collect(items, viewerId).map(({ engagement: _, count: __, isRecent: ___, ...person }) => person);

/** The same for a search, with the reason for each. */
export function rankSearchPeople(
  items: readonly MediaItem[],
  recentIds: readonly string[],
  query: string,
  viewerId: string | null,
): SearchPerson[] {
  const asked = normalizeSearchQuery(query);
  const recent = new Set(recentIds);
  const people = collect(items, viewerId, {
    isRecent: (id) => recent.has(id),
    // A search of fewer than two characters leaves nobody out.
    isWanted: (names) => asked.length < 2 || softMatchesQuery(names, asked),
  });
  // Trending goes by the average of an owner's items: 88 over two is 44 and just enough, 88 over
  // three is not. Having been seen recently comes before it.
  return people.map(({ engagement, count, isRecent, ...person }) => ({
    ...person,
    meta: isRecent ? "Recently viewed" : engagement / count >= TRENDING ? "Trending" : "Recommended",
  }));
}

/** Several lists as one, without the viewer. */
export function mergePeople(
  viewerId: string | null,
  ...lists: readonly (readonly SearchPerson[])[]
): SearchPerson[] {
  const people = new Map<string, SearchPerson>();
  for (const person of lists.flat()) {
    const key =
      person.id ?? (person.username ? `@${person.username}` : normalizeSearchQuery(person.displayName));
    const before = people.get(key);
    // At equal rank the earlier entry stays, so the order of the lists matters.
    if (person.id !== viewerId && (!before || person.rank > before.rank)) people.set(key, person);
  }
  return [...people.values()].sort(byRank).slice(0, MOST);
}
