import { getTransitionWindow, shownRootFrame } from "@engine/world/animation";
import { type EditorWorld, TransitionType } from "@engine/world/core";
import type { DrawEntity } from "./hooks";

/**
 * Draws a clip and the one that follows it while the first turns into the second. Returns the second; both are
 * then drawn for this frame. Null outside the transition.
 */
export function drawClipTransition(
  world: EditorWorld,
  parent: number,
  clip: number,
  draw: DrawEntity,
): number | null {
  const { Cache, Computed, Transition } = world.components;
  const end = Computed.end[clip];
  const next = Cache.children[parent].find((child) => Computed.start[child] === end);
  if (next === undefined || next === clip) return null;
  const frame = shownRootFrame(world, parent);
  const window = getTransitionWindow(world, clip, next);
  if (frame < window.start || frame >= window.end) return null;
  const progress = (frame - window.start) / (window.end - window.start);

  const ctx = world.ctx!;
  const width = Computed.width[parent] ?? 0;
  const height = Computed.height[parent] ?? 0;
  const type = Transition.type[clip] ?? TransitionType.DISSOLVE;
  if (type === TransitionType.FADE_TO_BLACK || type === TransitionType.FADE_TO_WHITE) {
    draw(world, progress < 0.5 ? clip : next);
    ctx.save();
    ctx.globalAlpha = progress < 0.5 ? 2 * progress : 2 * (1 - progress);
    ctx.fillStyle = type === TransitionType.FADE_TO_BLACK ? "#000000" : "#FFFFFF";
    ctx.fillRect(0, 0, width, height);
    ctx.restore();
    return next;
  }
  draw(world, clip);
  ctx.save();
  try {
    if (type === TransitionType.DISSOLVE) {
      ctx.globalAlpha = progress;
    } else {
      const shift = Math.trunc((1 - progress) ** 2 * width);
      ctx.translate(type === TransitionType.SLIDE_FROM_RIGHT ? shift : -shift, 0);
    }
    draw(world, next);
  } finally {
    ctx.restore();
  }
  return next;
}
