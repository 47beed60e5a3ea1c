import type { TimelineRow } from "@document/time";
import { type EditorWorld, hasComponent } from "@document/world/core";

/** Measures of the timeline, in CSS pixels unless a name says otherwise. */
export const TIMELINE_METRICS = {
  minRowHeight: 28,
  maxRowHeight: 116,
  /** Of a layer's row; `ClipHeight` changes it. */
  layerRowHeight: 40,
  /** Of keyframe tracks and sub-items. */
  otherRowHeight: 32,
  rulerHeight: 36,
  /** Pixels a frame. */
  defaultResolution: 1 / 0.7,
  minResolution: 1 / 120,
  maxResolution: 1 / 0.03,
  dragThreshold: 5,
  doubleClickMs: 500,
  clipRadius: 4,
  /** From here on a clip shows its label at the top. */
  labelledRowHeight: 32,
  /** What a clip's label takes above its content. */
  labelHeight: 20,
  labelFont: "450 11px Inter",
  labelPadding: 6,
  /** Kept free before frame 0. */
  leftMargin: 8,
  /** The share of the view that may lie after the scene's end. */
  endMargin: 0.15,
} as const;

const positive = (value: number | undefined): number | null =>
  value !== undefined && Number.isFinite(value) && value > 0 ? value : null;

/** The frame at which the shown scene ends; null when that is not known. */
export function timelineSceneEnd({ selection, components: { Computed } }: EditorWorld): number | null {
  const { scene } = selection;
  return scene === null ? null : positive(Computed.end[scene] ?? Computed.duration[scene]);
}

/** The frame at which a trimmed scene starts; null when it starts at 0. */
export function timelineTrimStart(world: EditorWorld): number | null {
  const { scene } = world.selection;
  const { Computed, Trim } = world.components;
  return scene !== null && hasComponent(world, scene, Trim) ? positive(Computed.start[scene]) : null;
}

/** Pixels a frame. */
export function timelineResolution({ selection, components }: EditorWorld): number {
  const { scene } = selection;
  return (scene !== null && components.Timeline.resolution[scene]) || TIMELINE_METRICS.defaultResolution;
}

/** Whole frames that take so many pixels. */
export const timelinePixelsToFrames = (world: EditorWorld, pixels: number): number =>
  Math.round(pixels / timelineResolution(world));

/** The frame at the left edge; negative while the margin before frame 0 shows. */
export function timelineScrollX(world: EditorWorld): number {
  const { scene } = world.selection;
  const scroll = scene === null ? undefined : world.components.Timeline.scrollX[scene];
  return scroll ?? -TIMELINE_METRICS.leftMargin / timelineResolution(world);
}

/** Pixels by which rows and tracks are scrolled down. */
export const timelineScrollY = ({ selection: { scene }, components }: EditorWorld): number =>
  (scene === null ? undefined : components.Timeline.scrollY[scene]) ?? 0;

/** Keeps frame 0 from leaving the left edge, and the scene's end from coming too far into view. */
export function clampTimelineScroll(
  world: EditorWorld,
  scroll: number,
  resolution: number,
  width: number,
): number {
  const perFrame = resolution || TIMELINE_METRICS.defaultResolution;
  const first = -TIMELINE_METRICS.leftMargin / perFrame;
  const end = timelineSceneEnd(world);
  if (end === null || positive(width) === null) return Math.max(first, scroll);
  return Math.max(first, Math.min(scroll, end - (width / perFrame) * (1 - TIMELINE_METRICS.endMargin)));
}

export function clampToSceneEnd(world: EditorWorld, frame: number): number {
  return Math.min(Math.max(0, frame), timelineSceneEnd(world) ?? Number.POSITIVE_INFINITY);
}

export const timelinePlayhead = ({ selection: { scene }, components }: EditorWorld): number =>
  (scene === null ? undefined : components.Computed.localTime[scene]) ?? 0;

/** Moves the playhead. Not an edit: nothing is recorded. */
export function setTimelinePlayhead(world: EditorWorld, frame: number): void {
  const { scene } = world.selection;
  if (scene === null) return;
  const { Computed } = world.components;
  Computed.localTime[scene] = clampToSceneEnd(world, frame);
  Computed.localTimeInSeconds[scene] = Computed.localTime[scene] / world.frameRate;
}

/** Brings the playhead back into a film that became shorter; behind its end nothing shows. Whether it had left. */
export function keepPlayheadInFilm(world: EditorWorld): boolean {
  // A step that is still open may make the film as long as it was.
  if (world.history.isTransacting) return false;
  const frame = timelinePlayhead(world);
  if (frame <= clampToSceneEnd(world, frame)) return false;
  setTimelinePlayhead(world, frame);
  return true;
}

export function timelineRowHeight({ components: { ClipHeight } }: EditorWorld, row: TimelineRow): number {
  if (row.kind !== "geometry") return TIMELINE_METRICS.otherRowHeight;
  return ClipHeight[row.eid] ?? TIMELINE_METRICS.layerRowHeight;
}
