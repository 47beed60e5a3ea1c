/*
 * Serves the stock to people without an account from one list, which is fetched once and then
 * searched in memory. `fetchDemoList` turns the answer into images and collections, and
 * `demoListForToday` shares it among callers for a day. Pages and similar pictures are both worked
 * out from that shared list. A failed fetch is null inside: `demoImagesPage` turns it into an
 * error, `demoSimilar` into an empty result.
 */
import type { StockRow } from "@contracts/stock";
import { fetchService } from "@service/session";
import { orientationToAspectFilter, type StockImage, stockAspectSize, toStockImage } from "./image";
import {
  type StockCollectionEntry,
  type StockFilter,
  type StockImagePage,
  slicePage,
  stockPageOf,
} from "./page";

/** What people without an account see of the stock. */
export interface DemoList {
  images: StockImage[];
  collections: StockCollectionEntry[];
}

const MOST_IMAGES = 100;
/** A service that says nothing has none. */
const ANSWER_MS = 20_000;

type DemoRow = StockRow & { thumb_url?: string; collection_ids?: string[] };
/**
 * The fields of a collection are unknown until checked: one without a text id or a name is
 * dropped, and a count that is no number becomes 0.
 */
interface DemoAnswer {
  images?: DemoRow[];
  collections?: { id?: unknown; name?: unknown; cover_url?: unknown; count?: unknown }[];
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "");

/** Null when there is none to be had. */
export async function fetchDemoList(): Promise<DemoList | null> {
  // A lost connection, the time limit and unreadable JSON all end in null, so this promise doesn't
  // reject and callers need only check for null.
  try {
    const { response } = await fetchService("/stock-service/demo/list", {
      signal: AbortSignal.timeout(ANSWER_MS),
    });
    // A refused request counts as an empty answer, which the next line turns into null.
    const { images, collections }: DemoAnswer = response.ok ? await response.json() : {};
    if (!Array.isArray(images) || images.length === 0) return null;
    return {
      images: images.slice(0, MOST_IMAGES).map((row) => ({
        ...toStockImage(row, { thumbUrl: textOf(row.thumb_url) }),
        collectionIds: row.collection_ids ?? [],
      })),
      collections: (Array.isArray(collections) ? collections : [])
        .filter(({ id, name }) => typeof id === "string" && textOf(name))
        .map(({ id, name, cover_url, count }) => ({
          id: textOf(id),
          name: textOf(name),
          cover: textOf(cover_url),
          count: typeof count === "number" ? count : 0,
        })),
    };
  } catch {
    return null;
  }
}

/**
 * Holds the promise, not the list, so that callers who come during the fetch share one request.
 */
let today: { day: string; list: Promise<DemoList | null> } | undefined;

/** Asked once a day. */
export function demoListForToday(): Promise<DemoList | null> {
  // The day in UTC, so the change comes at midnight there and not at the person's own.
  const day = new Date().toISOString().slice(0, 10);
  if (today?.day !== day) {
    const asked = { day, list: fetchDemoList() };
    today = asked;
    void asked.list.then((list) => {
      // A failure is forgotten, so the next call asks again. The comparison keeps a late failure
      // from yesterday from throwing out today's request.
      if (!list && today === asked) today = undefined;
    });
  }
  return today.list;
}

/** Whether a picture's words begin with each of the asked ones. */
function speaksOf({ title, colorTags, categories }: StockImage, query: string): boolean {
  const words = [title, ...colorTags, ...categories]
    .join(" ")
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u);
  const asked = query
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
  // "red ca" finds "Red Car", but "ar" doesn't, as only beginnings count. A blank query has no
  // words and so fits every picture.
  return asked.every((word) => words.some((each) => each.startsWith(word)));
}

/** Those of the demo that have the most words in common with one of them. */
export async function demoSimilar(imageId: string, limit: number): Promise<StockImage[]> {
  const { images } = (await demoListForToday()) ?? { images: [] };
  const wordsOf = ({ colorTags, categories }: StockImage) => [...colorTags, ...categories];
  // An unknown id leaves this set empty, so nothing has a word in common and the result is empty.
  const words = new Set(images.filter(({ id }) => id === imageId).flatMap(wordsOf));
  return images
    .map((image) => ({ image, common: wordsOf(image).filter((word) => words.has(word)).length }))
    .filter(({ image, common }) => common > 0 && image.id !== imageId)
    .sort((a, b) => b.common - a.common)
    .slice(0, limit)
    .map(({ image }) => image);
}

export async function demoImagesPage(page: number, filter: StockFilter): Promise<StockImagePage> {
  // Nobody keeps anything without an account.
  if (filter.savedOnly || filter.boardId) return stockPageOf([], page, 0);
  const list = await demoListForToday();
  // An error rather than an empty page, so that a failed fetch doesn't look like a search without
  // results.
  if (!list) throw new Error("The stock can’t be reached.");
  const shape = orientationToAspectFilter(filter.orientation);
  const found = list.images.filter(
    (image) =>
      (!filter.category || image.categories.includes(filter.category)) &&
      (!filter.collectionId || image.collectionIds.includes(filter.collectionId)) &&
      (!shape || image.aspect === stockAspectSize(shape).aspect) &&
      speaksOf(image, filter.query ?? ""),
  );
  // The count is that of all matches, not of this page's slice.
  return stockPageOf(slicePage(found, page), page, found.length);
}
