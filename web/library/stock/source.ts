/*
 * Answers questions about the stock's pictures, categories and collections. For a signed-in person
 * a listing goes first to one function that sends rows, total and signed addresses together; if
 * that fails, it goes to the database's procedures, and the addresses are signed in a second
 * request. Both ways end in the same page shape. Text searches try up to three means in turn, and
 * without a user the demo's pictures or nothing come back. The shuffle seed, the back-off time,
 * the embeddings and the category counts live in this module, so all callers share them.
 */
import type { AnswerTo, Question } from "@contracts/endpoint";
import {
  countStockCategories,
  embedStockSearch,
  listRelatedStock,
  listSavedStock,
  listStock,
  listStockCollection,
  listStockCollections,
  listStockGrid,
  STOCK_CATEGORIES,
  STOCK_PAGE_SIZE,
  type StockCollection,
  type StockRow,
  searchStock,
  searchStockColors,
  searchStockMeaning,
  signStockPicture,
} from "@contracts/stock";
import { type Answer, askOrError, callProcedure, currentUser } from "@service/session";
import {
  createBoard,
  deleteBoard,
  listBoards,
  listSavedIds,
  renameBoard,
  setSaved,
  toggleImageInBoard,
} from "./boards";
import { demoImagesPage, demoListForToday, demoSimilar } from "./demo";
import { categoryDbNames, orientationToAspectFilter, parseHexColor, type StockImage } from "./image";
import {
  type StockCollectionEntry,
  type StockFilter,
  type StockImagePage,
  slicePage,
  stockPageOf,
} from "./page";
import { keepSignedUrls, signStockImageUrls, toStockImages } from "./signing";

/** After a failure all listings take the direct way for so long. */
const BACK_OFF_MS = 5 * 60_000;
/**
 * Past this number the entry that was put in first makes room.
 */
const MAX_EMBEDDINGS = 50;
const COLOR_RESULTS = 200;
const COLOR_DISTANCE = 80;
const SIMILARITY = 0.25;

function dataOf<T>({ data, error }: Answer<T>): T {
  // Turns an answer with an error into an exception, so the procedures' failures reach the caller,
  // while those of stockListQuery become null.
  if (error) throw error;
  return data as T;
}

/** One order for all pages while this page is open, and a new one the next time. */
let shuffleSeed: string | undefined;
/**
 * Made at the first call and then kept, because pages of a random order only fit together when
 * they are all asked with the same seed.
 */
export const stockShuffleSeed = (): string =>
  (shuffleSeed ??= `stock-${Math.random().toString(36).slice(2, 10)}`);
/** For somebody who comes back to pictures that they have seen in another order. */
export const setStockShuffleSeed = (seed: string): void => {
  shuffleSeed = seed;
};

interface Listing {
  rows: StockRow[];
  total: number;
}

/**
 * One time for every kind of listing: a failed grid also sends collections and related pictures
 * the direct way.
 */
let backOffUntil = 0;

/** A list with its signed addresses in one answer; null when the direct way has to be taken. */
async function stockListQuery(body: Question<typeof listStock>["body"]): Promise<Listing | null> {
  // Null at once, without a request, while the pause lasts. The comparison is strict, so the
  // listing is tried again exactly when the five minutes are over.
  if (Date.now() < backOffUntil) return null;
  const { data } = await askOrError(listStock, { body });
  // An answer that claims success but has no array of rows counts as a failure, too, and starts
  // the pause.
  if (!data?.success || !Array.isArray(data.rows)) {
    backOffUntil = Date.now() + BACK_OFF_MS;
    return null;
  }
  // Has to come before the rows go to toStockImages, which then finds the addresses signed and
  // needs no request for them.
  keepSignedUrls(data.signedUrls);
  return { rows: data.rows, total: typeof data.total === "number" ? data.total : 0 };
}

type StockPage = AnswerTo<typeof listStockGrid>["data"];

