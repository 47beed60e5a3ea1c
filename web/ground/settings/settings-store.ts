import { createSignal, type Signal } from "solid-js";

type Engine = Pick<Storage, "getItem" | "setItem" | "removeItem">;

export interface Setting<T> {
  readonly store: SettingsStore;
  readonly key: string;
  /** What was stored, or the default, when the setting was defined. */
  readonly value: T;
}

/** Settings of the page, kept as JSON under one name each. */
class SettingsStore {
  constructor(
    private readonly namespace: string,
    private readonly engine: Engine = localStorage,
  ) {}

  getStorageId(key: string): string {
    return this.namespace ? `${this.namespace}.${key}` : key;
  }

  get<T>(key: string): T | null {
    try {
      return JSON.parse(this.engine.getItem(this.getStorageId(key)) ?? "null")?.value ?? null;
    } catch {
      return null;
    }
  }

  set<T>(key: string, value: T): void {
    this.engine.setItem(this.getStorageId(key), JSON.stringify({ value }));
  }

  remove(key: string): void {
    this.engine.removeItem(this.getStorageId(key));
  }

  define<T>(key: string, fallback: T, migrate: (stored: T) => T = (stored) => stored): Setting<T> {
    const stored = this.get<T>(key);
    if (stored === null) this.set(key, fallback);
    return { store: this, key, value: stored === null ? fallback : migrate(stored) };
  }
}

let shared: SettingsStore | undefined;
/** The page's own settings. */
export const pageSettings = (): SettingsStore => (shared ??= new SettingsStore("velk"));

/** A signal that writes through to the store. */
export function createSettingSignal<T>({ store, key, value }: Setting<T>): Signal<T> {
  const [read, write] = createSignal<T>(value);
  const set = (next: unknown) => {
    const result = write(next as never);
    store.set(key, read());
    return result;
  };
  return [read, set as Signal<T>[1]];
}
