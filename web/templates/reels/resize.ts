import {
  applyScaleToContent,
  collectScalableContent,
  createDragWriter,
  gestureServices,
} from "@canvas/gestures";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  ConstraintMode,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
  suspend,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { provide, type Size } from "@ground/basics";
import { isFullFrameBackground, layersOf, movesAlong, type Span, seenBox } from "./pin";

/** How much of the frame the widest text may take. */
const FIT = 0.94;
const AXES = [
  ["x", "width", "horizontal"],
  ["y", "height", "vertical"],
] as const;

export const isTypeReel = (world: EditorWorld, frame: number): boolean =>
  hasComponent(world, frame, world.components.TypeReel);

/** How much of the frame's side a layer takes up, with the room before the side or middle that holds it. */
function reachOf(hold: ConstraintMode, { from, to }: Span, side: number): number {
  if (hold === ConstraintMode.MIN) return to;
  if (hold === ConstraintMode.MAX) return side - from;
  return to - from + Math.abs(from + to - side);
}

/** Where a scaled span begins in a frame of another length, held as it was. */
function anchoredStart(hold: ConstraintMode, { from, to }: Span, before: number, now: number, scale: number) {
  const length = (to - from) * scale;
  if (hold === ConstraintMode.MIN) return from * scale;
  if (hold === ConstraintMode.MAX) return now - (before - to) * scale - length;
  const middle = (from + to) / 2;
  if (hold === ConstraintMode.SCALE) return (middle / before) * now - length / 2;
  return now / 2 + (middle - before / 2) * scale - length / 2;
}

/**
 * Begins to resize a type reel: its type gets smaller where it would not fit, and every layer keeps to its side. Each
 * size counts from how the reel is now, so that many in a row leave no trace. Call it within one step.
 */
