import {
  appendChild,
  attachComponent,
  childrenInOrder,
  createEntity,
  type EditorWorld,
  hasComponent,
  isZoomClipKey,
  setComponent,
  ZOOM_KEY_PREFIX,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { templates } from "@document/world/templates";

/**
 * A screen recording zooms in for a while, now and then. Each zoom is a clip inside the recording: an adjustment
 * layer whose key names it.
 */
export interface RecordingZoom {
  id: string;
  label: string;
  /** Frames after the recording's first. */
  startFrame: number;
  endFrame: number;
}

const zoomKey = (id: string): string => ZOOM_KEY_PREFIX + id;

export function isZoomClip(world: EditorWorld, eid: number): boolean {
  const { AdjustmentLayer, Key } = world.components;
  return hasComponent(world, eid, AdjustmentLayer) && isZoomClipKey(Key[eid]);
}

/** The id of the zoom that a clip stands for; null for other layers. */
export const getZoomSegmentId = (world: EditorWorld, clip: number): string | null =>
  isZoomClip(world, clip) ? world.components.Key[clip].slice(ZOOM_KEY_PREFIX.length) : null;

/** The zoom clips of a recording, the oldest first. */
export const zoomClipsOf = (world: EditorWorld, surface: number): number[] =>
  childrenInOrder(world, surface, [world.components.AdjustmentLayer])
    .filter((eid) => isZoomClip(world, eid))
    .sort((a, b) => a - b);

/** The first frame of the recording on the clock of what lies in it. */
function firstFrame(world: EditorWorld, surface: number): number {
  const { Computed, Delay } = world.components;
  const drawn = templates.getTemplateDrawingSurface(world, surface);
  // What lies in a layer counts from its beginning.
  if (drawn !== null) return drawn === surface ? 0 : (Delay[drawn] ?? 0);
  return (Computed.start[surface] ?? 0) - (Computed.delay[surface] ?? 0);
}

export function createZoomLayer(world: EditorWorld, surface: number, zoom: RecordingZoom): number {
  const { AdjustmentLayer, Name, Key, Position, Delay, Trim, Computed } = world.components;
  const clip = createEntity(world);
  attachComponent(world, clip, AdjustmentLayer);
  setComponent(world, clip, Name, zoom.label);
  setComponent(world, clip, Key, zoomKey(zoom.id));
  setComponent(world, clip, Position, { x: 0, y: 0 });
  setComponent(world, clip, Delay, firstFrame(world, surface) + zoom.startFrame);
  setComponent(world, clip, Trim, { start: 0, end: zoom.endFrame - zoom.startFrame });
  appendChild(world, clip, surface);
  const side = (length: number | undefined) => Math.max(1, Math.round(length ?? 1));
  resizeEntity(world, clip, { width: side(Computed.width[surface]), height: side(Computed.height[surface]) });
  return clip;
}

const randomSuffix = () => Math.random().toString(36).slice(2, 6).padEnd(4, "0");

/**
 * A copied zoom clip still names the zoom of its original. Gives each such copy a name of its own, and answers for each
 * the one that it had.
 */
export function dedupeZoomLayerKeys(world: EditorWorld, surface: number): Map<string, string> {
  const clips = zoomClipsOf(world, surface);
  const taken = new Set(clips.map((clip) => getZoomSegmentId(world, clip)!));
  const seen = new Set<string>();
  const originals = new Map<string, string>();
  for (const clip of clips) {
    const id = getZoomSegmentId(world, clip)!;
    if (!seen.has(id)) {
      seen.add(id);
      continue;
    }
    let fresh = "";
    do fresh = `${id}-${randomSuffix()}`;
    while (taken.has(fresh));
    taken.add(fresh);
    setComponent(world, clip, world.components.Key, zoomKey(fresh));
    originals.set(fresh, id);
  }
  return originals;
}

/** Brings the clips to the times and names of their zooms. */
export function retimeZoomLayers(world: EditorWorld, surface: number, zooms: readonly RecordingZoom[]): void {
  const { Delay, Name, Trim } = world.components;
  const first = firstFrame(world, surface);
  for (const clip of zoomClipsOf(world, surface)) {
    const zoom = zooms.find(({ id }) => id === getZoomSegmentId(world, clip));
    if (!zoom) continue;
    const delay = first + zoom.startFrame;
    const end = zoom.endFrame - zoom.startFrame;
    const { [clip]: from = 0 } = Trim.start;
    const { [clip]: to = 0 } = Trim.end;
    // A clip whose start was trimmed begins later than its own clock.
    const isThere = Math.round((Delay[clip] ?? 0) + from) === delay && Math.round(to - from) === end;
    if (!isThere) {
      setComponent(world, clip, Delay, delay);
      setComponent(world, clip, Trim, { start: 0, end });
    }
    if (Name[clip] !== zoom.label) setComponent(world, clip, Name, zoom.label);
  }
  world.rebuildTimelineIndex();
}
