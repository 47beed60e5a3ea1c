/*
 * Reads a person's boards and saves into one snapshot for an assistant and can later tell whether
 * the boards have changed. readOrganiseLibrary lists the boards, reads uploads, saves and board
 * pages in parallel, and then merges them one after another, so that the result doesn't depend on
 * which read ends first. A save that appears in several lists becomes one item that collects its
 * boards. The stamp kept for a snapshot is what isLibraryCurrent compares with a new listing.
 */
import { type BoardRecord, isInbox } from "../boards/record";
import type { MediaItem, OrvelClient } from "../client";
import type { OrganiseLabels } from "../client/profiles";
import { hostOf } from "../search/suggest";
import { inLanes } from "./lanes";
import { ORGANISE_PLAN_LIMITS } from "./plan";
import type { OrganiseItem, OrganiseSnapshot } from "./record";
import { readBoardPages, readOwnBoards, readPages } from "./run/boards";

type LibraryMedia = MediaItem & { labels?: OrganiseLabels };
export type LibraryClient = Pick<OrvelClient, "boards" | "board" | "profileLibraryPage">;

const LONGEST_DESCRIPTION = 300;
const MOST_TAGS = 24;
const MOST_COLORS = 4;
const READS_AT_ONCE = 6;

/**
 * The dominant colour comes first and repeats are dropped. Named colours such as "red" fail the
 * pattern and are removed before the four are counted.
 */
