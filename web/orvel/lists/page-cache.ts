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

export const slotOf = ({ id, aspectRatio, width, height, createdAt }: MediaSlot): MediaSlot => ({
  id,
  aspectRatio,
  width,
  height,
  ...(createdAt && { createdAt }),
});
const isSameSlot = (a: MediaSlot, b: MediaSlot | undefined) =>
  a.id === b?.id && a.aspectRatio === b.aspectRatio && a.width === b.width && a.height === b.height;

export interface PageCache<Item extends MediaSlot = MediaItem> {
  slots: Accessor<readonly MediaSlot[]>;
  items(): Item[];
  get(id: string): Item | undefined;
  has(id: string): boolean;
  /** The cursor that fetched a page. */
  cursor(page: number): string | null;
  /** Adds a page, or brings back the items of an earlier one. */
  put(items: readonly Item[], cursor: string | null, next: string | null, page?: number): void;
  /** Notes what is on screen; answers a page that has to be fetched again for it. */
  missing(ids: readonly string[]): number | null;
  /** So many pages lie before the end of what is on screen, that one included. */
  reach(): number;
  prepend(item: Item): void;
  clear(): void;
}

/**
 * An endless list: the places of all items, and the items of the first page and of the last ones that were needed. The
 * first one can't be had again: its answer would tell of what has come since.
 */
export function createPageCache<Item extends MediaSlot = MediaItem>(capacity: number): PageCache<Item> {
  const pages: Page[] = [];
  const owners = new Map<string, number>();
  const bodies = new Map<number, ReadonlyMap<string, Item>>();
  const prepended = new Map<string, Item>();
  let wanted = new Map<string, Item | undefined>();
  let pinned = new Set<number>();
  const [slots, setSlots] = createSignal<readonly MediaSlot[]>([]);
  const [version, setVersion] = createSignal(0);
  const change = (next?: readonly MediaSlot[]) =>
    batch(() => {
      if (next) setSlots(next);
      setVersion((before) => before + 1);
    });

  const find = (id: string): Item | undefined =>
    prepended.get(id) ?? wanted.get(id) ?? bodies.get(owners.get(id) ?? -1)?.get(id);

  function items(): Item[] {
    version();
    const all = new Map<string, Item>();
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
      const others = [...bodies.keys()].filter((page) => page > 0 && page !== stored);
      const oldest = others.find((page) => !pinned.has(page)) ?? others[0];
      if (oldest === undefined) return;
      bodies.delete(oldest);
    }
  }

  function add(placed: MediaSlot[], cursor: string | null, next: string | null): number {
    const fresh = placed.filter(({ id }) => !owners.has(id));
    if (next && fresh.length === 0) throw new Error("Non-advancing page");
    if (next && pages.some((page) => page.next === next)) throw new Error("Repeated cursor");
    const page = pages.push({ cursor, next, slots: placed }) - 1;
    for (const { id } of fresh) owners.set(id, page);
    const added = fresh.filter(({ id }) => !prepended.has(id));
    if (added.length > 0) setSlots([...untrack(slots), ...added]);
    return page;
  }

  /** What was deleted since leaves the list, and others have moved up behind the rest. */
  function renew(
    page: number,
    placed: readonly MediaSlot[],
    cursor: string | null,
    next: string | null,
  ): void {
    const before = pages[page];
    const told = new Set(placed.map(({ id }) => id));
    const left = before?.slots.filter(({ id }) => told.has(id)) ?? [];
    const isWhole = left.length === before?.slots.length;
    const isSame =
      before?.cursor === cursor &&
      left.length > 0 &&
      left.every((slot, at) => isSameSlot(slot, placed[at])) &&
      (!isWhole || (before.next === next && placed.length === left.length));
    if (!isSame) throw new PageChangedError();
    if (isWhole) return;
    const gone = new Set(before.slots.flatMap(({ id }) => (told.has(id) ? [] : id)));
    before.slots = left;
    for (const id of gone) owners.delete(id);
    setSlots(untrack(slots).filter(({ id }) => !gone.has(id) || prepended.has(id)));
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
    put: (list, cursor, next, page) =>
      batch(() => {
        const placed = list.map(slotOf);
        if (page === undefined) page = add(placed, cursor, next);
        else renew(page, placed, cursor, next);
        bodies.delete(page);
        bodies.set(page, new Map(list.map((item) => [item.id, item])));
        for (const item of list) if (wanted.has(item.id)) wanted.set(item.id, item);
        evict(page);
        change();
      }),
    missing(ids) {
      version();
      wanted = new Map(ids.map((id) => [id, find(id)]));
      pinned = new Set(ids.flatMap((id) => owners.get(id) ?? []));
      const lost = ids.find((id) => owners.has(id) && !find(id));
      return lost === undefined ? null : owners.get(lost)!;
    },
    reach: () => Math.max(0, ...pinned) + 1,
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
