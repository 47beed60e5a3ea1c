export interface FrameSpan {
  start: number;
  end: number;
}

const whole = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? Math.round(value) : undefined;

/**
 * The work area that a wish leads to: whole frames, at least one, in order. An edge that isn't asked for stays, and
 * the other one stops before it. `length` is the scene's, for an area that has no end yet.
 */
export function resolveExportRange(
  current: Partial<FrameSpan>,
  requested: { start?: number | null; end?: number | null },
  length?: number,
): FrameSpan {
  const start = whole(current.start) ?? 0;
  const end = whole(current.end) ?? whole(length) ?? start + 1;
  const hasStart = requested.start != null;
  const hasEnd = requested.end != null;
  if (hasStart && hasEnd) {
    const edges = [whole(requested.start) ?? start, whole(requested.end) ?? end];
    const first = Math.min(...edges);
    return { start: first, end: Math.max(first + 1, ...edges) };
  }
  if (hasStart) return { start: Math.min(whole(requested.start) ?? start, end - 1), end };
  return { start, end: Math.max(start + 1, (hasEnd ? whole(requested.end) : undefined) ?? end) };
}
