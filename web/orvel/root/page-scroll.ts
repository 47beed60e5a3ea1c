import { onCleanup, onMount } from "solid-js";
import type { OrvelPage } from "./context";

const OWN_WILL = ["wheel", "touchmove", "keydown", "pointerdown"];

/** The page itself, which scrolls where a view is longer than the window. */
export function createPageScroll(host: () => HTMLElement, onScroll: () => void): OrvelPage {
  /** Where it will be once what it shows is long enough. */
  let target = 0;
  let stop = () => {};
  const listeners = new AbortController();
  onMount(() => {
    const { signal } = listeners;
    host().addEventListener("scroll", onScroll, { passive: true, signal });
    for (const name of OWN_WILL) host().addEventListener(name, () => stop(), { passive: true, signal });
  });
  onCleanup(() => {
    listeners.abort();
    stop();
  });
  return {
    place: () => ({ top: target || host().scrollTop }),
    restore({ top }) {
      stop();
      const page = host();
      const seen = new Set<Element>();
      const go = () => {
        page.scrollTop = top;
        if (page.scrollTop >= top - 1) return stop();
        // What stands there until the page has come makes room for it.
        for (const child of page.children) {
          if (!seen.has(child)) observer.observe(child);
          seen.add(child);
        }
      };
      const observer = new ResizeObserver(go);
      stop = () => {
        observer.disconnect();
        target = 0;
      };
      target = top;
      go();
    },
  };
}