export function beginContentScale(world: EditorWorld, frame: number): (size: Size) => void {
  const { Computed, Constraint, Geometry, KeepAspectRatio, Keyframe, Position, Size, TypeReel } =
    world.components;
  const before = { width: Computed.width[frame] ?? 0, height: Computed.height[frame] ?? 0 };
  const scaleBefore = TypeReel.scale[frame] || 1;
  const design = {
    width: TypeReel.width[frame] || before.width,
    height: TypeReel.height[frame] || before.height,
  };
  const content = collectScalableContent(world, frame);
  const layers = layersOf(world, frame).map((layer) => {
    const isPinned = hasComponent(world, layer, Constraint);
    const axes = AXES.map(([axis, side, direction]) => {
      const track = findKeyframeTrack(world, layer, `position.${axis}`);
      const keys = track === null ? [] : keyframesOf(world, track);
      const free = movesAlong(world, layer, axis) ? ConstraintMode.CENTER : ConstraintMode.MIN;
      return {
        ...{ axis, side, position: Position[axis][layer] ?? 0 },
        hold: isPinned ? (Constraint[direction][layer] ?? ConstraintMode.MIN) : free,
        keys: keys.map((key) => ({ key, value: Keyframe.value[key] })),
      };
    });
    const isText = Geometry[layer] === GeometryKind.TEXT;
    const isGround = isFullFrameBackground(world, layer, before.width, before.height);
    const [start, end] = [Computed.start[layer] ?? 0, Computed.end[layer] ?? Infinity];
    return { layer, axes, isText, isGround, start, end, box: seenBox(world, layer) };
  });
  /** Texts that are read together: each keeps to its side of the frame, and could come to lie on another one. */
  const texts = layers.filter(
    ({ isText, box, axes }) => isText && box && axes.every(({ keys }) => !keys.length),
  );
  const neighbours = texts.flatMap((one, at) =>
    texts
      .slice(at + 1)
      .flatMap((other) => (one.start < other.end && other.start < one.end ? [[one, other]] : [])),
  );

  const overlap = (a: Span, b: Span) => Math.min(a.to, b.to) - Math.max(a.from, b.from);
  /** Whether texts would lie on each other that don't, or more than their author had them. */
  const collides = (scale: number, size: Size): boolean => {
    const more = scale / scaleBefore;
    const spanOf = ({ axes, box }: (typeof layers)[number], index: number): Span => {
      const { axis, side, hold } = axes[index];
      const from = anchoredStart(hold, box![axis], before[side], size[side], more);
      return { from, to: from + (box![axis].to - box![axis].from) * more };
    };
    return neighbours.some(([one, other]) => {
      const now = AXES.map((_, index) => overlap(spanOf(one, index), spanOf(other, index)));
      if (now.some((length) => length <= 0)) return false;
      return AXES.some(
        ([axis], index) => now[index] > Math.max(0, overlap(one.box![axis], other.box![axis])) * more + 1,
      );
    });
  };

  /** How large the type may be, compared with how its author set it. */
  const fittingScale = (size: Size): number => {
    let scale = 1;
    for (const { axes, box, isText } of layers) {
      if (!isText || !box) continue;
      for (const { axis, side, hold, keys } of axes) {
        const extent = (box[axis].to - box[axis].from) / scaleBefore;
        const reach = reachOf(hold, box[axis], before[side]) / scaleBefore;
        if (keys.length || extent > design[side] + 1 || reach <= size[side]) continue;
        scale = Math.min(scale, (size[side] * FIT) / reach);
      }
    }
    // So small, the whole of it fits as it was set.
    const whole = Math.min(size.width / design.width, size.height / design.height);
    while (scale > whole && collides(scale, size)) scale = Math.max(whole, scale * 0.95);
    return scale;
  };

  return function applyContentScale(size: Size): void {
    if (!before.width || !before.height) return;
    const scale = fittingScale(size) / scaleBefore;
    const writer = createDragWriter(world);
    // Every layer is placed here; none must be moved before by what holds it.
    suspend(world, ["layout", "autoKeyframes"], () => {
      if (hasComponent(world, frame, KeepAspectRatio)) setComponent(world, frame, KeepAspectRatio, size);
      setComponent(world, frame, Size, size);
      applyScaleToContent(world, content, scale, writer);
      writer.finish();
      for (const { layer, axes, box, isGround } of layers) {
        if (isGround) {
          setComponent(world, layer, Position, { x: 0, y: 0 });
          setComponent(world, layer, Size, size);
          continue;
        }
        if (!box) continue;
        for (const { axis, side, position, hold, keys } of axes) {
          const start = anchoredStart(hold, box[axis], before[side], size[side], scale);
          const shift = start - box[axis].from * scale;
          const move = (value: number) => Math.round((value * scale + shift) * 10) / 10;
          setComponent(world, layer, Position, { [axis]: move(position) });
          for (const { key, value } of keys) setComponent(world, key, Keyframe, { value: move(value) });
        }
      }
      setComponent(world, frame, TypeReel, { scale: scaleBefore * scale });
    });
    resizeEntity(world, frame, { ...size });
  };
}

/** The size of a frame with the given sides; another one follows where the shape is locked. */
export function sizeWithSides(world: EditorWorld, frame: number, { width, height }: Partial<Size>): Size {
  const { Computed, KeepAspectRatio } = world.components;
  const size = { width: Computed.width[frame]!, height: Computed.height[frame]! };
  const isLocked = hasComponent(world, frame, KeepAspectRatio);
  const factor = !isLocked
    ? 1
    : width === undefined
      ? (height ?? size.height) / size.height
      : width / size.width;
  return {
    width: Math.round(width ?? size.width * factor),
    height: Math.round(height ?? size.height * factor),
  };
}

/** Gives a type reel another size as one step. */
export const resizeTypeReel = (world: EditorWorld, frame: number, size: Size): void =>
  void world.history.transaction("Resize frame", () => beginContentScale(world, frame)(size));

provide(gestureServices, {
  beginContentScale: (world, frame) => (isTypeReel(world, frame) ? beginContentScale(world, frame) : null),
});
