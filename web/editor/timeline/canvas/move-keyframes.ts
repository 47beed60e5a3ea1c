/*
 * Carries a keyframe drag from press to release as one undo step. moveKeyframes opens the step,
 * settles which keyframes travel, leaves copies if asked and records the starting times. The
 * gesture it returns writes new times as the pointer moves, then closes the step by commit or
 * rollback.
 */
import { selectedKeyframes, selectKeyframe, withSiblings } from "@canvas/edit/selection";
import { beginGestureStep, createDragWriter } from "@canvas/gestures";
import { clipRate } from "@document/clips";
import { duplicateTextKeyframe, replaceMetKeyframes, TEXT_CHARS_PROPERTY } from "@document/keyframes";
import { isSelectedAsSegmentOnly } from "@document/live";
import { owningLayerOf } from "@document/world/animation";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
} from "@document/world/core";
import type { TimelineGesture } from "./surface";

/** Leaves a copy where the keyframe stands. */
function duplicateKeyframe(world: EditorWorld, keyframe: number): void {
  const { EndAnchor, Keyframe, KeyframeTrack } = world.components;
  const track = parentOf(world, keyframe);
  if (track === null) return;
  if (KeyframeTrack.property[track] === TEXT_CHARS_PROPERTY) {
    duplicateTextKeyframe(world, keyframe);
    return;
  }
  const copy = createEntity(world);
  const path = Keyframe.path[keyframe];
  setComponent(world, copy, Keyframe, {
    time: Keyframe.time[keyframe],
    value: Keyframe.value[keyframe] ?? 0,
    easing: Keyframe.easing[keyframe] ?? "",
    ...(path && { path }),
  });
  if (hasComponent(world, keyframe, EndAnchor)) setComponent(world, copy, EndAnchor, EndAnchor[keyframe]);
  appendChild(world, copy, track);
}

/** Drags a keyframe, and with a selected one all that are selected. With Alt, copies stay behind. */
export function moveKeyframes(world: EditorWorld, pressed: number, copies: boolean): TimelineGesture | null {
  const { Keyframe, Selected } = world.components;
  if (!beginGestureStep(world, "Move keyframes", pressed)) return null;
  // A keyframe selected only through its segment has to be selected anew, as the loop below passes
  // over those.
  if (!hasComponent(world, pressed, Selected) || isSelectedAsSegmentOnly(pressed))
    selectKeyframe(world, pressed);
  const moved = new Set(withSiblings(world, pressed));
  for (const keyframe of selectedKeyframes(world)) {
    if (!isSelectedAsSegmentOnly(keyframe)) moved.add(keyframe);
  }
  // Copying comes after the step has begun and before anything moves, so copies keep the old times
  // and a rollback takes them away too.
  if (copies) for (const keyframe of moved) duplicateKeyframe(world, keyframe);

  const origins = [...moved].map((keyframe) => {
    const layer = owningLayerOf(world, keyframe);
    // New times are counted from these origins, not from the last move, so nothing adds up along
    // the way. At rate 2 a keyframe at 30 dragged by 10 frames lands on 50.
    return { keyframe, time: Keyframe.time[keyframe], rate: layer === null ? 1 : clipRate(world, layer) };
  });
  const writer = createDragWriter(world);
  let offset = 0;
  return {
    move(surface) {
      if (surface.draggedFrames() === offset) return;
      offset = surface.draggedFrames();
      for (const { keyframe, time, rate } of origins) {
        writer.set(keyframe, Keyframe, { time: time + offset * rate });
      }
    },
    end() {
      writer.finish();
      // Back where it began, nothing is left to undo.
      if (offset === 0) {
        world.history.rollbackTransaction();
        return;
      }
      // Runs before the commit so that its changes fall into the same undo step.
      replaceMetKeyframes(world, moved);
      world.history.commitTransaction();
    },
  };
}
