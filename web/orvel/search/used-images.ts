/*
 * Holds the image searches of one owner in signals and copies them to storage after each change.
 * The pinned entry comes first without its stored twin, and that joined list is what save writes.
 * The owner is read untracked, so a change of owner calls for reset.
 */
import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import {
  type ImageSearchEntry,
  type ImageSearchStorage,
  MOST_ENTRIES,
  readImageSearchHistory,
} from "./image-history";

/** The pictures that somebody has searched by, and what they found, kept on this device. */
export function createUsedImages(ownerId: Accessor<string>, storage: ImageSearchStorage) {
  const [stored, setStored] = createSignal<readonly ImageSearchEntry[]>([]);
  /** The last picture of the wall stays first. */
  const [pinned, setPinned] = createSignal<ImageSearchEntry | null>(null);
  const [error, setError] = createSignal("");
  const entries = createMemo(() => {
    const first = pinned();
    const rest = stored().filter(({ id }) => id !== first?.id);
    return (first ? [first, ...rest] : rest).slice(0, MOST_ENTRIES);
  });

  function load(): void {
    setError("");
    try {
      setStored(readImageSearchHistory(storage.read(untrack(ownerId))));
    } catch {
      setStored([]);
      setError("Used images could not be read on this device.");
    }
  }
  function save(): void {
    setError("");
    try {
      storage.write(untrack(ownerId), untrack(entries));
    } catch {
      setError("Used images could not be saved on this device.");
    }
  }
  load();

  return {
    entries,
    error,
    load,
    /** Somebody else has signed in. */
    reset: () =>
      batch(() => {
        // Cleared before loading; otherwise the former owner's picture would stay first, and the
        // next save would write it under the new owner.
        setPinned(null);
        load();
      }),
    add(entry: ImageSearchEntry): void {
      setStored((before) => [entry, ...before].slice(0, MOST_ENTRIES));
      save();
    },
    pin(entry: ImageSearchEntry): void {
      setPinned(entry);
      save();
    },
    remove(id: string): void {
      setStored((before) => before.filter((entry) => entry.id !== id));
      // The pin has to go as well, or entries would put the removed picture first again.
      setPinned((now) => (now?.id === id ? null : now));
      save();
    },
  };
}
