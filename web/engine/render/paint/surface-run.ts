/**
 * Some of a layer's children belong beneath its surface fill. Their drawing waits here until that fill is
 * reached, or until the layer's own drawing ends without one.
 */
let pending: { eid: number; run: () => void } | null = null;

export function deferSurfaceRun(eid: number, run: () => void): void {
  pending = { eid, run };
}

/** Draws the waiting children of the layer, if it has any. */
export function flushSurfaceRun(eid: number): void {
  if (pending?.eid !== eid) return;
  const { run } = pending;
  pending = null;
  run();
}

/** Forgets children that were never drawn because the layer's drawing failed. */
export function dropSurfaceRun(eid: number): void {
  if (pending?.eid === eid) pending = null;
}
