/*
 * Keeps two attributes on a scroll container in step with its content, measuring again after
 * scrolling, resizing or added and removed elements.
 */
import { onCleanup, onMount } from "solid-js";

/** Marks a scrolling element at each end behind which there is more. */
export function trackScrollFades(container: () => HTMLElement): void {
  onMount(() => {
    const element = container();
    let frame = 0;
    const mark = () => {
      // Cleared first, so that the next event can request a frame again.
      frame = 0;
      const { scrollTop, scrollHeight, clientHeight } = element;
      element.toggleAttribute("data-fade-top", scrollTop > 1);
      // The margin of 1 absorbs fractional positions: 600 high, 200 visible, scrolled to 399.5
      // leaves 0.5, so no fade.
      element.toggleAttribute("data-fade-bottom", scrollHeight - clientHeight - scrollTop > 1);
    };
    const later = () => {
      frame ||= requestAnimationFrame(mark);
    };
    const sizes = new ResizeObserver(later);
    sizes.observe(element);
    const content = new MutationObserver(later);
    content.observe(element, { childList: true, subtree: true });
    element.addEventListener("scroll", later, { passive: true });
    onCleanup(() => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      content.disconnect();
    });
  });
}
