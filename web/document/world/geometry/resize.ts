import { findKeyframeTrack, keyframesOf } from "../animation/channels";
import { recordAutoKeyframe } from "../animation/keyframes";
import { ConstraintMode } from "../core/codes";
import { detachComponent, hasComponent, parentOf } from "../core/entities";
import { setComponent } from "../core/set-component";
import { refreshComputedSize } from "../core/sizes";
import { type EditorWorld, suspend } from "../core/world";

export interface SizeChange {
  width?: number;
  height?: number;
}

/** Width over height that an entity keeps; null when it keeps none. */
function keptRatio(world: EditorWorld, eid: number): number | null {
  const { KeepAspectRatio } = world.components;
  if (!hasComponent(world, eid, KeepAspectRatio)) return null;
  const { width, height } = KeepAspectRatio;
  return width[eid] > 0 && height[eid] > 0 ? width[eid] / height[eid] : null;
}

/**
 * Resizes a layer as one step: in whole pixels, in its proportions when it keeps them, and with its children
 * following their constraints. `size` is adjusted to what was stored.
 */
export function resizeEntity(world: EditorWorld, eid: number, size: SizeChange): void {
  const { Group, Size } = world.components;
  if (hasComponent(world, eid, Group)) {
    // As large as its content.
    detachComponent(world, eid, Size);
    return;
  }
  world.history.transaction("Resize", () => {
    snapshotConstraintSizes(world, eid);
    const ratio = keptRatio(world, eid);
    if (ratio !== null) {
      if (size.width !== undefined) size.height = Math.round(size.width / ratio);
      else if (size.height !== undefined) size.width = Math.round(size.height * ratio);
    }
    if (size.width !== undefined) size.width = Math.round(size.width);
    if (size.height !== undefined) size.height = Math.round(size.height);
    setComponent(world, eid, Size, size);
    layOut(world, eid);
    if (size.width !== undefined) recordAutoKeyframe(world, eid, "width");
    if (size.height !== undefined) recordAutoKeyframe(world, eid, "height");
  });
}

/** Brings an entity's computed size up to date, and its constrained children after it. */
function layOut(world: EditorWorld, eid: number): void {
  refreshComputedSize(world, eid);
  if (!world.suspended.layout) applyChildConstraints(world, eid, eid);
}

const liveChildren = (world: EditorWorld, eid: number): readonly number[] =>
  world.entities.children[eid]?.filter((child) => !hasComponent(world, child, world.components.Deleted)) ??
  [];

const LEAST = { width: "leastWidth", height: "leastHeight" } as const;
type Side = keyof typeof LEAST;

/**
 * By how much a frame is too small for a stretched child that keeps to both of its edges: it stays one pixel long, or it
 * could neither be seen nor taken hold of, and grows again where it would have had a length.
 */
function lackOf(world: EditorWorld, child: number, side: Side, frame: number): number {
  const { Computed, Constraint } = world.components;
  return Computed[side][child] === 1 ? Math.max(0, (Constraint[LEAST[side]][child] ?? 0) - frame) : 0;
}

function atLeastOnePixel(
  world: EditorWorld,
  child: number,
  side: Side,
  frame: number,
  length: number | undefined,
): number | undefined {
  const { Computed, Constraint } = world.components;
  // A line has no height to keep.
  const least = Math.min(1, Computed[side][child]);
  if (length === undefined || length >= least) return length;
  const fits = Math.round(frame + least - length);
  if (Constraint[LEAST[side]][child] !== fits)
    setComponent(world, child, Constraint, { [LEAST[side]]: fits });
  return least;
}

/** Remembers the sizes that the next layout of an entity's constrained children is measured against. */
export function snapshotConstraintSizes(world: EditorWorld, eid: number): void {
  if (world.suspended.layout) return;
  const { Computed, Constraint, ConstraintCache: cache, Group, Sequential, Size } = world.components;
  let reference: number | null = eid;
  while (reference !== null && hasComponent(world, reference, Sequential)) {
    reference = parentOf(world, reference);
  }
  if (reference === null) return;
  const visit = (holder: number, measured: number) => {
    for (const child of liveChildren(world, holder)) {
      if (hasComponent(world, child, Sequential)) {
        visit(child, measured);
        continue;
      }
      if (hasComponent(world, child, Constraint)) {
        const { width, height } = Computed;
        cache.parentWidth[child] = width[measured] + lackOf(world, child, "width", width[measured]);
        cache.parentHeight[child] = height[measured] + lackOf(world, child, "height", height[measured]);
        cache.childWidth[child] = Computed.width[child];
        cache.childHeight[child] = Computed.height[child];
      }
      if (hasComponent(world, child, Size) || hasComponent(world, child, Group)) visit(child, child);
    }
  };
  visit(eid, reference);
}

