import { onCleanup } from "solid-js";

const REST_MS = 150;

export interface KeptInEntry<T> {
  /** As it was noted when the person was here before. */
  kept: T | undefined;
  /** It has changed. */
  note(): void;
}

/**
 * Keeps something about a page in the present entry of the browser's history: it is there again after Back, and after a
 * reload. `read` is called once what it tells has come to rest, and when the page is left.
 */
export function keepInEntry<T>(name: string, read: () => T): KeptInEntry<T> {
  const placeOf = () => location.pathname + location.hash;
  const place = placeOf();
  let timer: ReturnType<typeof setTimeout> | undefined;
  function write(): void {
    clearTimeout(timer);
    // The browser may stand at another entry already, which isn't this page's.
    if (placeOf() === place) history.replaceState({ ...history.state, [name]: read() }, "");
  }
  addEventListener("pagehide", write);
  onCleanup(() => {
    removeEventListener("pagehide", write);
    write();
  });
  return {
    kept: (history.state as Record<string, T> | null)?.[name],
    note(): void {
      clearTimeout(timer);
      timer = setTimeout(write, REST_MS);
    },
  };
}
