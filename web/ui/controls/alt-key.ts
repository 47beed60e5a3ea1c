import { type Accessor, createSignal } from "solid-js";

let held: Accessor<boolean> | undefined;

/** Whether the Alt key is down; one set of listeners serves the whole page. */
export function useAltKeyHeld(): Accessor<boolean> {
  if (held) return held;
  const [down, setDown] = createSignal(false);
  held = down;
  const release = () => setDown(false);
  window.addEventListener("keydown", (event) => event.key === "Alt" && setDown(true), true);
  window.addEventListener("keyup", (event) => event.key === "Alt" && setDown(false), true);
  window.addEventListener("blur", release);
  document.addEventListener("visibilitychange", () => document.hidden && release());
  return held;
}
