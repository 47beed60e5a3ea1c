import { nanoid } from "nanoid";
import { createSignal, type Signal } from "solid-js";
import { pageSettings } from "./settings-store";

/** Something that the account doesn't know of yet. A later change of the same thing takes its place. */
export interface PreferenceChange {
  /** Tells it from an earlier change of the same thing. */
  stamp: string;
  /** The id of an entry; "" for a value that has no entries. */
  id: string;
  /** What it is from now on; missing after a removal. */
  now?: unknown;
  /** Whether a new entry comes behind the others. */
  isLast?: boolean;
}

interface Stored {
  /** Whose it is; null while nobody is signed in. */
  owner: string | null;
  /** As the owner's account had it last, with what this page doesn't understand. */
  base?: unknown;
  changes: PreferenceChange[];
  /** What people had not sent when they signed out. It waits for them, by their ids. */
  held: Record<string, PreferenceChange[]>;
}

/** What a person set or saved once for all projects and devices, as seen by what keeps the devices alike. */
export interface Preference {
  /** Its name in the account's record. */
  readonly key: string;
  /** Empty when it belongs to somebody else. */
  unsent(owner: string): readonly PreferenceChange[];
  /** The account's value after changes that were made here. */
  merge(base: unknown, changes: readonly PreferenceChange[]): unknown;
  /** Takes over the account's value, which holds the changes that were sent. */
  adopt(owner: string, base: unknown, sent: readonly PreferenceChange[]): void;
  belongTo(owner: string | null): void;
}

interface KeptValue<T> extends Preference {
  /** Reactive. */
  value(): T;
  change(change: Omit<PreferenceChange, "stamp">): void;
  /** Puts a value in the place of everything, as if it had come from the account. */
  replaceAll(base: unknown): void;
}

const NAMESPACE = "preferences.";
const registered = new Map<string, Preference>();
/** Those of the parts of the application that are loaded. */
export const listPreferences = (): Preference[] => [...registered.values()];

let person: string | null | undefined;
let announce = (_isNew: boolean) => {};

/** Tells all preferences, also those that load later, who uses them from now on. */
export function givePreferencesTo(owner: string | null): void {
  person = owner;
  for (const preference of registered.values()) preference.belongTo(owner);
}

/** Forgets what somebody whose account is gone has set and saved, also in parts of the application that aren't loaded. */
export function forgetPreferencesOf(owner: string): void {
  const prefix = pageSettings().getStorageId(NAMESPACE);
  for (const name of Object.keys(localStorage)) {
    if (!name.startsWith(prefix)) continue;
    const key = NAMESPACE + name.slice(prefix.length);
    const stored = pageSettings().get<Stored>(key);
    if (!stored?.held) continue;
    const { [owner]: _gone, ...held } = stored.held;
    const kept = stored.owner === owner ? { owner: null, changes: [] } : stored;
    pageSettings().set(key, { ...kept, held });
  }
}

/**
 * Calls back after each change that the person makes, and for each preference that loads. There is one listener: a
 * later one takes its place.
 */
export function onPreferencesChanged(listener: (isNew: boolean) => void): void {
  announce = listener;
}

/** Each person finds their own; what was made while nobody was signed in goes to the next one who signs in. */
function handOver({ owner: before, changes, held }: Stored, owner: string | null): Stored {
  const { [owner ?? ""]: own = [], ...others } = held;
  if (before === null) return { owner, changes: [...own, ...changes], held: others };
  return { owner, changes: own, held: changes.length ? { ...others, [before]: changes } : others };
}

