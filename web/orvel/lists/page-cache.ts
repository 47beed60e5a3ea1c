import { type Accessor, batch, createSignal, untrack } from "solid-js";
import type { MediaItem } from "../client/record";

/** What lists need to place an item. */
export type MediaSlot = Pick<MediaItem, "id" | "aspectRatio" | "width" | "height" | "createdAt">;

/** A page that was fetched again is no longer what it was. */
export class PageChangedError extends Error {
  override name = "PageChangedError";
}

interface Page {
  cursor: string | null;
  next: string | null;
  slots: MediaSlot[];
}

export const slotOf = ({ id, aspectRatio, width, height, createdAt }: MediaItem): MediaSlot => ({
  id,
  aspectRatio,
  width,
  height,
  ...(createdAt && { createdAt }),
});
const isSameSlot = (a: MediaSlot, b: MediaSlot | undefined) =>
  a.id === b?.id && a.aspectRatio === b.aspectRatio && a.width === b.width && a.height === b.height;

export interface PageCache {
  slots: Accessor<readonly MediaSlot[]>;
  items(): MediaItem[];
  get(id: string): MediaItem | undefined;
  has(id: string): boolean;
  /** The cursor that fetched a page. */
  cursor(page: number): string | null;
  /** Adds a page, or brings back the items of an earlier one. */
  put(items: readonly MediaItem[], cursor: string | null, next: string | null, page?: number): MediaItem[];
  /** Notes what is on screen; answers a page that has to be fetched again for it. */
  missing(ids: readonly string[]): number | null;
  prepend(item: MediaItem): void;
  clear(): void;
}

/** An endless list: the places of all items, and the items of the last `capacity` pages. */
export function createPageCache(capacity: number): PageCache {
  const pages: Page[] = [];
  const owners = new Map<string, number>();
  const bodies = new Map<number, ReadonlyMap<string, MediaItem>>();
  const prepended = new Map<string, MediaItem>();
  let wanted = new Map<string, MediaItem | undefined>();
  let pinned = new Set<number>();
  const [slots, setSlots] = createSignal<readonly MediaSlot[]>([]);
  const [version, setVersion] = createSignal(0);
  const change = (next?: readonly MediaSlot[]) =>
    batch(() => {
      if (next) setSlots(next);
      setVersion((before) => before + 1);
    });

  const find = (id: string): MediaItem | undefined =>
    prepended.get(id) ?? wanted.get(id) ?? bodies.get(owners.get(id) ?? -1)?.get(id);

  function items(): MediaItem[] {
    version();
    const all = new Map<string, MediaItem>();
    for (const item of [
      ...[...prepended.values()].reverse(),
      ...[...bodies.values()].flatMap((body) => [...body.values()]),
    ]) {
      if (!all.has(item.id)) all.set(item.id, item);
    }
    return [...all.values()];
  }

  function evict(stored: number): void {
    while (bodies.size > capacity) {
      const others = [...bodies.keys()].filter((page) => page !== stored);
      const oldest = others.find((page) => !pinned.has(page)) ?? others[0];
      if (oldest === undefined) return;
      bodies.delete(oldest);
    }
  }

  return {
    slots,
    items,
    get(id) {
      version();
      return find(id);
    },
    has(id) {
      version();
      return owners.has(id) || prepended.has(id);
    },
    cursor: (page) => pages[page]?.cursor ?? null,
    put(list, cursor, next, page) {
      const placed = list.map(slotOf);
      let added: MediaSlot[] | undefined;
      if (page !== undefined) {
        const before = pages[page];
        const isSame =
          before?.cursor === cursor &&
          before.next === next &&
          before.slots.length === placed.length &&
          before.slots.every((slot, at) => isSameSlot(slot, placed[at]));
        if (!isSame) throw new PageChangedError();
      } else {
        const fresh = placed.filter(({ id }) => !owners.has(id));
        if (next && fresh.length === 0) throw new Error("Non-advancing page");
        page = pages.push({ cursor, next, slots: placed }) - 1;
        for (const { id } of fresh) owners.set(id, page);
        added = fresh.filter(({ id }) => !prepended.has(id));
      }
      bodies.delete(page);
      bodies.set(page, new Map(list.map((item) => [item.id, item])));
      for (const item of list) if (wanted.has(item.id)) wanted.set(item.id, item);
      evict(page);
      change(added?.length ? [...untrack(slots), ...added] : undefined);
      return untrack(items);
    },
    missing(ids) {
      version();
      wanted = new Map(ids.map((id) => [id, find(id)]));
      pinned = new Set(ids.flatMap((id) => owners.get(id) ?? []));
      const lost = ids.find((id) => owners.has(id) && !find(id));
      return lost === undefined ? null : owners.get(lost)!;
    },
    prepend(item) {
      prepended.delete(item.id);
      prepended.set(item.id, item);
      change([slotOf(item), ...untrack(slots).filter(({ id }) => id !== item.id)]);
    },
    clear() {
      pages.length = 0;
      for (const map of [owners, bodies, prepended, wanted]) map.clear();
      pinned.clear();
      change([]);
    },
  };
}
