import { isRecord } from "@contracts/values";

/** What stands in an entry of the browser's history. */
export type EntryValues = Record<string, unknown>;
/** What an entry holds of how the page stood. */
const POSITIONS = ["feedTop", "feedTiles", "pageTop", "pageTiles", "wallSeed", "feedStart"];
/** What belongs to one entry alone. */
const OWN_KEYS = ["uploadReturn", "uploadPanel", "covers"];
const KEPT_ENTRIES = 200;

const snapshotOf = (values: EntryValues): EntryValues =>
  Object.fromEntries(POSITIONS.filter((name) => name in values).map((name) => [name, values[name]]));

/**
 * A page can write only into its present history entry: the newest positions of the others wait here until they are
 * present again.
 */
export function createScrollHistory(
  history: History,
  prefix: string,
  snapshots = new Map<string, EntryValues>(),
) {
  let count = 0;
  let current = "";
  const stateOf = (): EntryValues => (isRecord(history.state) ? history.state : {});
  const newId = () => `${prefix}:${++count}`;

  function store(id: string, snapshot: EntryValues): void {
    snapshots.delete(id);
    snapshots.set(id, snapshot);
    if (snapshots.size > KEPT_ENTRIES) snapshots.delete(snapshots.keys().next().value!);
  }
  /** Writes what was noted of the present entry, where it outlives the page. */
  function write(more: EntryValues = {}): void {
    const snapshot = snapshots.get(current);
    if (!snapshot || stateOf().orvelScrollEntry !== current) return;
    history.replaceState({ ...stateOf(), ...more, ...snapshot }, "");
  }

  /** Takes the present entry as it is now; answers its positions. */
  function enter(): EntryValues {
    const state = stateOf();
    current = typeof state.orvelScrollEntry === "string" ? state.orvelScrollEntry : newId();
    const snapshot = snapshots.get(current) ?? snapshotOf(state);
    store(current, snapshot);
    history.replaceState({ ...state, orvelScrollEntry: current, ...snapshot }, "");
    return snapshot;
  }

  return {
    enter,
    write,
    /** Notes positions while the person scrolls. */
    record(values: EntryValues): void {
      if (current && stateOf().orvelScrollEntry === current) store(current, snapshotOf(values));
    },
    /** The same, and writes them into the entry. */
    remember(values: EntryValues): void {
      if (!current) enter();
      if (stateOf().orvelScrollEntry !== current) return;
      store(current, snapshotOf(values));
      write({ orvelImageSlice: true });
    },
    /** Adds something to what is known of the present entry. */
    note(values: EntryValues): void {
      if (!current) enter();
      if (stateOf().orvelScrollEntry !== current) return;
      store(current, { ...snapshots.get(current), ...snapshotOf(values) });
      write({ orvelImageSlice: true });
    },
    navigate(values: EntryValues, url: string, replace = false): void {
      write();
      const rest = Object.entries(stateOf()).filter(([name]) => !OWN_KEYS.includes(name));
      if (replace) snapshots.delete(current);
      current = newId();
      store(current, snapshotOf(values));
      const state = { ...Object.fromEntries(rest), ...values, orvelScrollEntry: current };
      if (replace) history.replaceState(state, "", url);
      else history.pushState(state, "", url);
    },
    reset(): void {
      snapshots.clear();
      current = "";
    },
  };
}
