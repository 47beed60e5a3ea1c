/*
 * Checks the stock from outside: a fake service answers by method and path and records what was
 * asked, so the tests can tell which way a listing, search or download took. Others hand in their
 * own clock, tasks or loaders. The modules keep their state from one test to the next, including
 * signed addresses and the pause after a failed listing, so ids and the order of the tests matter.
 * Signing in decides between the real catalogue and the demo.
 */
import type { StockRow } from "@contracts/stock";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, it, vi } from "vitest";
import {
  apiStockSource,
  createStockPageCache,
  downloadProgress,
  fetchStockImageBlob,
  rememberStockState,
  runWhenIdle,
  type StockImagePage,
  setStockViewer,
  takeRememberedStockState,
  thumbSigningDown,
  thumbsSigned,
} from ".";
import { parseHexColor, readDominantColors, toStockImage } from "./image";
import { stockPageOf } from "./page";

// Undoes the sign-in, the stubbed globals and the false clock, but not what the stock's modules
// remember.
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * A picture with all that the catalogue can tell, so that a test names only what differs.
 */
const row = (id: number, more: Partial<StockRow> = {}): StockRow => ({
  id,
  title: `Picture ${id}`,
  category: ["Nature"],
  aspect_ratio: "portrait",
  color_tags: ["Green"],
  dominant_colors: ["#00AA44"],
  width: 1200,
  height: 1600,
  migrated_micro_url: null,
  migrated_thumbnail_url: `https://stock.example/${id}`,
  ...more,
});
const rows = (from: number, count: number) => Array.from({ length: count }, (_, index) => row(from + index));
/**
 * The signed form is the address with "?signed" behind it, which makes it easy to see in an
 * expectation.
 */
const signedUrls = (listed: StockRow[]) =>
  Object.fromEntries(listed.map(({ migrated_thumbnail_url: url }) => [url, `${url}?signed`]));

/**
 * Written just as the fake service lists them, so they serve both as handlers' names and as
 * expected entries.
 */
const LIST = "POST /backend/functions/v1/stock-list";
const GRID = "POST /backend/rpc/get_paginated_images_grid_only";
const SIGN = "POST /backend/functions/v1/batch-sign-urls";

it("reads what the catalogue tells of a picture", () => {
  const image = toStockImage(
    row(7, {
      title: null,
      category: ["Food", "Drinks", "Food", "Elsewhere"],
      aspect_ratio: null,
      width: 0,
      dominant_colors: ["#ABCDEF", { hex: "#00FF00" }, "red", {}],
    }),
    { thumbUrl: "" },
  );
  // "Food" and "Drinks" belong to one category, which is listed once, and "Elsewhere" to none. The
  // width of 0 discards the height of 1600 as well, so both come from the landscape shape. "red"
  // and the empty object are no colours.
  expect(image).toMatchObject({
    id: "7",
    title: "Untitled",
    categories: ["food & drink"],
    aspect: "4:3",
    width: 1024,
    height: 768,
    colorTags: ["green"],
    dominantColors: ["#abcdef", "#00ff00"],
  });
  expect(readDominantColors("none")).toEqual([]);
  // Spaces around the digits and a missing "#" are fine; three or seven digits are not.
  expect([" 0080fF ", "#0080ff", "#08f", "#0080ff0"].map(parseHexColor)).toEqual([
    { r: 0, g: 128, b: 255 },
    { r: 0, g: 128, b: 255 },
    null,
    null,
  ]);
});

it("lists 130 pictures in three pages, and asks nothing for what is no colour", async () => {
  signInHere("ada");
  const all = rows(1, 130);
  const asked = fakeService({
    [LIST]: ({ json }) => {
      // Cuts 130 rows into 60, 60 and 10.
      const found = all.slice(json.page * 60, json.page * 60 + 60);
      return { success: true, rows: found, total: 130, signedUrls: signedUrls(found) };
    },
  });
  const pages: StockImagePage[] = [];
  // Follows nextPage as a browsing person would, until it is null.
  for (let next: number | null = 0; next !== null; next = pages.at(-1)!.nextPage) {
    pages.push(await apiStockSource.getImages(next, {}));
  }
  expect(pages.map(({ images }) => images.length)).toEqual([60, 60, 10]);
  expect(pages[0]!.images[0]!.thumbUrl).toBe("https://stock.example/1?signed");
  // Three listings and no request to sign, because the signed addresses came along with the rows.
  expect(asked).toEqual([LIST, LIST, LIST]);
  // Two digits are no colour, so the empty page is made without asking; the count of requests
  // below stays at three.
  expect(await apiStockSource.getImages(0, { color: "#12" })).toEqual({
    images: [],
    total: 0,
    hasMore: false,
    nextPage: null,
  });
  expect(asked).toHaveLength(3);
  // The edge of a page: 60 pictures fill page 0 exactly, and the 61st makes a page 1.
  expect([stockPageOf([], 0, 60).hasMore, stockPageOf([], 0, 61).nextPage]).toEqual([false, 1]);
});

