import { createSignal } from "solid-js";

const LOCK = "velk-export";

const [count, setCount] = createSignal(0);
/** A film is being made in this tab: what shows its project has to stay. Reactive. */
export const isFilmMade = (): boolean => count() > 0;

/**
 * Says so until the answer is called. Browsers put hidden tabs to sleep, but none that holds a lock, by which other tabs
 * know of it, too.
 */
export function beginFilm(): () => void {
  setCount((before) => before + 1);
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  void navigator.locks?.request(LOCK, { mode: "shared" }, () => released).catch(() => {});
  let isMade = true;
  return () => {
    if (!isMade) return;
    isMade = false;
    setCount((before) => before - 1);
    release();
  };
}

/** Whether any tab of this browser makes a film. */
export async function isFilmMadeAnywhere(): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query().catch(() => null)) ?? {};
  return isFilmMade() || held.some(({ name }) => name === LOCK);
}
