import { type Accessor, createSignal, onCleanup } from "solid-js";

interface Watch {
  observer: IntersectionObserver;
  setters: Map<Element, (isNear: boolean) => void>;
}
/** One observer for all that scrolls in the same place. */
const watches = new Map<Element | null, Map<string, Watch>>();

/** The nearest element around one that scrolls it up and down. */
export function findScrollParent(element: Element): Element | null {
  let at = element.parentElement;
  while (at && !/auto|scroll/.test(getComputedStyle(at).overflowY)) at = at.parentElement;
  return at;
}

/** Tells whether an element is in view, or so close to it that it soon may be. */
export function useNearViewport(rootMargin = "200px"): {
  ref: (element: Element) => void;
  isNear: Accessor<boolean>;
} {
  const [isNear, setNear] = createSignal(false);
  let isGone = false;
  let leave = () => {};
  onCleanup(() => {
    isGone = true;
    leave();
  });

  const watch = (element: Element) => {
    if (isGone) return;
    // Its place in the page is known only once it has one.
    if (!element.isConnected) return void requestAnimationFrame(() => watch(element));
    const root = findScrollParent(element);
    const group = watches.get(root) ?? new Map<string, Watch>();
    watches.set(root, group);
    let entry = group.get(rootMargin);
    if (!entry) {
      const setters: Watch["setters"] = new Map();
      const tell = (changes: IntersectionObserverEntry[]) => {
        for (const { target, isIntersecting } of changes) setters.get(target)?.(isIntersecting);
      };
      entry = { setters, observer: new IntersectionObserver(tell, { root, rootMargin }) };
      group.set(rootMargin, entry);
    }
    const { observer, setters } = entry;
    setters.set(element, setNear);
    observer.observe(element);
    leave = () => {
      observer.unobserve(element);
      setters.delete(element);
      if (setters.size) return;
      observer.disconnect();
      group.delete(rootMargin);
      if (!group.size) watches.delete(root);
    };
  };
  return { ref: (element) => queueMicrotask(() => watch(element)), isNear };
}