export const colorsOf = ({ dominantColor, palette = [] }: MediaItem): string[] =>
  [...new Set([dominantColor, ...palette])]
    .filter((color) => /^#[\da-f]{3,8}$/i.test(color))
    .slice(0, MOST_COLORS);
export const sourceOf = ({ originUrl, sourceUrl }: MediaItem): string => hostOf(originUrl ?? sourceUrl);

/** A picture as an assistant reads it: by the words of whoever put it there, else by those that the service has for it. */
export function organiseLibraryItem(media: LibraryMedia, isUpload: boolean): OrganiseItem {
  const { labels } = media;
  const title = media.title.trim();
  const description = (media.description?.trim() || labels?.description?.trim() || "").slice(
    0,
    LONGEST_DESCRIPTION,
  );
  // The service's tags stand before the person's own, so they win when there are more than 24.
  // Lower case and trimming make "Sea " and "sea" one tag.
  const words = [...(labels?.tags ?? []), ...(media.tags ?? [])].map((tag) => tag.trim().toLowerCase());
  const tags = [...new Set(words)].filter(Boolean).slice(0, MOST_TAGS);
  const source = sourceOf(media);
  return {
    id: media.id,
    title: (title !== "Untitled" && title) || labels?.title || "Untitled",
    ...(description && { description }),
    ...(tags.length > 0 && { tags }),
    type: media.mediaType,
    colors: colorsOf(media),
    ...(source && { source }),
    ...(isUpload && { uploaded: true }),
    boards: [],
  };
}

/** Moves with whatever somebody changes about the boards or saves on them. */
const stampOf = (boards: readonly BoardRecord[]) =>
  JSON.stringify(boards.map(({ id, name, count, updatedAt }) => [id, name, count, updatedAt]));
/**
 * Keyed by the snapshot object itself: a copy has no stamp and would count as changed. An entry
 * doesn't keep its snapshot in memory.
 */
const stamps = new WeakMap<OrganiseSnapshot, string>();

/** Whether the boards are still as they were read. */
export const isLibraryCurrent = async (
  client: LibraryClient,
  viewerId: string,
  snapshot: OrganiseSnapshot,
  signal: AbortSignal,
): Promise<boolean> => stampOf(await readOwnBoards(client, viewerId, signal)) === stamps.get(snapshot);

/** The person's boards and saves, as far as there is room for them. */
export async function readOrganiseLibrary(
  client: LibraryClient,
  viewerId: string,
  signal: AbortSignal,
  limit: number = ORGANISE_PLAN_LIMITS.placements,
  /** Hears of all that is read. */
  onMedia: (items: readonly MediaItem[]) => void = () => {},
): Promise<OrganiseSnapshot> {
  const own = await readOwnBoards(client, viewerId, signal);
  const boards = own.filter((board) => !isInbox(board));
  // Starts with the counts of the listing; reading a board's pages replaces its count with the
  // newer one.
  const counts = new Map(boards.map(({ id, count }) => [id, count]));
  /** Until there are no more or enough: then the list is cut. */
  async function readList(most: number, pages: AsyncIterable<{ items: LibraryMedia[]; isLast: boolean }>) {
    const items: LibraryMedia[] = [];
    for await (const page of pages) {
      onMedia(page.items);
      items.push(...page.items);
      // Looks at the length after a whole page, so a list may run past the limit. A last page is
      // never a cut, however long; take then enforces the limit on the items.
      if (!page.isLast && items.length >= most) return { items, isCut: true };
    }
    return { items, isCut: false };
  }
  const readTab = (tab: "saves" | "uploads") =>
    readList(
      limit,
      readPages(signal, (cursor) => client.profileLibraryPage(tab, signal, cursor, { labels: true })),
    );
  async function* readBoard({ id }: BoardRecord) {
    for await (const { board, media, isLast } of readBoardPages(client, id, signal)) {
      counts.set(id, board.count);
      yield { items: media, isLast };
    }
  }

  // The longest first, so that none of them is waited for alone.
  const order = [...boards.toSorted((a, b) => b.count - a.count), ...own.filter(isInbox)];
  // The positions matter: uploads and saves are unpacked first, and the remaining results match
  // order by index. The inbox is read without a limit, because it adds no items and a cut would
  // leave marks out.
  const reads = [
    () => readTab("uploads"),
    () => readTab("saves"),
    ...order.map(
      (board) => () => readList(isInbox(board) ? Number.POSITIVE_INFINITY : limit, readBoard(board)),
    ),
  ];
  const [uploads, saves, ...pages] = await inLanes(reads, READS_AT_ONCE, (read) => read());
  const onBoard = new Map(order.map(({ id }, at) => [id, pages[at]!]));

  const items = new Map<string, OrganiseItem>();
  let truncated = false;
  function take(media: LibraryMedia, isUpload = false): OrganiseItem | undefined {
    const known = items.get(media.id);
    // Looked up before the limit is tested, so that a full library still learns on which boards
    // its items are.
    if (known) return isUpload ? Object.assign(known, { uploaded: true }) : known;
    if (items.size >= limit) {
      truncated = true;
      return undefined;
    }
    const item = organiseLibraryItem(media, isUpload);
    items.set(item.id, item);
    return item;
  }
  // Uploads take their room first, then saves, then what is found on boards alone; with a small
  // limit the later ones are left out.
  for (const media of uploads!.items) take(media, true);
  for (const media of saves!.items) take(media);
  // Goes by the listing's order rather than the reading order, so an item's boards stand as the
  // person has them.
  for (const { id } of boards) for (const media of onBoard.get(id)!.items) take(media)?.boards.push(id);
  for (const board of own.filter(isInbox)) {
    for (const { id } of onBoard.get(board.id)!.items) {
      const item = items.get(id);
      // The inbox marks items that are already there; a save found nowhere else isn't added.
      if (item) item.inbox = true;
    }
  }
  const cut = [uploads!, saves!, ...boards.map(({ id }) => onBoard.get(id)!)].some(({ isCut }) => isCut);
  const snapshot: OrganiseSnapshot = {
    boards: boards.map(({ id, name, visibility, slug }) => ({
      ...{ id, name, private: visibility === "private", count: counts.get(id)!, slug },
      ...(visibility === "unlisted" && { unlisted: true }),
    })),
    items: [...items.values()],
    truncated: truncated || cut,
  };
  // Made from the listing that came before the pages were read. A change to the boards during the
  // reading therefore makes the snapshot count as outdated, not as current.
  stamps.set(snapshot, stampOf(own));
  return snapshot;
}
