import { type Owner, whenPageLeaves } from "../pages";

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
