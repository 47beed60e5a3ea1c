/*
 * Holds the library of references, the selection and the status filter at module level and sends
 * changes to the service. Components read the exported accessors, so a write here redraws them.
 * Changes of status, fields and tags go through updateTasteItemsOptimistically, which alters the
 * store first, then awaits the save, and undoes the change when the save throws. Loading, adding
 * and deleting write to the store themselves.
 */
import {
  judgeTaste,
  listTaste,
  removeTaste,
  saveTaste,
  TASTE_STATUSES,
  type TasteFacet,
  type TasteFields,
  type TasteItem,
  type TasteStatus,
} from "@contracts/taste";
import { NO_TILES, type TileSelection } from "@library/tiles/tile-selection";
import { ask } from "@service/studio/ask";
import { tellFailure, toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal } from "solid-js";
import { createStore, produce, reconcile, unwrap } from "solid-js/store";
import { humanTag } from "./folders";

// What the page knows of the library. It outlives a visit of the page.

const [library, setLibrary] = createStore<{ items: TasteItem[] }>({ items: [] });
export const tasteItems = (): readonly TasteItem[] => library.items;

const [loadError, setLoadError] = createSignal<string | null>(null);
const [isLoaded, setLoaded] = createSignal(false);
export const tasteLoadError = loadError;
export const isTasteLoaded = isLoaded;

/** The addresses of pictures hold for an hour. */
const FRESH_MS = 45 * 60_000;
/**
 * Zero until a load succeeds, so the library counts as stale until then. A failed load doesn't
 * move it. It is a plain variable, so its change alone notifies nobody.
 */
let loadedAt = 0;
/** Thousands of references are megabytes, and not every line is fast. */
const LOADING_MS = 120_000;
export const isTasteFresh = (): boolean => loadError() === null && Date.now() - loadedAt < FRESH_MS;

const [selection, setSelection] = createSignal<TileSelection>(NO_TILES);
export const tasteSelection = selection;
export const selectReferences = setSelection;

const [filter, setFilter] = createSignal<TasteStatus | "all">("all");
/** Which references the curators look at. */
export const statusFilter = filter;
export const setStatusFilter = setFilter;

export async function loadTasteItems(): Promise<void> {
  // Must be read before the next line clears the error: a retry after a failed first load has to
  // show its error too, while a failed refresh of a loaded list stays silent.
  const isFirst = !isLoaded() || loadError() !== null;
  setLoadError(null);
  try {
    const items = await ask(listTaste, { signal: AbortSignal.timeout(LOADING_MS) });
    loadedAt = Date.now();
    // Matching by id keeps the store's objects for known items, so only what differs notifies the
    // page.
    setLibrary("items", reconcile(items, { key: "id" }));
  } catch (error) {
    // What is there can still be worked with.
    if (isFirst) setLoadError(userFacingErrorMessage(error));
  }
  setLoaded(true);
}

/**
 * An item with the same id is replaced and moves to the front, so adding one twice leaves no
 * duplicate.
 */
export const addTasteItem = (item: TasteItem): void =>
  setLibrary("items", (items) => [item, ...items.filter(({ id }) => id !== item.id)]);

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** Changes items at once and saves the change; when that fails, they are as before. */
export async function updateTasteItemsOptimistically(
  ids: readonly string[],
  change: (item: TasteItem) => void,
  save: () => Promise<unknown>,
  verb: string,
): Promise<void> {
  const isMeant = ({ id }: TasteItem) => ids.includes(id);
  // Cloned before the change, because the store is altered in place. The unwrap is needed since
  // structuredClone can't copy a proxy.
  const before = unwrap(library.items)
    .filter(isMeant)
    .map((item) => structuredClone(item));
  setLibrary("items", isMeant, produce(change));
  try {
    await save();
  } catch (error) {
    for (const item of before) {
      const wanted = structuredClone(item);
      // The change runs a second time here, on a copy, to find the fields it touches, so it may
      // depend on nothing but the item and values fixed beforehand. Say a move from pending to
      // approved fails: if the status is still approved it returns to pending, but if it has since
      // become rejected it differs from the wanted value and stays.
      change(wanted);
      // What was changed meanwhile stays.
      const fields = (Object.keys(wanted) as (keyof TasteItem)[]).filter(
        (field) => !isEqual(wanted[field], item[field]),
      );
      setLibrary(
        "items",
        ({ id }) => id === item.id,
        produce((now) => {
          for (const field of fields) {
            if (isEqual(unwrap(now)[field], wanted[field])) Object.assign(now, { [field]: item[field] });
          }
        }),
      );
    }
    tellFailure(`Couldn’t ${verb}`)(error);
  }
}

