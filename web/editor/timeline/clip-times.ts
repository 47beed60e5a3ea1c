import {
  clipEdgeBounds,
  clipsOfAsset,
  followMediaLength,
  freeFramesBefore,
  keepLength,
  playWithinMedia,
  resolveClipOverlaps,
  setClipEnd,
  setClipSpan,
  setClipStart,
  shiftClip,
} from "@document/clips";
import { followsContainer } from "@document/world/animation";
import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  PaintKind,
  parentOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { clamp, clampRound } from "@ground/basics";
import { type AssetRecord, updateAssetRecords } from "@picture/media/import";
import { refreshAssetTiming } from "@picture/media/shown";

/** When and how fast a layer plays. Each change is one undo step that ends with the clip's neighbours in order. */

function editClip(world: EditorWorld, eid: number, label: string, edit: () => void): void {
  world.history.transaction(label, () => {
    edit();
    resolveClipOverlaps(world, [eid]);
  });
}

/** The frame at which the entity begins; a film that is not trimmed begins at 0, whatever is in it. */
export function startFrame(world: EditorWorld, eid: number): number {
  const { Scene, Trim, Computed } = world.components;
  const isFilm = hasComponent(world, eid, Scene) && parentOf(world, eid) === null;
  if (isFilm && !hasComponent(world, eid, Trim)) return 0;
  return Computed.start[eid] ?? 0;
}

export const framesOf = (world: EditorWorld, seconds: number): number =>
  Math.round(Math.max(0, seconds) * world.frameRate);

/** Puts an edge of the entity at a time, as far as a drag of the edge could. */
export function setEdge(
  world: EditorWorld,
  eid: number,
  edge: "start" | "end",
  frame: number,
  label: string,
): void {
  const start = startFrame(world, eid);
  const end = world.components.Computed.end[eid] ?? start + 1;
  const { min, max } = clipEdgeBounds(world, eid, edge, { start, end });
  const to = clamp(frame, min, max);
  if (to === (edge === "start" ? start : end)) return;
  editClip(world, eid, label, () => {
    if (!hasComponent(world, eid, world.components.Trim)) {
      setClipSpan(world, eid, edge === "start" ? to : start, edge === "end" ? to : end);
    } else if (edge === "start") {
      setClipStart(world, eid, to);
    } else {
      setClipEnd(world, eid, to);
    }
  });
}

/** Lets a clip begin as early as there is room for it. Answers whether it does. */
export function resetInPoint(world: EditorWorld, eid: number): boolean {
  const before = startFrame(world, eid);
  const delay = Math.round(world.components.Computed.delay[eid] ?? 0);
  const first = Math.max(delay, before - freeFramesBefore(world, eid));
  setEdge(world, eid, "start", first, "Reset in point");
  return startFrame(world, eid) !== before;
}

/** Cuts a frame or a group off at its ends, or lets it reach as far as its content again. */
export const toggleTrim = (world: EditorWorld, eid: number, on: boolean): void =>
  editClip(world, eid, "Toggle trim", () => {
    const { Computed, Trim } = world.components;
    if (on) {
      setClipSpan(world, eid, startFrame(world, eid), Computed.end[eid] ?? 1);
      return;
    }
    // With layers alone that last as long as it does, it would have no length to go by.
    const layers = stackingOrderOf(world, eid);
    if (layers.every((layer) => followsContainer(world, layer)))
      for (const layer of layers) keepLength(world, layer);
    detachComponent(world, eid, Trim);
  });

/** Changes the speed; the clip goes on beginning at the same frame. */
export function setClipSpeed(world: EditorWorld, eid: number, rate: number): void {
  const { Computed, PlaybackRate } = world.components;
  const start = Computed.start[eid] ?? 0;
  editClip(world, eid, "Set speed", () => {
    setComponent(world, eid, PlaybackRate, rate);
    shiftClip(world, eid, start - (Computed.start[eid] ?? 0));
  });
}

/** The image sequence that the entity shows. */
export function sequenceOf(world: EditorWorld, eid: number): AssetRecord | null {
  const { Cache, Paint, AssetId } = world.components;
  for (const fill of Cache.fills[eid] ?? []) {
    const asset = Paint[fill] === PaintKind.SEQUENCE ? world.assets.get(AssetId[fill]) : undefined;
    if (asset?.type === "SEQUENCE") return asset;
  }
  return null;
}

export function setSequenceFrameRate(world: EditorWorld, eid: number, entered: number): void {
  const asset = sequenceOf(world, eid);
  const frameRate = clampRound(entered, 1, 240);
  const before = asset?.frameRate ?? 0;
  if (!asset || frameRate === before) return;
  const duration = Math.max(1, Math.round((asset.duration ?? 0) * before)) / frameRate;
  const label = "Set frame rate";
  const change = (to: Pick<AssetRecord, "frameRate" | "duration">) => {
    void updateAssetRecords(world, [{ id: asset.id, ...to }]);
    refreshAssetTiming(world, asset.id);
  };
  // Only what one looks at overwrites what follows it.
  const others = clipsOfAsset(world, asset.id).filter((clip) => clip !== eid);
  const followOthers = followMediaLength(world, others);
  world.history.transaction(label, () => {
    world.history.push({
      label,
      execute: () => change({ frameRate, duration }),
      reverse: () => change({ frameRate: asset.frameRate, duration: asset.duration }),
    });
    followOthers();
    playWithinMedia(world, eid);
    resolveClipOverlaps(world, [eid]);
  });
}
