import type { VectorPathValue } from "../core";
import { type PathGeometry, parseSvgPathData } from "./path";

/** What a stored value holds, read once. */
interface StoredPath {
  geometry: PathGeometry;
  counts: number[];
}
const storedPaths = new WeakMap<VectorPathValue, StoredPath>();

export function readStoredPath(value: VectorPathValue): StoredPath {
  let stored = storedPaths.get(value);
  if (!stored) {
    const entries = value.paths.map(({ d }) => parseSvgPathData(d).geometry.subpaths);
    stored = { geometry: { subpaths: entries.flat() }, counts: entries.map((subpaths) => subpaths.length) };
    storedPaths.set(value, stored);
  }
  return stored;
}

/** The geometry of a stored path, all of its entries together. The same value gives the same record. */
export const vectorPathGeometry = (value: VectorPathValue): PathGeometry => readStoredPath(value).geometry;
