import { noteBoundDrawing } from "@engine/render/paint";
import { getTransitionWindow, shownRootFrame } from "@engine/world/animation";
import { type EditorWorld, parentOf, queryEntities, TransitionType } from "@engine/world/core";
import { type DrawEntity, drawHooks } from "./hooks";

/** Two clips of which the first turns into the second, and how far it has come (0..1). */
export interface ClipTransition {
  next: number;
  progress: number;
}

/** The transitions that run now among the children of a parent, by their first clip. Null without any. */
export function runningTransitions(
  world: EditorWorld,
  parent: number,
  children: readonly number[],
): Map<number, ClipTransition> | null {
  const { Computed, Transition } = world.components;
  let running: Map<number, ClipTransition> | null = null;
  // Few clips turn into the next one, but a parent may have thousands of children.
  for (const clip of queryEntities(world, [Transition])) {
    if (parentOf(world, clip) !== parent || !children.includes(clip)) continue;
    const next = children.find((child) => child !== clip && Computed.start[child] === Computed.end[clip]);
    if (next === undefined) continue;
    const frame = shownRootFrame(world, parent);
    const { start, end } = getTransitionWindow(world, clip, next);
    if (frame < start || frame >= end) continue;
    running ??= new Map();
    running.set(clip, { next, progress: (frame - start) / (end - start) });
  }
  return running;
}

/**
 * Where clips are translucent with the frame they lie in, what comes over the lower one by `share` doesn't hide it by as
 * much: that has to fade as well, or it would shine through to the end. Returns both alphas.
 */
function alphasOver(alpha: number, share: number): { lower: number; upper: number } {
  const upper = alpha * share;
  return { lower: alpha === 1 ? 1 : (alpha - upper) / (1 - upper), upper };
}

/** Draws a clip and the one that follows it while the first turns into the second. */
export function drawClipTransition(
  world: EditorWorld,
  parent: number,
  clip: number,
  { next, progress }: ClipTransition,
  draw: DrawEntity,
): void {
  // Its clips may be drawn beside their places.
  noteBoundDrawing();
  const { Computed, Transition } = world.components;
  const ctx = world.ctx!;
  const width = Computed.width[parent] ?? 0;
  const height = Computed.height[parent] ?? 0;
  const type = Transition.type[clip] ?? TransitionType.DISSOLVE;
  const alpha = ctx.globalAlpha;
  ctx.save();
  try {
    if (type === TransitionType.FADE_TO_BLACK || type === TransitionType.FADE_TO_WHITE) {
      const { lower, upper } = alphasOver(alpha, 1 - Math.abs(1 - 2 * progress));
      ctx.globalAlpha = lower;
      draw(world, progress < 0.5 ? clip : next);
      // A tilted clip may still wait to be put on the canvas.
      drawHooks.flushCompositeBatch(ctx);
      ctx.globalAlpha = upper;
      ctx.fillStyle = type === TransitionType.FADE_TO_BLACK ? "#000000" : "#FFFFFF";
      ctx.fillRect(0, 0, width, height);
    } else if (type === TransitionType.DISSOLVE) {
      const { lower, upper } = alphasOver(alpha, progress);
      ctx.globalAlpha = lower;
      draw(world, clip);
      ctx.globalAlpha = upper;
      draw(world, next);
    } else {
      draw(world, clip);
      const shift = Math.trunc((1 - progress) ** 2 * width);
      ctx.translate(type === TransitionType.SLIDE_FROM_RIGHT ? shift : -shift, 0);
      draw(world, next);
    }
  } finally {
    ctx.restore();
  }
}