it("searches for the words themselves where nothing else finds anything", async () => {
  signInHere("ada");
  const asked = fakeService({
    "POST /backend/functions/v1/stock-search": () => answer(500, { error: "internal" }),
    "POST /backend/functions/v1/generate-query-embedding": () => answer(501, { error: "no_embeddings" }),
    // Gets its turn only after the search has failed and no embedding could be had; without one
    // the search by meaning isn't called at all.
    [LIST]: ({ json }) => ({
      success: true,
      rows: [row(601)],
      total: 1,
      signedUrls: signedUrls([row(601)]),
      json,
    }),
  });
  const found = await apiStockSource.getImages(0, { query: " lemon ", category: "nature" });
  expect(found.images.map(({ id }) => id)).toEqual(["601"]);
  expect(asked.map((name) => name.split("/").pop())).toEqual([
    "stock-search",
    "generate-query-embedding",
    "stock-list",
  ]);
});

it("takes the direct way for five minutes after a listing failed, and shows pictures that can't be signed", async () => {
  // Only Date is false, so promises and real timers go on as usual.
  vi.useFakeTimers({ toFake: ["Date"] });
  // Lasts far longer than the five minutes by which the clock is moved below.
  signInHere("ada", { expiresAt: Date.now() + 1e9 });
  let isBroken = true;
  const asked = fakeService({
    [LIST]: () => (isBroken ? answer(500, { error: "internal" }) : { success: true, rows: [], total: 0 }),
    // The shape in which a procedure tells a page: a list with one entry that holds rows and
    // pagination.
    [GRID]: () => ({ data: [{ data: [row(501)], pagination: { totalItems: 1 } }] }),
  });
  const { images } = await apiStockSource.getImages(0, {});
  // The fake service has no answer for signing, so the picture keeps its unsigned address and is
  // shown all the same.
  expect(images.map(({ thumbUrl }) => thumbUrl)).toEqual(["https://stock.example/501"]);
  // A list with such an address isn't worth keeping, which is what thumbsSigned tells the page
  // cache.
  expect([thumbSigningDown(), thumbsSigned(images)]).toEqual([true, false]);
  isBroken = false;
  // The listing works again by now but isn't asked, since the pause still runs.
  await apiStockSource.getImages(0, { category: "nature" });
  // Signing is tried again the second time, because an address that couldn't be signed isn't
  // remembered.
  expect(asked).toEqual([LIST, GRID, SIGN, GRID, SIGN]);
  // Exactly at the end of the pause the listing is asked again. That end lies five minutes ahead
  // of the real clock, so a later test in this module that lists for a signed-in person would
  // still take the direct way.
  vi.setSystemTime(Date.now() + 5 * 60_000);
  await apiStockSource.getImages(0, {});
  // The listing answers with no rows, so there is nothing to sign.
  expect(asked.slice(5)).toEqual([LIST]);
});

it("offers a hundred pictures to people without an account, to filter by the same means", async () => {
  const lemon = { ...row(1), title: "Lemons all over", thumb_url: "https://stock.example/lemon" };
  const asked = fakeService({
    "GET /stock-service/demo/list": () => ({
      images: [lemon, { ...row(2, { aspect_ratio: "landscape" }), collection_ids: ["soft"] }],
      collections: [{ id: "soft", name: "Soft", count: "x" }, { id: 5 }],
    }),
  });
  // Nobody is signed in here, so each call is answered from the demo's list.
  const idsOf = async (filter: object) =>
    (await apiStockSource.getImages(0, filter)).images.map(({ id }) => id);
  expect(await idsOf({})).toEqual(["1", "2"]);
  // Picture 2 is tagged green as well but has no lemon: one word of two isn't enough.
  expect(await idsOf({ query: "lemon green" })).toEqual(["1"]);
  expect(await idsOf({ orientation: "landscape" })).toEqual(["2"]);
  expect(await idsOf({ collectionId: "soft" })).toEqual(["2"]);
  expect(await idsOf({ savedOnly: true })).toEqual([]);
  // The entry without a name is left out, and a count that is no number becomes 0.
  expect(await apiStockSource.listCollections()).toEqual([{ id: "soft", name: "Soft", cover: "", count: 0 }]);
  // All calls above, the collections included, share one request.
  expect(asked).toHaveLength(1);
});

