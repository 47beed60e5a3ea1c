import { beginGestureStep, createDragWriter } from "@engine/canvas/gestures";
import {
  clipEdgeBounds,
  collectSnapPoints,
  cutClipEnd,
  resolveClipOverlaps,
  snapTrimFrame,
  trimForEdges,
} from "@engine/clips";
import { detachComponent, type EditorWorld, setComponent } from "@engine/world/core";
import type { TimelineGesture } from "../canvas/surface";
import { SNAP_DISTANCE } from "./move-clips";

/** Drags one edge of a clip. */
export function trimClip(world: EditorWorld, clip: number, edge: "start" | "end"): TimelineGesture | null {
  const { TrimDragOrigin, Trim, EndAnchor, Computed } = world.components;
  if (!beginGestureStep(world, "Trim")) return null;
  const origin = { start: Computed.start[clip] ?? 0, end: Computed.end[clip] ?? 0 };
  setComponent(world, clip, TrimDragOrigin, origin, false);
  const bounds = clipEdgeBounds(world, clip, edge, origin);
  const points = collectSnapPoints(world);
  const writer = createDragWriter(world);
  let frame = origin[edge];

  return {
    cursor: edge === "start" ? "trim-right" : "trim-left",
    move(surface) {
      const target = origin[edge] + surface.draggedFrames();
      const snapped = surface.pointer.toggle
        ? null
        : snapTrimFrame(world, target, bounds, points, SNAP_DISTANCE);
      surface.snapFrame = snapped;
      const next = Math.min(Math.max(snapped ?? target, bounds.min), bounds.max);
      if (next === frame) return;
      frame = next;
      const trim = () => writer.set(clip, Trim, trimForEdges(world, clip, { [edge]: frame }));
      if (edge === "start") trim();
      else cutClipEnd(world, clip, trim, (keyframe, anchor) => writer.set(keyframe, EndAnchor, anchor));
    },
    end() {
      writer.finish();
      if (frame === origin[edge]) {
        detachComponent(world, clip, TrimDragOrigin, false);
        world.history.rollbackTransaction();
        return;
      }
      // It tells which edge was moved.
      resolveClipOverlaps(world, [clip]);
      detachComponent(world, clip, TrimDragOrigin, false);
      world.history.commitTransaction();
    },
  };
}
