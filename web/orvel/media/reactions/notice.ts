/*
 * Holds one sentence and empties it after six seconds; a new one starts that time afresh, and an
 * empty one clears it at once.
 */
import { createSignal, onCleanup } from "solid-js";

const SHOWN_MS = 6000;

/** A sentence that is told for a while. */
export function createShortNotice() {
  const [notice, setNotice] = createSignal("");
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tell = (text: string) => {
    clearTimeout(timer);
    setNotice(text);
    if (text) timer = setTimeout(() => setNotice(""), SHOWN_MS);
  };
  onCleanup(() => clearTimeout(timer));
  return [notice, tell] as const;
}
