import type { PageView } from "../../ground";

/** A page, as far as things that belong to it are dropped with it. */
export type Owner = Pick<PageView, "id" | "gone" | "onGone" | "onProcessGone" | "onNewDocument">;

/** Runs when the page is closed, has crashed or starts another document. */
export function whenPageLeaves(view: Owner, leave: () => void): void {
  view.onGone(leave);
  view.onProcessGone(leave);
  view.onNewDocument(leave);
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

/** What the person allowed by their choice: a new file at a free path, or also replacing the one that is there. */
export type WriteLeave = "create" | "replace";

/** The paths that each tab may write. Each allows one replacing; making a new file harms nobody and stays allowed. */
const grants = new WeakMap<Owner, Map<string, WriteLeave>>();

export function grantFileWrite(view: Owner, path: string, leave: WriteLeave): void {
  if (!path || view.gone) return;
  let paths = grants.get(view);
  if (!paths) {
    paths = new Map();
    grants.set(view, paths);
    const given = paths;
    whenPageLeaves(view, () => given.clear());
  }
  paths.set(path, leave);
}

export const fileWriteGranted = (view: Owner, path: string): WriteLeave | null =>
  grants.get(view)?.get(path) ?? null;

export function revokeFileWrite(view: Owner, path: string): void {
  grants.get(view)?.delete(path);
}

/** "w" creates or empties the file; "wx" fails when there is one. */
export const fileWriteMode = (exclusive: boolean, mayReplace: boolean): "w" | "wx" =>
  !exclusive && mayReplace ? "w" : "wx";
