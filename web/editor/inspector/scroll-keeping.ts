import { onCleanup } from "solid-js";

const RETURN_WITHIN_MS = 10_000;
const SETTLE_WITHIN_MS = 1_500;
const COVER_MS = 3_000;
const MAX_FRAMES = 60;

/**
 * While a project is brought up to date its panel goes away and comes back. A frozen copy stands in its place
 * meanwhile, inside `host`, and the new panel scrolls to where the old one was, though its sections grow late.
 */
export function createScrollKeeping(host: () => HTMLElement, isUpdating: () => boolean) {
  let saved: { offset: number; at: number } | null = null;
  let cover: HTMLElement | null = null;

  function removeCover(): void {
    cover?.remove();
    cover = null;
  }

  function scrollBack(viewport: HTMLElement, offset: number): void {
    let frames = 0;
    let touched = false;
    const stop = () => {
      touched = true;
    };
    viewport.addEventListener("wheel", stop, { once: true, passive: true });
    viewport.addEventListener("pointerdown", stop, { once: true });
    viewport.scrollTop = offset;
    queueMicrotask(() => {
      viewport.scrollTop = offset;
    });
    const again = () => {
      if (!viewport.isConnected || touched) return;
      viewport.scrollTop = offset;
      if (Math.abs(viewport.scrollTop - offset) > 1 && ++frames < MAX_FRAMES) requestAnimationFrame(again);
    };
    requestAnimationFrame(again);
  }

  function coverWith(area: HTMLElement, offset: number): void {
    removeCover();
    const copy = area.cloneNode(true) as HTMLElement;
    copy.setAttribute("aria-hidden", "true");
    Object.assign(copy.style, {
      position: "absolute",
      insetInline: "0",
      top: `${area.offsetTop}px`,
      height: `${area.offsetHeight}px`,
      zIndex: "10",
      pointerEvents: "none",
    });
    host().append(copy);
    copy.querySelector('[data-slot="scroll-viewport"]')!.scrollTop = offset;
    cover = copy;
    setTimeout(() => cover === copy && removeCover(), COVER_MS);
  }

  onCleanup(removeCover);
  return {
    /** Call it with the viewport of each new body. */
    opened(viewport: HTMLElement): void {
      requestAnimationFrame(removeCover);
      if (saved && Date.now() - saved.at < RETURN_WITHIN_MS) scrollBack(viewport, saved.offset);
      else saved = null;
    },
    /** Call it before a body goes, while it still stands in the page. */
    closing(viewport: HTMLElement): void {
      const offset = viewport.scrollTop;
      if (isUpdating()) {
        saved = { offset, at: Date.now() };
        coverWith(viewport.parentElement!, offset);
      } else if (saved && Date.now() - saved.at < SETTLE_WITHIN_MS) {
        saved.offset = Math.max(saved.offset, offset);
      } else {
        saved = null;
        removeCover();
      }
    },
  };
}
