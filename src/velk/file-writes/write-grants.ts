import type { PageView } from "../../ground";

/** A page, as far as things that belong to it are dropped with it. */
export type Owner = Pick<PageView, "id" | "gone" | "onGone" | "onProcessGone" | "onNewDocument">;

/** Runs when the page is closed, has crashed or starts another document. */
export function whenPageLeaves(view: Owner, leave: () => void): void {
  view.onGone(leave);
  view.onProcessGone(leave);
  view.onNewDocument(leave);
}

/** The paths that each tab may replace, because the person chose them in a save dialog. Each serves one write. */
const grants = new WeakMap<Owner, Set<string>>();

export function grantFileWrite(view: Owner, path: string): void {
  if (!path || view.gone) return;
  let paths = grants.get(view);
  if (!paths) {
    paths = new Set();
    grants.set(view, paths);
    const given = paths;
    whenPageLeaves(view, () => given.clear());
  }
  paths.add(path);
}

export const fileWriteGranted = (view: Owner, path: string): boolean => grants.get(view)?.has(path) ?? false;

export function revokeFileWrite(view: Owner, path: string): void {
  grants.get(view)?.delete(path);
}

/** "w" creates or empties the file; "wx" fails when there is one. */
export const fileWriteMode = (exclusive: boolean, granted: boolean): "w" | "wx" =>
  !exclusive && granted ? "w" : "wx";
