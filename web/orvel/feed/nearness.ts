import { createLazyIntersectionObserver } from "@ui/controls";
import { onCleanup } from "solid-js";

export interface Nearness {
  /** For as long as the caller is shown. */
  watch(element: Element, tell: (isNear: boolean) => void): void;
}

/** Tells what comes close to the window of a scrolling element, above it or below. */
export function createNearness(scroller: () => Element, marginPx: number): Nearness {
  const listeners = new WeakMap<Element, (isNear: boolean) => void>();
  const observer = createLazyIntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting);
    },
    () => ({ root: scroller(), rootMargin: `${marginPx}px 0px` }),
  );
  onCleanup(observer.disconnect);
  return {
    watch(element, tell) {
      listeners.set(element, tell);
      observer.observe(element);
      onCleanup(() => observer.unobserve(element));
    },
  };
}