/** A page of a list as the database's procedures tell it. */
async function callPaged(
  page: number,
  call: (place: { p_page: number; p_page_size: number }) => Promise<Answer<StockPage>>,
): Promise<StockImagePage> {
  // The procedures count pages from 1, the rest of this code from 0: page 0 is asked as p_page 1.
  const [first] = dataOf(await call({ p_page: page + 1, p_page_size: STOCK_PAGE_SIZE }));
  const rows = first?.data ?? [];
  // Without a total the page's own rows are taken as all there are, so page 0 offers no next page
  // unless it holds more than a page's size.
  return stockPageOf(await toStockImages(rows), page, first?.pagination?.totalItems ?? rows.length);
}

interface GridWish {
  search?: string;
  /** Names under which the pictures are filed; none for all. */
  dbNames: readonly string[];
  aspectRatio: string | null;
}

/** Pictures of one category or all: those that a text finds, or everything in the order of this visit. */
async function gridImagesPage(
  page: number,
  { search, dbNames, aspectRatio }: GridWish,
): Promise<StockImagePage> {
  // A text search is sorted by age and needs no seed; everything else is shuffled by the seed of
  // this visit.
  const sort = search ? "newest" : "random";
  const seed = search ? null : stockShuffleSeed();
  const listed = await stockListQuery({
    kind: "grid",
    page,
    pageSize: STOCK_PAGE_SIZE,
    seed,
    search: search ?? null,
    category: dbNames[0] ?? null,
    aspectRatio,
    sort,
  });
  if (listed) return stockPageOf(await toStockImages(listed.rows), page, listed.total);
  // The same seed and sort go to the procedure, so the wish stays the same whichever way answers
  // it.
  return callPaged(page, (place) =>
    callProcedure(listStockGrid, {
      ...place,
      p_seed: seed,
      p_search_query: search ?? null,
      p_category: dbNames[0] ?? null,
      p_aspect_ratio: aspectRatio,
      p_colors: null,
      p_sort_by: sort,
    }),
  );
}

/** Pictures that are filed under any of several names. */
async function mergedCategoryPage(
  page: number,
  dbNames: readonly string[],
  aspectRatio: string | null,
): Promise<StockImagePage> {
  // Used for a category that is filed under more than one name; all names go along, where the grid
  // takes only the first.
  const seed = stockShuffleSeed();
  const paging = { page, pageSize: STOCK_PAGE_SIZE };
  const listed = await stockListQuery({ kind: "merged", ...paging, dbNames, aspectRatio, seed });
  if (listed) return stockPageOf(await toStockImages(listed.rows), page, listed.total);
  return callPaged(page, (place) =>
    callProcedure(listStockGrid, {
      ...place,
      p_seed: seed,
      p_category: dbNames,
      p_aspect_ratio: aspectRatio,
    }),
  );
}

async function collectionImagesPage(
  page: number,
  collectionId: string,
  aspectRatio: string | null,
): Promise<StockImagePage> {
  const paging = { page, pageSize: STOCK_PAGE_SIZE };
  const listed = await stockListQuery({ kind: "collection", ...paging, collectionId, aspectRatio });
  const found = listed
    ? stockPageOf(await toStockImages(listed.rows), page, listed.total)
    : await callPaged(page, (place) =>
        callProcedure(listStockCollection, {
          ...place,
          p_collection_id: collectionId,
          p_aspect_ratio: aspectRatio,
        }),
      );
  // The rows don't tell their collection, and toStockImage leaves the list empty, so it is filled
  // in here for both ways.
  for (const image of found.images) image.collectionIds = [collectionId];
  return found;
}

async function functionImageSearch(
  page: number,
  query: string,
  aspectRatio: string | null,
): Promise<StockImagePage | null> {
  const { data } = await askOrError(searchStock, {
    body: { query, page, pageSize: STOCK_PAGE_SIZE, aspectRatio },
  });
  // Null means that the search itself failed, which lets the caller try the next means. A search
  // that found nothing gives a page with no images instead.
  if (!data?.success || !Array.isArray(data.images)) return null;
  keepSignedUrls(data.signedUrls);
  const total = typeof data.total === "number" ? data.total : 0;
  const hasMore = !!data.hasMore;
  // Here the service's own word decides whether there is more, not the total.
  return { images: await toStockImages(data.images), total, hasMore, nextPage: hasMore ? page + 1 : null };
}

