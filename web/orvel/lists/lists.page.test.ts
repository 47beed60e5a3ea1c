/*
 * Tries the page cache, the collection, a storage key and the wall's loader, the last against a
 * fake service. Each letter of a string is one item, so whole lists can be compared as text. The
 * fake looks its table of pages up at each call, so a test changes what the service tells by
 * writing to the table between requests. The loader starts its first load by itself, which is why
 * the wall tests wait before they check.
 */
import { createRoot } from "solid-js";
import { afterEach, expect, it, vi } from "vitest";
import type { MediaItem } from "../client";
import { createMediaCollection } from "./collection";
import { createGridFeedLoader } from "./grid-feed";
import { createPageCache, PageChangedError, slotOf } from "./page-cache";
import { userScopedStorageKey } from "./validate";

const item = (id: string, more: Partial<MediaItem> = {}): MediaItem => ({
  id,
  mediaType: "image",
  title: id,
  width: 3,
  height: 2,
  aspectRatio: 1.5,
  src: "/a",
  previewUrl: "/a",
  dominantColor: "#112233",
  ...more,
});
const items = (ids: string) => [...ids].map((id) => item(id));

it("keeps the places of all items, and the items of the first and the last pages", () => {
  const cache = createPageCache(2, slotOf);
  const ids = () =>
    cache
      .slots()
      .map(({ id }) => id)
      .join("");
  cache.put(items("ab"), null, "c1");
  cache.put(items("bcd"), "c1", "c2");
  cache.put(items("e"), "c2", null);
  // The b of the second page belongs to the first, so page 1 holds c and d. With room for two,
  // page 1 went when e came, as the first page and the newest stay: c keeps its place but not its
  // item.
  expect([ids(), cache.get("a")?.id, cache.get("c"), cache.has("c"), cache.missing(["e", "c"])]).toEqual([
    ...["abcde", "a", undefined, true],
    1,
  ]);
  // The same items in another order count as a changed page, and the throw comes before anything
  // is stored.
  expect(() => cache.put(items("dbc"), "c1", "c2", 1)).toThrow(PageChangedError);
  expect(ids()).toBe("abcde");
  cache.put(items("bcd"), "c1", "c2", 1);
  // All three pages are in memory now, over the capacity of two: the call to missing above holds
  // pages 1 and 2, and page 0 stays anyway.
  expect([cache.get("c")?.id, cache.missing(["e", "c"])]).toEqual(["c", null]);
  expect(() => cache.put(items("f"), "c3", "c2")).toThrow("Repeated cursor");
  // Somebody has deleted one, and what stood behind has moved up.
  cache.put(items("bde"), "c1", "c4", 1);
  // Page 1 shrinks to d: b and e belong to other pages, and c, no longer told of, loses its place.
  expect([ids(), cache.has("c"), cache.get("d")?.id]).toEqual(["abde", false, "d"]);
  cache.prepend(item("b"));
  // The added b hides the one in its old place, so it isn't listed twice.
  expect(ids()).toBe("bade");
});

it("shows what the person has changed also in lists that come later", () => {
  const collection = createRoot(() => createMediaCollection(items("ab")));
  collection.update("a", { title: "New" });
  collection.remove("b");
  expect(collection.reconcile(items("abc")).map(({ title }) => title)).toEqual(["New", "c"]);
  collection.retain(items("c"));
  // The record of a was forgotten one line above; its new title comes back from the kept edit, and
  // b stays deleted.
  collection.retain(items("abc"));
  expect(collection.items().map(({ title }) => title)).toEqual(["New", "c"]);
  collection.prepend(items("b"));
  collection.retain(items("a"));
  // Prepending has undone the deletion of b, and retain keeps it as the person's own although the
  // list has just a.
  expect(collection.items().map(({ id }) => id)).toEqual(["b", "a"]);
});

it("keeps what belongs to nobody under a name of its own", () => {
  expect(userScopedStorageKey("a:", " ")).toBe("a:vv7pym");
});

let dispose = () => {};
afterEach(() => dispose());

interface Page {
  ids: string;
  seed?: number;
  next?: string | null;
}
/** A wall whose service answers with these pages by their cursors. */
function openWall(pages: Record<string, Page>) {
  const collection = createRoot(() => createMediaCollection());
  const feed = vi.fn(async ({ cursor }: { cursor?: string | null }) => {
    const { ids, seed = 0.5, next = null } = pages[cursor ?? "first"]!;
    return { items: items(ids), seed, nextCursor: next, hasMore: next !== null };
  });
  return createRoot((end) => {
    dispose = end;
    const loader = createGridFeedLoader({ feed }, () => "ada", collection, { seed: null });
    return { loader, collection, feed };
  });
}
/**
 * Loading and retrying set pending before they first wait, so this can't pass ahead of the
 * request.
 */
const rest = (loader: { state(): { pending: boolean } }) =>
  vi.waitFor(() => expect(loader.state().pending).toBe(false));

it("keeps its pictures when a further page belongs to another order", async () => {
  const pages: Record<string, Page> = { first: { ids: "ab", next: "c1" }, c1: { ids: "cd", seed: 0.6 } };
  const { loader, collection } = openWall(pages);
  await rest(loader);
  await loader.load(true);
  expect([loader.state().error, collection.items().length]).toEqual([
    "Could not load more images. Try again.",
    2,
  ]);
  // A service that tells the same for ever.
  pages.c1 = { ids: "ab", next: "c2" };
  // A failed page doesn't move the cursor, so this asks for c1 again. Both of its items are known
  // and yet a further page is named, which the list refuses.
  loader.retry();
  await rest(loader);
  expect(loader.state().error).toBe("Could not load more images. Try again.");
  pages.c1 = { ids: "cd" };
  loader.retry();
  await rest(loader);
  expect([loader.state().error, collection.items().length]).toEqual(["", 4]);
});

it("brings back pages that scrolled far away, also as they are now when they have changed", async () => {
  const pages: Record<string, Page> = { first: { ids: "0", next: "1" } };
  // Twelve pages of one item each: 0 first, then a to k.
  for (let at = 1; at < 12; at++)
    pages[at] = { ids: String.fromCharCode(96 + at), next: at < 11 ? `${at + 1}` : null };
  const { loader, collection, feed } = openWall(pages);
  await rest(loader);
  while (loader.state().nextCursor) await loader.load(true);
  // Eight pages stay in memory, the first and the last seven, so a is a place without an item.
  expect([loader.slots().length, collection.items().length, collection.get("a")]).toEqual([12, 8, undefined]);
  loader.ensure(["a"]);
  await vi.waitFor(() => expect(collection.get("a")?.id).toBe("a"));
  // Twelve pages on the way down and one to bring a back.
  expect(feed).toHaveBeenCalledTimes(13);
  pages.first = { ids: "x", next: "1" };
  pages[2] = { ids: "y", next: "3" };
  loader.ensure(["b"]);
  // Page 2 now tells y in place of b, so the list is read anew from its start, three pages far, to
  // reach where the person was. That also brings x.
  await vi.waitFor(() => expect(loader.slots().map(({ id }) => id)).toEqual(["x", "a", "y"]));
  expect(loader.state()).toMatchObject({ pending: false, error: "", nextCursor: "3" });
});