it("shares and keeps what was loaded a short while ago", async () => {
  let now = 0;
  const page = vi.fn(async () => stockPageOf([], 0, 0));
  const similar = vi.fn(async () => []);
  let isKeeping = true;
  const cache = createStockPageCache({ page, similar, keep: () => isKeeping }, () => now);
  const first = cache.firstPage({ query: "sea" });
  // The same promise, not just an equal page: the second call joins the first, and spaces around
  // the text don't matter.
  expect(cache.firstPage({ query: " sea " })).toBe(first);
  // A page that is still loading isn't ready yet.
  expect(cache.readyFirstPage({ query: "sea" })).toBeNull();
  await first;
  expect(cache.readyFirstPage({ query: "sea" })?.at).toBe(0);
  // With "sea" these make 41 pages, one more than are kept, so the oldest goes and category "0"
  // stays.
  for (let index = 0; index < 40; index++) await cache.firstPage({ category: String(index) });
  expect(cache.readyFirstPage({ query: "sea" })).toBeNull();
  expect(cache.readyFirstPage({ category: "0" })).not.toBeNull();
  // A page is too old as soon as its five minutes are full, not only after them.
  now = 5 * 60_000;
  expect(cache.readyFirstPage({ category: "0" })).toBeNull();

  isKeeping = false;
  await cache.firstPage({ category: "unsigned" });
  isKeeping = true;
  const calls = page.mock.calls.length;
  await cache.firstPage({ category: "unsigned" });
  await cache.firstPage({ savedOnly: true });
  await cache.firstPage({ savedOnly: true });
  // One for the list that wasn't worth keeping, and two for what a person keeps, which is never
  // cached.
  expect(page.mock.calls.length - calls).toBe(3);
  cache.dispose();
  // After dispose a guess isn't loaded any more.
  cache.prefetchSimilar("1");
  expect(similar).not.toHaveBeenCalled();
});

it("runs four tasks at a time, and none that nobody wants any more", async () => {
  let running = 0;
  let most = 0;
  let done = 0;
  const task = async () => {
    // Counts itself in before comparing, so `most` holds the highest number that ran at once.
    most = Math.max(most, ++running);
    await new Promise((turn) => setTimeout(turn, 5));
    running--;
    done++;
  };
  // The sixth finished task ends the wish. At five finished, four more may be under way, so at
  // most nine of the ten ever run.
  runWhenIdle(Array(10).fill(task), () => done < 6);
  await vi.waitFor(() => expect(done).toBeGreaterThanOrEqual(6));
  // Leaves time for tasks that would wrongly start afterwards.
  await new Promise((turn) => setTimeout(turn, 50));
  expect(most).toBeLessThanOrEqual(4);
  expect(done).toBeLessThan(10);
});

it("remembers what one person saw for ten minutes", () => {
  const state = {
    tab: "library" as const,
    category: null,
    collectionId: null,
    boardId: "",
    queryDraft: "",
    appliedQuery: "",
    orientation: "all" as const,
    images: [],
    savedIds: [],
    page: 0,
    hasMore: false,
    scrollTop: 300,
    fetchedAt: 1000,
  };
  setStockViewer("ada");
  rememberStockState("ada", state);
  // Ten minutes after 1000 to the millisecond still counts; one more, below, doesn't.
  expect(takeRememberedStockState("ada", 601_000)?.scrollTop).toBe(300);
  // Bob isn't the viewer, so his state neither is kept nor pushes out Ada's.
  rememberStockState("bob", { ...state, scrollTop: 1 });
  expect(takeRememberedStockState("ada", 1000)?.scrollTop).toBe(300);
  expect(takeRememberedStockState("ada", 601_001)).toBeNull();
  rememberStockState("ada", state);
  // A state this many pages deep isn't kept, and the earlier one is gone, too.
  rememberStockState("ada", { ...state, page: 6 });
  expect(takeRememberedStockState("ada", 1000)).toBeNull();
  rememberStockState("ada", state);
  // A change of viewer forgets the state, even when the first person comes straight back.
  setStockViewer("bob");
  setStockViewer("ada");
  expect(takeRememberedStockState("ada", 1000)).toBeNull();
});

it("says why a picture can't be had, and asks elsewhere only when that may help", async () => {
  const image = { id: "5", title: "Red  Sunset", thumbUrl: "" };
  const DOWNLOAD = "GET /stock-service/download";
  const OTHER = "GET /backend/functions/v1/download-proxy-png";
  let asked = fakeService({ [DOWNLOAD]: () => answer(429, { message: "Come back tomorrow" }) });
  expect(await fetchStockImageBlob(image, "large")).toEqual({ error: "Come back tomorrow" });
  // The proxy isn't asked after a 429.
  expect(asked).toEqual([DOWNLOAD]);
  asked = fakeService({ [DOWNLOAD]: () => new Response("no JSON", { status: 429 }) });
  expect(await fetchStockImageBlob(image, "large")).toEqual({ error: "You hit your daily download limit" });

  asked = fakeService({
    [DOWNLOAD]: () => {
      // A connection that breaks is no answer about the limit, so the proxy gets its turn.
      throw new TypeError("Failed to fetch");
    },
    [OTHER]: () => new Response("picture", { headers: { "Content-Type": "image/png" } }),
  });
  // The response names no file, so the name comes from title and size, and the two spaces in the
  // title become one hyphen.
  expect(await fetchStockImageBlob(image, "large")).toMatchObject({
    filename: "red-sunset-large.png",
    contentType: "image/png",
  });
  expect(asked).toEqual([DOWNLOAD, OTHER]);
  // Nothing answers at either address now, which gives the general sentence.
  fakeService({});
  expect(await fetchStockImageBlob(image, "large")).toEqual({ error: "Couldn’t download this image" });
  // The progress is emptied after failures as well.
  expect(downloadProgress()).toBeNull();
});
