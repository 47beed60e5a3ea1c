import { currentUser } from "@engine/cloud";
import { createSignal } from "solid-js";

const texts = new Map<string, string>();

/**
 * A text for `form` that outlives its dialog until it is sent or cancelled: whoever writes may want to look at something
 * behind it first, or press beside it by mistake. Nobody else who signs in finds it.
 */
export function createUnsentText(form: string) {
  const key = `${form} ${currentUser()?.id}`;
  const [text, setText] = createSignal(texts.get(key) ?? "");
  const write = (next: string) => {
    texts.set(key, next);
    setText(next);
  };
  return [text, write] as const;
}
