interface Entry<T> {
  at: number;
  promise: Promise<T>;
  /** Once it has come and is worth keeping. */
  value?: T;
}

export interface KeptAnswers<Key, T> {
  /** Whatever has the same key has the same answer. */
  keyOf(asked: Key): string;
  load(asked: Key): Promise<T>;
  accept?(value: T): boolean;
  /** For ever without it. */
  lifeMs?: number;
  most: number;
}

/**
 * Remembers answers while they are new; everybody who asks for the same shares one request. Those that nobody has asked
 * for the longest make room for others.
 */
export function keepAnswers<Key, T>(
  { keyOf, load, accept = () => true, lifeMs = Number.POSITIVE_INFINITY, most }: KeptAnswers<Key, T>,
  clock: () => number = Date.now,
) {
  const entries = new Map<string, Entry<T>>();
  const keep = (key: string, entry: Entry<T>) => {
    entries.delete(key);
    entries.set(key, entry);
    if (entries.size > most) entries.delete(entries.keys().next().value!);
  };
  const fresh = (asked: Key) => {
    const key = keyOf(asked);
    const entry = entries.get(key);
    if (!entry || clock() - entry.at >= lifeMs) return undefined;
    keep(key, entry);
    return entry;
  };
  return {
    get(asked: Key): Promise<T> {
      const known = fresh(asked);
      if (known) return known.promise;
      const key = keyOf(asked);
      const entry: Entry<T> = { at: clock(), promise: load(asked) };
      const drop = () => {
        if (entries.get(key) === entry) entries.delete(key);
      };
      entry.promise.then((value) => {
        if (accept(value)) entry.value = value;
        else drop();
      }, drop);
      keep(key, entry);
      return entry.promise;
    },
    /** What is there already. */
    ready(asked: Key): { value: T; at: number } | null {
      const entry = fresh(asked);
      return entry?.value === undefined ? null : { value: entry.value, at: entry.at };
    },
    /** An answer that was had in another way. */
    put: (asked: Key, value: T) =>
      keep(keyOf(asked), { at: clock(), promise: Promise.resolve(value), value }),
    forget: (asked: Key) => void entries.delete(keyOf(asked)),
    clear: () => entries.clear(),
  };
}
