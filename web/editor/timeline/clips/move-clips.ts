import { selectHeldClip, selectionTargetOf } from "@canvas/edit/selection";
import { beginGestureStep, createDragWriter } from "@canvas/gestures";
import {
  carryCaptions,
  collectSnapPoints,
  resolveClipOverlaps,
  type SnapPoint,
  snapMoveOffset,
} from "@document/clips";
import { selectedForEdit } from "@document/commands";
import {
  changeTogether,
  detachComponent,
  type EditorWorld,
  entityExists,
  hasComponent,
  outermost,
  parentOf,
  setComponent,
} from "@document/world/core";
import type { TimelineGesture } from "../canvas/surface";

/** Pixels within which edges are drawn to each other. */
export const SNAP_DISTANCE = 8;

/** The clips that move with this one: all selected ones, but none that lies in another. */
function movedClips(world: EditorWorld, clip: number): number[] {
  const { scene } = world.selection;
  const clips = new Set(selectedForEdit(world));
  clips.add(clip);
  if (scene !== null) clips.delete(scene);
  return outermost(world, clips).filter((eid) => selectionTargetOf(world, eid) === eid);
}

/** What a selected group or sequence holds is dragged along with it, whichever of its clips is taken hold of. */
function isCarried(world: EditorWorld, clip: number): boolean {
  const { scene } = world.selection;
  for (let at = parentOf(world, clip); at !== null && at !== scene; at = parentOf(world, at)) {
    if (hasComponent(world, at, world.components.Selected)) return true;
  }
  return false;
}

export function moveClips(world: EditorWorld, pressed: number): TimelineGesture | null {
  const { ClipDragOrigin, Computed, Delay } = world.components;
  if (!beginGestureStep(world, "Move clip", pressed)) return null;
  if (!isCarried(world, pressed)) selectHeldClip(world, pressed);
  const clips = movedClips(world, pressed);
  const origins = clips.map((clip) => ({
    clip,
    delay: hasComponent(world, clip, Delay) ? (Delay[clip] ?? 0) : 0,
    start: Computed.start[clip] ?? 0,
    end: Computed.end[clip] ?? 0,
  }));
  for (const { clip, ...origin } of origins) setComponent(world, clip, ClipDragOrigin, origin, false);
  // None begins before frame 0, unless it did already.
  const lowest = Math.min(0, -Math.min(...origins.map(({ start }) => start)));
  const points: SnapPoint[] = collectSnapPoints(world);
  const writer = createDragWriter(world);
  let shift = 0;

  return {
    move(surface) {
      const offset = Math.max(surface.draggedFrames(), lowest);
      const snap = snapMoveOffset(world, offset, surface.pointer.toggle ? [] : points, SNAP_DISTANCE);
      const isKept = offset - snap.correction >= lowest;
      surface.snapFrame = isKept ? snap.frame : null;
      const next = isKept ? offset - snap.correction : offset;
      if (next === shift) return;
      shift = next;
      changeTogether(world, () => {
        for (const { clip, delay } of origins) writer.set(clip, Delay, delay + shift);
      });
    },
    end() {
      writer.finish();
      const moved = clips.filter((clip) => entityExists(world, clip));
      for (const clip of moved) detachComponent(world, clip, ClipDragOrigin, false);
      if (shift === 0) {
        world.history.rollbackTransaction();
        return;
      }
      resolveClipOverlaps(world, moved);
      const carriers = origins.filter(({ clip }) => moved.includes(clip));
      carryCaptions(world, carriers, shift);
      world.history.commitTransaction();
    },
  };
}
