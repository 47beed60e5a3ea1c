import { onCleanup } from "solid-js";

/** Tells of each new size of an element, for as long as it is shown. */
export function watchSize(element: Element, onSize: () => void): void {
  const observer = new ResizeObserver(onSize);
  observer.observe(element);
  onCleanup(() => observer.disconnect());
}
