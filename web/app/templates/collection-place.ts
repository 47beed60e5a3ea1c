import { findScrollParent } from "@ui/controls/near-view";
import { type Accessor, createEffect, createSignal, on, onCleanup, onMount } from "solid-js";
import { activeCollectionAt, scrollToCollection, whenScrollSettles } from "./scrolling";

/** Which collection of templates stands below the toolbar, and the way to another one. */
export function createCollectionPlace(
  shelves: Accessor<unknown>,
  elements: () => { section: HTMLElement; toolbar: HTMLElement },
) {
  const [active, setActive] = createSignal<string | null>(null);
  const [isStuck, setStuck] = createSignal(false);
  let finishScroll: (() => void) | undefined;

  const findActive = () => {
    const { section, toolbar } = elements();
    const scroller = findScrollParent(section);
    setStuck(!!scroller && toolbar.getBoundingClientRect().top <= scroller.getBoundingClientRect().top);
    if (!finishScroll) setActive(activeCollectionAt(section, toolbar));
  };
  onMount(() => {
    let frame = 0;
    const onScroll = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        findActive();
      });
    };
    // The section may not stand in the page yet, so that nobody knows what scrolls it.
    addEventListener("scroll", onScroll, { capture: true, passive: true });
    createEffect(on(shelves, onScroll));
    onCleanup(() => {
      removeEventListener("scroll", onScroll, { capture: true });
      cancelAnimationFrame(frame);
      finishScroll?.();
    });
  });

  return {
    active,
    /** The toolbar no longer stands where the section begins. */
    isStuck,
    goTo(collection: string) {
      const { section, toolbar } = elements();
      finishScroll?.();
      setActive(collection);
      scrollToCollection(section, toolbar, collection);
      finishScroll = whenScrollSettles(section, () => {
        finishScroll = undefined;
        findActive();
      });
    },
  };
}