const embeddings = new Map<string, Promise<unknown>>();

/** What a text means, as numbers; null from a service that can't tell. */
function queryEmbedding(text: string): Promise<unknown> {
  // "Sea" and "sea" share one entry, while the text is sent as it was typed first.
  const key = text.toLowerCase();
  const known = embeddings.get(key);
  if (known) return known;
  const asked = askOrError(embedStockSearch, { body: { text } }).then(({ data }) => data?.embedding ?? null);
  // A Map hands out its keys in the order of insertion, so the first key is the oldest. Being used
  // again doesn't make an entry younger.
  if (embeddings.size >= MAX_EMBEDDINGS) embeddings.delete(embeddings.keys().next().value!);
  // The promise is kept, not its result, so a second page asked while the first still waits
  // doesn't ask again.
  embeddings.set(key, asked);
  void asked.then((embedding) => {
    // A null isn't kept, so the next search asks again. The comparison spares a newer promise that
    // has taken the same key meanwhile.
    if (embedding === null && embeddings.get(key) === asked) embeddings.delete(key);
  });
  return asked;
}

async function semanticImageSearch(
  page: number,
  query: string,
  aspectRatio: string | null,
): Promise<StockImagePage | null> {
  const embedding = await queryEmbedding(query);
  if (embedding === null) return null;
  // One row more than the pages so far is asked for, to learn whether there is a next one. For
  // page 1 with 60 to a page that is 121: the 121st row sets hasMore and isn't shown.
  const end = (page + 1) * STOCK_PAGE_SIZE;
  const { data } = await callProcedure(searchStockMeaning, {
    query_text: query,
    query_embedding: embedding,
    similarity_threshold: SIMILARITY,
    match_limit: end + 1,
    filter_aspect_ratio: aspectRatio,
  });
  if (!data) return null;
  const hasMore = data.length > end;
  const images = await toStockImages(slicePage(data, page));
  // The total counts only the rows fetched so far, so it grows from page to page while there are
  // more.
  return { images, total: data.length, hasMore, nextPage: hasMore ? page + 1 : null };
}

async function colorImageSearch(
  page: number,
  color: string,
  dbNames: readonly string[],
  aspectRatio: string | null,
): Promise<StockImagePage> {
  const rgb = parseHexColor(color);
  // What is no colour gives an empty page without a request.
  if (!rgb) return stockPageOf([], 0, 0);
  const rows = dataOf(
    await callProcedure(searchStockColors, {
      search_r: rgb.r,
      search_g: rgb.g,
      search_b: rgb.b,
      distance_threshold: COLOR_DISTANCE,
      result_limit: COLOR_RESULTS,
      filter_categories: dbNames.length > 0 ? dbNames : null,
      sort_mode: "ordered",
      filter_aspect_ratio: aspectRatio,
    }),
  );
  // Each page asks for the whole result, at most 200 rows, and cuts its part out here. With 60 to
  // a page a full result makes four pages, the last with 20.
  return stockPageOf(await toStockImages(slicePage(rows, page)), page, rows.length);
}

async function searchImages(page: number, search: string, wish: GridWish): Promise<StockImagePage> {
  // The second search runs only when the first one failed, not when it found nothing.
  const found =
    (await functionImageSearch(page, search, wish.aspectRatio)) ??
    (await semanticImageSearch(page, search, wish.aspectRatio));
  // On page 0 an empty result counts like a failure and hands over to the plain grid, which also
  // gets the category that both searches leave out.
  return found && (found.images.length > 0 || page > 0) ? found : gridImagesPage(page, { ...wish, search });
}