function keepValue<T>(
  key: string,
  merge: Preference["merge"],
  read: (value: unknown, before: T | undefined) => T,
  readEarlier: () => PreferenceChange[] = () => [],
): KeptValue<T> {
  const setting = NAMESPACE + key;

  function load(): Stored {
    let stored: Stored | null = null;
    try {
      stored = pageSettings().get<Stored>(setting);
      stored ??= { owner: null, changes: readEarlier(), held: {} };
    } catch {
      // The module also loads where there are no settings.
    }
    const isWhole = Array.isArray(stored?.changes) && typeof stored.held === "object";
    return stored && isWhole ? stored : { owner: null, changes: [], held: {} };
  }

  const readStored = ({ base, changes }: Stored, before?: T) => read(merge(base, changes), before);
  let cell: Signal<T> | undefined;
  const open = () => {
    if (cell) return cell;
    cell = createSignal(readStored(load()));
    globalThis.addEventListener?.("storage", (event) => {
      if (event.key === pageSettings().getStorageId(setting) || event.key === null) show(load());
    });
    if (person !== undefined) belongTo(person);
    return cell;
  };
  const show = (stored: Stored) => void open()[1]((before) => readStored(stored, before));

  /** Starts from what is stored, since another tab may have written. */
  function edit(work: (stored: Stored) => Stored): void {
    open();
    const before = load();
    const next = work(before);
    if (next === before) return;
    pageSettings().set(setting, next);
    show(next);
  }

  const belongTo = (owner: string | null) =>
    edit((stored) => (stored.owner === owner ? stored : handOver(stored, owner)));

  const preference: KeptValue<T> = {
    key,
    merge,
    belongTo,
    value: () => open()[0](),
    unsent(owner) {
      open();
      const stored = load();
      return stored.owner === owner ? stored.changes : [];
    },
    adopt(owner, base, sent) {
      const stamps = new Set(sent.map(({ stamp }) => stamp));
      edit((stored) => {
        const isNews = stamps.size > 0 || JSON.stringify(stored.base) !== JSON.stringify(base);
        if (stored.owner !== owner || !isNews) return stored;
        return { ...stored, base, changes: stored.changes.filter(({ stamp }) => !stamps.has(stamp)) };
      });
    },
    change(change) {
      edit((stored) => {
        const next = { ...change, stamp: nanoid() };
        const index = stored.changes.findIndex(({ id }) => id === change.id);
        const before = stored.changes[index];
        // An entry that is only changed stays where it is in the list.
        if (before?.now && change.now) {
          return { ...stored, changes: stored.changes.with(index, { ...next, isLast: before.isLast }) };
        }
        const others = stored.changes.filter((other) => other !== before);
        // No account has what was taken back here: whoever signs in next must not lose their own by it.
        const isUndone = stored.owner === null && stored.base === undefined && !change.now;
        return { ...stored, changes: isUndone ? others : [...others, next] };
      });
      announce(false);
    },
    replaceAll: (base) => edit((stored) => ({ ...stored, base, changes: [] })),
  };
  registered.set(key, preference);
  // What reads the values may stand further down in the module.
  queueMicrotask(() => {
    if (person !== undefined) announce(true);
  });
  return preference;
}

const idOf = (entry: unknown): unknown =>
  typeof entry === "object" ? (entry as { id?: unknown } | null)?.id : entry;

export interface PreferenceList<T> extends Preference {
  /** The newest first. Reactive. */
  value(): readonly T[];
  /** Adds an entry, or puts it in the place of the one with its id. */
  put(entry: T, place?: "first" | "last"): void;
  remove(id: string): void;
  replaceAll(entries: unknown): void;
}

/** A list of texts, or of records with ids, that is the same on every device of the person's account. */
export function createPreferenceList<T>(
  key: string,
  {
    isEntry,
    most = Number.POSITIVE_INFINITY,
  }: {
    isEntry: (value: unknown) => value is T;
    /** The oldest entries beyond it are dropped. */
    most?: number;
  },
): PreferenceList<T> {
  const merge: Preference["merge"] = (base, changes) => {
    const list: unknown[] = Array.isArray(base) ? [...base] : [];
    for (const { id, now, isLast } of changes) {
      const index = list.findIndex((entry) => idOf(entry) === id);
      if (now === undefined) index >= 0 && list.splice(index, 1);
      else if (index >= 0) list[index] = now;
      else if (isLast) list.push(now);
      else list.unshift(now);
    }
    return list.slice(0, most);
  };
  // An entry that is the same as before stays the same record: what shows it isn't drawn anew.
  const read = (value: unknown, before: readonly T[] = []): readonly T[] => {
    const known = new Map(before.map((entry) => [JSON.stringify(entry), entry]));
    return (value as unknown[]).filter(isEntry).map((entry) => known.get(JSON.stringify(entry)) ?? entry);
  };
  const kept = keepValue(key, merge, read);
  return {
    ...kept,
    put: (now, place) => kept.change({ id: String(idOf(now)), now, isLast: place === "last" }),
    remove: (id) => kept.change({ id }),
  };
}

/** A switch that stands the same on every device of the person's account; off until somebody turns it on. */
export function createPreferenceSwitch(key: string, readEarlier = () => false) {
  const kept = keepValue(
    key,
    (base, changes) => (changes.length ? changes.at(-1)?.now : base),
    (value) => value === true,
    () => (readEarlier() ? [{ id: "", now: true, stamp: "earlier" }] : []),
  );
  return { ...kept, set: (now: boolean) => kept.change({ id: "", now }) };
}
