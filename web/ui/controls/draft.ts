import { currentUser } from "@service/session";
import { type Accessor, createSignal } from "solid-js";

/** For what a browser's storage can't take: a tab may have no place left, or none at all. */
const drafts = new Map<string, string>();

/**
 * The place where a dialog keeps what somebody typed or chose in it. That outlives the dialog, and a reload of this tab,
 * until it is sent or thrown away: whoever writes may want to look at something behind it first, or press beside it by
 * mistake. Nobody else who signs in finds it. What is kept has to be plain data.
 */
export function draftPlace<T>(form: string) {
  const key = `velk:draft:${currentUser()?.id ?? "nobody"}:${form}`;
  const read = (): string | null => {
    try {
      return drafts.get(key) ?? sessionStorage.getItem(key);
    } catch {
      return null;
    }
  };
  return {
    read(): T | null {
      const kept = read();
      return kept === null ? null : (JSON.parse(kept) as T);
    },
    keep(value: T): void {
      const text = JSON.stringify(value);
      drafts.set(key, text);
      try {
        sessionStorage.setItem(key, text);
      } catch {
        // Then it lives as long as the page.
      }
    },
    forget(): void {
      drafts.delete(key);
      try {
        sessionStorage.removeItem(key);
      } catch {
        // Nothing was kept there either.
      }
    },
  };
}

/** A value that is kept as a draft with each change, until `forget` brings back the first one. */
export function createDraft<T>(form: string, first: T): [Accessor<T>, (next: T) => void, forget: () => void] {
  const place = draftPlace<T>(form);
  const [value, setValue] = createSignal<T>(place.read() ?? first);
  const write = (next: T) => {
    place.keep(next);
    setValue(() => next);
  };
  return [
    value,
    write,
    () => {
      place.forget();
      setValue(() => first);
    },
  ];
}
