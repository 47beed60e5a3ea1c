import type { PageView } from "../ground";

type Leaving = Pick<PageView, "onGone" | "onProcessGone" | "onNewDocument" | "onMoved">;

/** A page, as far as things that belong to it are dropped with it. */
export type Owner = Pick<PageView, "id" | "gone"> & Leaving;

/** Runs when the page is closed, has crashed or starts another document. */
export function whenPageLeaves(view: Leaving, leave: () => void): void {
  view.onGone(leave);
  view.onProcessGone(leave);
  view.onNewDocument(leave);
  // The document before may have spoken after the new one was asked for.
  view.onMoved(leave);
}

/** The same for pages that come up again and again: what it answers watches each of them once. */
export function watchPages<Page extends Owner>(leave: (page: Page) => void): (page: Page) => void {
  const watched = new WeakSet<Page>();
  return (page) => {
    if (watched.has(page)) return;
    watched.add(page);
    whenPageLeaves(page, () => leave(page));
  };
}
