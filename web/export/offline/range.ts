import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
} from "@engine/world/core";

export interface ExportFrameRange {
  start: number;
  end: number;
  frames: number;
}

const clampInto = (value: number, low: number, high: number, otherwise: number) =>
  Number.isFinite(value) ? Math.min(high, Math.max(low, value)) : otherwise;

/** The frames to export: the work area, else all from where the scene is trimmed to its end. */
export function exportFrameRange(
  end: number,
  trimmedStart: number,
  workarea?: { start: number; end: number } | null,
): ExportFrameRange {
  const last = Number.isFinite(end) ? Math.max(0, end) : 0;
  if (workarea) {
    const from = clampInto(workarea.start, 0, last, 0);
    const to = clampInto(workarea.end, from, last, last);
    if (to > from) return { start: from, end: to, frames: to - from };
  }
  const start = clampInto(trimmedStart, 0, last, 0);
  return { start, end: last, frames: last - start };
}

export function sceneFrameRange(world: EditorWorld, scene: number): ExportFrameRange {
  const { Computed, Trim, Workarea } = world.components;
  const end = Computed.end[scene] ?? 0;
  return exportFrameRange(
    end,
    hasComponent(world, scene, Trim) ? (Computed.start[scene] ?? 0) : 0,
    hasComponent(world, scene, Workarea)
      ? { start: Workarea.start[scene] ?? 0, end: Workarea.end[scene] ?? end }
      : null,
  );
}

/** How many frames a span has at another rate. Whatever lasts at all gives one. */
export const convertFrameCount = (frames: number, fromRate: number, toRate: number): number =>
  Math.max(frames > 0 ? 1 : 0, Math.floor((frames * toRate) / fromRate + 1e-6));

/** Whether something behind a scene can shine through: it has no opaque fill of one colour. */
export function sceneHasTransparency(world: EditorWorld, scene: number): boolean {
  const { Computed, Deleted, Hidden, Paint } = world.components;
  return !queryEntities(world, [Paint, noneOf(Deleted, Hidden), ChildOf(scene)]).some(
    (fill) => Paint[fill] === PaintKind.SOLID && (Computed.opacity[fill] ?? 1) >= 1,
  );
}