/** Saves fields of items that are there; an error says what went wrong with the first of them. */
export async function saveItems(items: readonly TasteFields[]): Promise<void> {
  // Errors come inside a normal answer; the throw is what makes the optimistic update undo itself.
  const { errors } = await ask(saveTaste, { body: items });
  if (errors.length) throw new Error(errors[0]);
}

const STATUS_VERBS: Record<TasteStatus, string> = {
  pending: "move back to review",
  approved: "approve",
  rejected: "reject",
};

export async function setTasteItemsStatus(ids: readonly string[], status: TasteStatus): Promise<void> {
  if (!ids.length) return;
  const change = (item: TasteItem) => void (item.status = status);
  await updateTasteItemsOptimistically(
    ids,
    change,
    () => ask(judgeTaste, { body: { ids, status } }),
    STATUS_VERBS[status],
  );
}

export const saveTasteItemFields = (id: string, fields: Omit<TasteFields, "id" | "facet">): Promise<void> =>
  updateTasteItemsOptimistically(
    [id],
    (item) => void Object.assign(item, fields),
    () => saveItems([{ id, ...fields }]),
    "save",
  );

export const hasTag = ({ tags }: TasteItem, facet: TasteFacet, slug: string): boolean =>
  tags.some((tag) => tag.facet === facet && tag.slug === slug);

/** Gives a tag to all of the items, or takes it from them when all have it. */
export async function toggleTag(ids: readonly string[], facet: TasteFacet, slug: string): Promise<void> {
  const items = library.items.filter(({ id }) => ids.includes(id));
  // Settled before any tag changes. With the tag on 2 of 3 items it is false and all three end up
  // with it; with 3 of 3 it is true and all three lose it.
  const isOnAll = items.every((item) => hasTag(item, facet, slug));
  const change = (item: TasteItem) => {
    const others = item.tags.filter((tag) => tag.facet !== facet || tag.slug !== slug);
    item.tags = isOnAll ? others : [...others, humanTag(facet, slug)];
  };
  // Called after the store has changed, so it reads the new tags. It sends those of this one facet
  // and names the facet beside them.
  const save = () =>
    saveItems(
      library.items
        .filter(({ id }) => ids.includes(id))
        .map(({ id, tags }) => ({ id, facet, tags: tags.filter((tag) => tag.facet === facet) })),
    );
  await updateTasteItemsOptimistically(ids, change, save, "save the tags");
}

export const countReferences = (count: number): string =>
  count === 1 ? "1 reference" : `${count} references`;

export async function deleteTasteItems(ids: readonly string[]): Promise<void> {
  if (!ids.length) return;
  const gone = unwrap(library.items).filter(({ id }) => ids.includes(id));
  setLibrary("items", (items) => items.filter(({ id }) => !ids.includes(id)));
  setSelection(NO_TILES);
  try {
    await ask(removeTaste, { body: { ids } });
    toast.success(`Removed ${countReferences(gone.length)}`);
  } catch (error) {
    // The items come back at the head of the list, not in their old places, and the selection
    // stays empty.
    setLibrary("items", (items) => [...gone, ...items]);
    tellFailure("Couldn’t remove")(error);
  }
}

/** The states as the curators' filter shows them. */
export const REVIEW_STATUSES: readonly { value: TasteStatus | "all"; label: string }[] = [
  ...TASTE_STATUSES.map((value) => ({
    value,
    label: { pending: "Review", approved: "Approved", rejected: "Rejected" }[value],
  })),
  { value: "all", label: "All" },
];
