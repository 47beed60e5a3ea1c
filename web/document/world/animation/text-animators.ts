/*
 * Fills in a text animator's fields whenever its component is set, and deletes an animator once
 * its progress track has lost its last keyframe. The observer binds both to one world: a set
 * merges the given data over what the entity already holds, and that over defaults, while a
 * keyframe that gains Deleted is followed up through its track to the animator. The table of
 * motion amounts feeds the defaults of that merge.
 */
import { TextAnimatorBasis, TextAnimatorOrigin, TextMotion, TextUnitOrder } from "../core/codes";
import type { ComponentData, ComponentStores } from "../core/components";
import { deleteEntity, hasComponent, onComponent, parentOf, touchEntity } from "../core/entities";
import { hookValue } from "../core/field-hooks";
import type { EditorWorld } from "../core/world";
import { keyframesOf } from "./channels";

/** The channel of a text animator's progress, 0 to 1. */
export const TEXT_ANIMATOR_PROGRESS = "textAnimator.progress";

/**
 * A motion without an entry here gets an amount of 0.
 */
const DEFAULT_AMOUNTS: Partial<Record<TextMotion, number>> = {
  [TextMotion.SLIDE_UP]: 40,
  [TextMotion.SLIDE_DOWN]: 40,
  [TextMotion.SLIDE_LEFT]: 40,
  [TextMotion.SLIDE_RIGHT]: 40,
  [TextMotion.SCALE]: 0.5,
  [TextMotion.BLUR]: 12,
  [TextMotion.ROTATE]: 30,
  [TextMotion.SPIN]: -45,
  [TextMotion.TWIST]: -10,
  [TextMotion.SCRAMBLE]: 30,
  [TextMotion.RISE_SOFT]: 24,
  [TextMotion.TRACK_IN]: 6,
};

export const getDefaultMotionAmount = (motion: TextMotion): number => DEFAULT_AMOUNTS[motion] ?? 0;

export const normalizeOrigin = (origin: number | undefined): TextAnimatorOrigin =>
  origin === TextAnimatorOrigin.TOP ||
  origin === TextAnimatorOrigin.BASELINE ||
  origin === TextAnimatorOrigin.BOTTOM
    ? origin
    : TextAnimatorOrigin.CENTER;

/** Writes the data of text animators and of keyframes that keep their distance from the end of their clip. */
export function registerTextAnimatorObserver(world: EditorWorld): void {
  const { TextAnimator: animator, EndAnchor, Keyframe, Deleted } = world.components;

  onComponent(world, "set", animator, (eid, data: ComponentData<ComponentStores["TextAnimator"]> = {}) => {
    const motion = data.motion ?? animator.motion[eid] ?? TextMotion.REVEAL;
    // Must be read before the new motion is stored below. An amount belongs to its motion: going
    // from SLIDE_UP at 55 to BLUR without an amount gives 12, while setting SLIDE_UP again keeps
    // 55.
    const keepsAmount = motion === animator.motion[eid];
    animator.amount[eid] =
      data.amount ?? (keepsAmount ? animator.amount[eid] : undefined) ?? getDefaultMotionAmount(motion);
    animator.motion[eid] = motion;
    animator.basis[eid] = data.basis ?? animator.basis[eid] ?? TextAnimatorBasis.WORD;
    animator.order[eid] = data.order ?? animator.order[eid] ?? TextUnitOrder.READING;
    animator.overlap[eid] = data.overlap ?? animator.overlap[eid] ?? 0;
    animator.style[eid] = data.style ?? animator.style[eid] ?? 0;
    // Undefined leaves the stored channels as they are and null clears them. An object is copied,
    // so that keys the caller adds or replaces later don't reach the store.
    if (data.channels !== undefined) animator.channels[eid] = data.channels && { ...data.channels };
    else animator.channels[eid] ??= null;
    animator.delay[eid] = data.delay ?? animator.delay[eid] ?? 0;
    animator.unit[eid] = data.unit ?? animator.unit[eid] ?? 0;
    animator.linked[eid] = data.linked ?? animator.linked[eid] ?? 0;
    animator.origin[eid] = normalizeOrigin(data.origin ?? animator.origin[eid]);
    animator.progress[eid] = data.progress ?? animator.progress[eid] ?? 1;
    touchEntity(world, eid);
  });
  hookValue(world, EndAnchor, { or: 0 });
  onComponent(world, "add", Deleted, (eid) => {
    if (hasComponent(world, eid, Keyframe)) removeEmptiedAnimator(world, eid);
  });
}

/** An animator without progress keyframes would never play: it goes with its last one. */
function removeEmptiedAnimator(world: EditorWorld, keyframe: number): void {
  // What undo, redo and others' changes delete, they delete completely.
  if (world.history.replaying || world.suspended.rows) return;
  const { KeyframeTrack, TextAnimator, Deleted } = world.components;
  const track = parentOf(world, keyframe);
  // Deleted keyframes of other properties, such as position.x, come through here too and must not
  // take an animator with them.
  if (track === null || KeyframeTrack.property[track] !== TEXT_ANIMATOR_PROGRESS) return;
  const animator = parentOf(world, track);
  if (animator === null || !hasComponent(world, animator, TextAnimator)) return;
  // An animator that is itself being deleted needs no second deletion, and one whose track still
  // has a key stays.
  if (hasComponent(world, animator, Deleted) || keyframesOf(world, track).length) return;
  deleteEntity(world, animator);
}