/** What a constraint makes of one axis of a child: where to move it, and its new length. */
function constrainAxis(
  mode: ConstraintMode,
  child: { position: number; length: number; authored: number; grown: number },
  parent: { before: number; now: number },
): { move?: { value: number; change: AxisChange }; length?: number } {
  const grown = parent.now - parent.before;
  const moveBy = (by: number) => ({ move: { value: child.position + by, change: { by } } });
  switch (mode) {
    case ConstraintMode.MAX:
      return moveBy(grown - child.grown);
    case ConstraintMode.CENTER:
      return moveBy((grown - child.grown) / 2);
    case ConstraintMode.STRETCH:
      return { length: child.length + grown };
    case ConstraintMode.SCALE: {
      if (!parent.before) return {};
      const scale = parent.now / parent.before;
      return {
        move: { value: child.position * scale, change: { scale } },
        length: child.authored * scale,
      };
    }
    default:
      return {};
  }
}

/** Moves and resizes the constrained children of an entity after the computed size of `reference` changed. */
export function applyChildConstraints(world: EditorWorld, eid: number, reference: number): void {
  const { Computed, Constraint, ConstraintCache: cache, Group, Sequential, Size } = world.components;
  const children = liveChildren(world, eid);
  for (const child of children) {
    if (hasComponent(world, child, Sequential)) applyChildConstraints(world, child, reference);
  }
  for (const child of children) {
    if (!hasComponent(world, child, Constraint) || hasComponent(world, child, Sequential)) continue;
    const now = { width: Computed.width[reference], height: Computed.height[reference] };
    const before = { width: cache.parentWidth[child], height: cache.parentHeight[child] };
    const length = { width: Computed.width[child], height: Computed.height[child] };
    const grown = {
      width: length.width - (cache.childWidth[child] ?? length.width),
      height: length.height - (cache.childHeight[child] ?? length.height),
    };
    cache.parentWidth[child] = now.width;
    cache.parentHeight[child] = now.height;
    cache.childWidth[child] = length.width;
    cache.childHeight[child] = length.height;
    if (before.width === undefined || before.height === undefined) {
      layOut(world, child);
      continue;
    }
    if (before.width === now.width && before.height === now.height) continue;

    const horizontal = Constraint.horizontal[child];
    const vertical = Constraint.vertical[child];
    // A group stores no size. It is as large as its content, which keeps to its sides.
    const isGroup = hasComponent(world, child, Group);
    const authored = (axis: "width" | "height") =>
      (!isGroup && hasComponent(world, child, Size) ? Size[axis][child] : undefined) ?? length[axis];
    const across = constrainAxis(
      horizontal,
      {
        position: Computed.positionX[child],
        length: length.width,
        authored: authored("width"),
        grown: grown.width,
      },
      { before: before.width, now: now.width },
    );
    const down = constrainAxis(
      vertical,
      {
        position: Computed.positionY[child],
        length: length.height,
        authored: authored("height"),
        grown: grown.height,
      },
      { before: before.height, now: now.height },
    );
    if (across.move) moveAlongAxis(world, child, "x", across.move.value, across.move.change);
    if (down.move) moveAlongAxis(world, child, "y", down.move.value, down.move.change);

    let width = atLeastOnePixel(world, child, "width", now.width, across.length);
    let height = atLeastOnePixel(world, child, "height", now.height, down.length);
    const ratio = keptRatio(world, child);
    if (ratio !== null) {
      if (width !== undefined && vertical !== ConstraintMode.STRETCH) height = Math.round(width / ratio);
      else if (height !== undefined && horizontal !== ConstraintMode.STRETCH) {
        width = Math.round(height * ratio);
      }
    }
    const resizeTo = (side: Side, cached: "childWidth" | "childHeight", to: number | undefined) => {
      if (to === undefined) return;
      if (!isGroup) setComponent(world, child, Size, { [side]: to });
      Computed[side][child] = cache[cached][child] = isGroup ? to : Math.round(to);
    };
    resizeTo("width", "childWidth", width);
    resizeTo("height", "childHeight", height);
    layOut(world, child);
  }
}

export type AxisChange = { by: number } | { scale: number };

/** Sets an entity's position on one axis and takes its keyframes there along, so that its motion stays. */
export function moveAlongAxis(
  world: EditorWorld,
  eid: number,
  axis: "x" | "y",
  value: number,
  change: AxisChange,
): void {
  const { Keyframe, Position } = world.components;
  const track = findKeyframeTrack(world, eid, `position.${axis}`);
  if (track === null) {
    setComponent(world, eid, Position, { [axis]: value });
    return;
  }
  suspend(world, ["autoKeyframes"], () => setComponent(world, eid, Position, { [axis]: value }));
  for (const keyframe of keyframesOf(world, track)) {
    const old = Keyframe.value[keyframe];
    setComponent(world, keyframe, Keyframe, {
      value: "by" in change ? old + change.by : old * change.scale,
    });
  }
}