/** A page of what the filter leaves. Who isn't signed in gets the pictures of the demo. */
async function getImages(page: number, filter: StockFilter): Promise<StockImagePage> {
  if (!currentUser()) return demoImagesPage(page, filter);
  const aspectRatio = orientationToAspectFilter(filter.orientation);
  const dbNames = categoryDbNames(filter.category) ?? [];
  const query = filter.query?.trim();
  // The order of the cases decides what counts. What a person keeps comes first and looks only at
  // board and orientation; a collection comes next and leaves out category, colour and text.
  if (filter.boardId || filter.savedOnly) {
    return callPaged(page, (place) =>
      callProcedure(listSavedStock, {
        ...place,
        p_folder_id: filter.boardId ?? null,
        p_aspect_ratio: aspectRatio,
      }),
    );
  }
  if (filter.collectionId) return collectionImagesPage(page, filter.collectionId, aspectRatio);
  // A colour's number is a search, too.
  const color = filter.color ?? (query?.startsWith("#") && parseHexColor(query) ? query : undefined);
  // Compared with undefined, so an empty colour is still a colour search and gives an empty page.
  if (color !== undefined) return colorImageSearch(page, color, dbNames, aspectRatio);
  if (query) return searchImages(page, query, { dbNames, aspectRatio });
  // Without a category there are no names, and the grid shows everything.
  return dbNames.length > 1
    ? mergedCategoryPage(page, dbNames, aspectRatio)
    : gridImagesPage(page, { dbNames, aspectRatio });
}

async function getSimilar(imageId: string, limit = 12): Promise<StockImage[]> {
  if (!currentUser()) return demoSimilar(imageId, limit);
  const listed = await stockListQuery({ kind: "related", imageId: Number(imageId), limit });
  // An empty list from the listing is an answer and stays; only null leads to the procedure.
  const rows =
    listed?.rows ??
    dataOf(await callProcedure(listRelatedStock, { p_image_id: Number(imageId), p_limit: limit }));
  return toStockImages(rows);
}

/** The address of a copy that fills a window; null when there is none to be had. */
async function getMediumUrl(imageId: string): Promise<string | null> {
  if (!currentUser()) return null;
  const { data } = await askOrError(signStockPicture, {
    body: { imageId: Number(imageId), quality: "medium" },
  });
  return data?.signedUrl ?? null;
}

let counts: Promise<Record<string, number>> | undefined;

/** How many pictures each category has, asked once. Nobody's counts are 0. */
async function listCategories(): Promise<{ id: string; name: string; count: number }[]> {
  // The largest count among a category's names, not their sum: names with 12 and 30 pictures give
  // 30, unknown names 0.
  const countOf = (known: Record<string, number>, names: readonly string[]) =>
    Math.max(0, ...names.map((name) => known[name] ?? 0));
  let known: Record<string, number> = {};
  if (currentUser()) {
    // Calls at the same time wait for one request, because the promise is stored before it has
    // settled.
    counts ??= callProcedure(countStockCategories).then(dataOf);
    known = await counts.catch((error) => {
      // Forgotten after a failure, so that the next call asks anew instead of failing for as long
      // as the page is open.
      counts = undefined;
      throw error;
    });
  }
  return STOCK_CATEGORIES.map(({ id, name, dbNames }) => ({ id, name, count: countOf(known, dbNames) }));
}

async function listCollections(): Promise<StockCollectionEntry[]> {
  if (!currentUser()) return (await demoListForToday())?.collections ?? [];
  const rows = dataOf(await callProcedure(listStockCollections)).filter(({ status }) => status === "live");
  const coverOf = ({ preview_images }: StockCollection) =>
    preview_images?.[0]?.migrated_thumbnail_url ?? preview_images?.[0]?.migrated_micro_url ?? "";
  // All covers are signed in one go; collections without a picture are left out here and get an
  // empty cover below.
  const addresses = await signStockImageUrls(rows.map(coverOf).filter(Boolean));
  return rows.map((row) => ({
    id: String(row.id),
    name: String(row.name),
    cover: addresses.get(coverOf(row)) ?? "",
    count: Number(row.image_count ?? 0),
  }));
}

/** The one way to the stock's catalogue, and to what a person keeps of it. */
export const apiStockSource = {
  listCategories,
  listCollections,
  getImages,
  getSimilar,
  getMediumUrl,
  listBoards,
  listSavedIds,
  setSaved,
  toggleImageInBoard,
  createBoard,
  renameBoard,
  deleteBoard,
};
