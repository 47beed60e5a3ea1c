import { selectHeldClip } from "@canvas/edit/selection";
import { beginGestureStep, createDragWriter } from "@canvas/gestures";
import {
  clipEdgeBounds,
  collectSnapPoints,
  cutClipEnd,
  resolveClipOverlaps,
  snapTrimFrame,
  trimForEdges,
} from "@document/clips";
import { detachComponent, type EditorWorld, setComponent } from "@document/world/core";
import type { TimelineGesture } from "../canvas/surface";
import { SNAP_DISTANCE } from "./move-clips";

/** A template's frame is as long as a whole number of these, within bounds. */
const FRAME_STEP = 15;
const LONGEST_FRAME = 600;

/** Drags one edge of a clip. */
export function trimClip(
  world: EditorWorld,
  clip: number,
  edge: "start" | "end",
  isTemplateFrame: boolean,
): TimelineGesture | null {
  const { TrimDragOrigin, Trim, EndAnchor, Computed } = world.components;
  if (!beginGestureStep(world, "Trim", clip)) return null;
  selectHeldClip(world, clip);
  const origin = { start: Computed.start[clip] ?? 0, end: Computed.end[clip] ?? 0 };
  setComponent(world, clip, TrimDragOrigin, origin, false);
  const bounds = isTemplateFrame
    ? { min: origin.start + FRAME_STEP, max: Math.max(origin.start + LONGEST_FRAME, origin.end) }
    : clipEdgeBounds(world, clip, edge, origin);
  const toStep = (frame: number) =>
    isTemplateFrame ? origin.start + Math.round((frame - origin.start) / FRAME_STEP) * FRAME_STEP : frame;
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
      surface.snapFrame = isTemplateFrame ? null : snapped;
      const next = Math.min(Math.max(toStep(snapped ?? target), bounds.min), bounds.max);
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
