import { batch, createSignal, untrack } from "solid-js";
import type { MediaItem } from "../client/record";

/** What lists need to place an item. */
export type MediaSlot = Pick<MediaItem, "id" | "aspectRatio" | "width" | "height" | "createdAt">;

/** A page that was fetched again is no longer what it was. */
export class PageChangedError extends Error {
  override name = "PageChangedError";
}

/** What stays of every page that was ever loaded. */
export interface KeptPage<Slot> {
  index: number;
  /** How many items stand before it. */
  start: number;
  /** Brings it again. */
  cursor: string | null;
  next: string | null;
  /** Of those that no page before it has told of. */
  slots: readonly Slot[];
}

export const slotOf = ({ id, aspectRatio, width, height, createdAt }: MediaSlot): MediaSlot => ({
  id,
  aspectRatio,
  width,
  height,
  ...(createdAt && { createdAt }),
});

/**
 * An endless list: the places of all items, and the items of the first page and of the last ones that were needed. The
 * first one can't be had again: its answer would tell of what has come since.
 */
export function createPageCache<Item, Slot extends { id: string }>(
  capacity: number,
  toSlot: (item: Item) => Slot,
) {
  const [pages, setPages] = createSignal<readonly KeptPage<Slot>[]>([]);
  const [slots, setSlots] = createSignal<readonly Slot[]>([]);
  const [version, setVersion] = createSignal(0);
  const owners = new Map<string, number>();
  /** By the number of their page, the one that was stored last at the end. */
  const bodies = new Map<number, ReadonlyMap<string, Item>>();
  const prepended = new Map<string, Item>();
  let held = new Set<number>();

  const change = () => void setVersion((before) => before + 1);
  function place(all = untrack(pages)): void {
    const first = [...prepended.values()].reverse().map(toSlot);
    const rest = all.flatMap(({ slots }) => slots).filter(({ id }) => !prepended.has(id));
    setPages(all);
    setSlots([...first, ...rest]);
  }
  const find = (id: string): Item | undefined =>
    prepended.get(id) ?? bodies.get(owners.get(id) ?? -1)?.get(id);

  function evict(): void {
    const stored = [...bodies.keys()].at(-1);
    for (const page of bodies.keys()) {
      if (bodies.size <= capacity) return;
      if (page > 0 && page !== stored && !held.has(page)) bodies.delete(page);
    }
  }

  /** What was deleted since leaves the list, and others have moved up behind the rest. */
  function renew(page: KeptPage<Slot>, told: readonly Slot[], next: string | null): void {
    const ids = new Set(told.map(({ id }) => id));
    const left = page.slots.filter(({ id }) => ids.has(id));
    const isWhole = left.length === page.slots.length;
    const isSame =
      left.length > 0 &&
      left.every((slot, at) => JSON.stringify(slot) === JSON.stringify(told[at])) &&
      (!isWhole || (page.next === next && told.length === left.length));
    if (!isSame) throw new PageChangedError();
    if (isWhole) return;
    for (const { id } of page.slots) if (!ids.has(id)) owners.delete(id);
    place(untrack(pages).with(page.index, { ...page, slots: left }));
  }

  return {
    pages,
    slots,
    /** Those in memory. */
    items(): Item[] {
      version();
      return slots().flatMap(({ id }) => find(id) ?? []);
    },
    /** Those of one page; undefined while they aren't in memory. */
    itemsOf(page: number): Item[] | undefined {
      version();
      const body = bodies.get(page);
      return body && [...body.values()];
    },
    get(id: string): Item | undefined {
      version();
      return find(id);
    },
    has(id: string): boolean {
      version();
      return owners.has(id) || prepended.has(id);
    },
    /** The page that has told of an item. */
    owner: (id: string): number | undefined => owners.get(id),
    /** Adds a page, or brings back the items of an earlier one. */
    put: (list: readonly Item[], cursor: string | null, next: string | null, page?: number): void =>
      batch(() => {
        const all = untrack(pages);
        const index = page ?? all.length;
        const body = new Map<string, Item>();
        for (const item of list) {
          const { id } = toSlot(item);
          if ((owners.get(id) ?? index) === index && !body.has(id)) body.set(id, item);
        }
        const told = [...body.values()].map(toSlot);
        const before = all[index];
        if (before) renew(before, told, next);
        else {
          if (next && all.some((page) => page.next === next)) throw new Error("Repeated cursor");
          for (const id of body.keys()) owners.set(id, index);
          const last = all.at(-1);
          const start = last ? last.start + last.slots.length : 0;
          place([...all, { index, start, cursor, next, slots: told }]);
        }
        bodies.delete(index);
        bodies.set(index, body);
        evict();
        change();
      }),
    /** Changes an item that is in memory. */
    update(id: string, alter: (item: Item) => Item): void {
      const page = owners.get(id) ?? -1;
      const body = bodies.get(page);
      const item = body?.get(id);
      if (item === undefined) return;
      bodies.set(page, new Map(body).set(id, alter(item)));
      change();
    },
    /** Keeps the items of these pages, however many they are. */
    hold(next: Iterable<number>): void {
      held = new Set(next);
      evict();
      change();
    },
    /** Holds what is on screen; answers a page that has to be fetched again for it. */
    missing(ids: readonly string[]): number | null {
      held = new Set(ids.flatMap((id) => owners.get(id) ?? []));
      return [...held].find((page) => !bodies.has(page)) ?? null;
    },
    /** So many pages lie before the end of what is held, that one included. */
    reach: (): number => Math.max(0, ...held) + 1,
    prepend: (item: Item): void =>
      batch(() => {
        const { id } = toSlot(item);
        prepended.delete(id);
        prepended.set(id, item);
        place();
        change();
      }),
    clear: (): void =>
      batch(() => {
        for (const map of [owners, bodies, prepended]) map.clear();
        held.clear();
        place([]);
        change();
      }),
  };
}
