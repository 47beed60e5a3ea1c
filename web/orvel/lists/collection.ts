/*
 * Keeps media items in one store by id, beside two lists of ids: the main order and what the
 * person has added. Edits, owner names and deletions are held apart from the records, so they
 * outlive a record that retain forgets and apply again when the item comes back. Ids become items
 * on reading, where deleted ones drop out. Methods that write several of these do so in one batch,
 * so views don't see records and order out of step.
 */
import { batch, createMemo, createSignal, untrack } from "solid-js";
import { createStore, reconcile as replace, unwrap } from "solid-js/store";
import type { MediaItem } from "../client/record";

type Fields = Partial<MediaItem>;

/**
 * The media of the main list, and what the person has changed since: lists that the service tells later show the same.
 */
export function createMediaCollection(initial: readonly MediaItem[] = []) {
  const [records, setRecords] = createStore<Record<string, MediaItem>>({});
  const [order, setOrder] = createSignal<readonly string[]>([]);
  const [local, setLocal] = createSignal<readonly string[]>([]);
  const [deleted, setDeleted] = createSignal<ReadonlySet<string>>(new Set());
  const [version, setVersion] = createSignal(0);
  const overrides = new Map<string, Fields>();
  const ownerNames = new Map<string, string>();
  // The two maps aren't reactive: reconcile reads version() before it uses them, and this makes
  // its readers run again.
  const raise = () => setVersion((before) => before + 1);

  /** The item itself where nothing is known about it. */
  function merge(item: MediaItem): MediaItem {
    const changes = overrides.get(item.id);
    const ownerUsername = item.ownerId && ownerNames.get(item.ownerId);
    if (!changes && !ownerUsername) return item;
    return { ...item, ...changes, ...(ownerUsername && { ownerUsername }) };
  }
  const store = (items: readonly MediaItem[]) => {
    // Copied, because merge can hand back the caller's own item, and Solid writes later changes
    // into the object it was given.
    for (const item of items) setRecords(item.id, { ...merge(item) });
  };
  const shown = (ids: readonly string[]) =>
    ids.flatMap((id) => (deleted().has(id) ? [] : (records[id] ?? [])));
  const override = (id: string, fields: Fields) => {
    overrides.set(id, { ...overrides.get(id), ...fields });
    raise();
  };
  const change = (id: string, fields: Fields) => {
    // Without this check a change to an unknown id would leave a record of just those fields.
    if (unwrap(records)[id]) setRecords(id, fields);
  };
  // The same ids in the same order keep the old array, so nothing that reads the order runs again.
  const setIfChanged = (ids: readonly string[]) =>
    setOrder((before) =>
      before.length === ids.length && ids.every((id, at) => id === before[at]) ? before : ids,
    );

  function reset(list: readonly MediaItem[]): void {
    batch(() => {
      // Emptied before store, or merge would lay the old changes over the new list.
      overrides.clear();
      ownerNames.clear();
      setDeleted(new Set<string>());
      setLocal([]);
      setRecords(replace({}));
      raise();
      store(list);
      setOrder([...new Set(list.map(({ id }) => id))]);
    });
  }
  reset(initial);

  function reconcile(list: readonly MediaItem[]): MediaItem[] {
    version();
    return list.filter(({ id }) => !deleted().has(id)).map((item) => records[item.id] ?? merge(item));
  }

  return {
    items: createMemo(() => shown(order())),
    localItems: createMemo(() => shown(local())),
    get: (id: string): MediaItem | undefined => (deleted().has(id) ? undefined : records[id]),
    isDeleted: (id: string) => deleted().has(id),
    deletions: () => deleted().size,
    /** Pictures of another list, as the person has changed them, without those that they have deleted. */
    reconcile,
    /** The same for one. */
    current: (item: MediaItem | undefined): MediaItem | undefined => item && reconcile([item])[0],
    append(list: readonly MediaItem[]): MediaItem[] {
      const listed = new Set(order());
      const added = list.filter(({ id }) => {
        const isNew = !listed.has(id) && !deleted().has(id);
        // Noting the id at once also drops repeats within the list: with a and b there, appending
        // b, c, c adds one c.
        listed.add(id);
        return isNew;
      });
      batch(() => {
        store(added);
        setOrder((before) => [...before, ...added.map(({ id }) => id)]);
      });
      return added.map(({ id }) => records[id]!);
    },
    prepend(list: readonly MediaItem[]): void {
      const ids = list.map(({ id }) => id);
      // Moves ids that are there already: a, b put before c, a gives a, b, c.
      const first = (before: readonly string[]) => [...new Set([...ids, ...before])];
      batch(() => {
        if (ids.some((id) => untrack(deleted).has(id)))
          setDeleted((before) => new Set([...before].filter((id) => !ids.includes(id))));
        store(list);
        setLocal(first);
        setOrder(first);
      });
    },
    patch(id: string, fields: Fields): void {
      batch(() => {
        change(id, fields);
        // The saved mark, also when it is false, outlives the record; the other fields of a patch
        // go with it.
        if (fields.viewerSaved !== undefined) override(id, { viewerSaved: fields.viewerSaved });
      });
    },
    /** Keeps the person's new items and this list, and forgets the records of all others. */
    retain(list: readonly MediaItem[]): void {
      const ids = [...new Set([...local(), ...list.map(({ id }) => id)])].filter((id) => !deleted().has(id));
      const kept = new Set(ids);
      batch(() => {
        const known = unwrap(records);
        // Known records aren't stored again, so the list's copy can't undo a patch.
        store(list.filter(({ id }) => kept.has(id) && !known[id]));
        // Setting undefined removes the key from a Solid store.
        for (const id of Object.keys(known)) if (!kept.has(id)) setRecords(id, undefined as never);
        setIfChanged(ids);
      });
    },
    reset,
    profile(ownerId: string, username: string): void {
      batch(() => {
        ownerNames.set(ownerId, username);
        for (const item of Object.values(unwrap(records))) {
          if (item.ownerId === ownerId) setRecords(item.id, { ownerUsername: username });
        }
        raise();
      });
    },
    update(id: string, fields: Fields): void {
      batch(() => {
        override(id, fields);
        change(id, fields);
      });
    },
    // Hides the item without touching its record; prepending the same id shows it again.
    remove: (id: string) => void setDeleted((before) => new Set([...before, id])),
  };
}
export type MediaCollection = ReturnType<typeof createMediaCollection>;
