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
  if (type === TransitionType.FADE_TO_BLACK || type === TransitionType.FADE_TO_WHITE) {
    draw(world, progress < 0.5 ? clip : next);
    // A tilted clip may still wait to be put on the canvas.
    drawHooks.flushCompositeBatch(ctx);
    ctx.save();
    ctx.globalAlpha = progress < 0.5 ? 2 * progress : 2 * (1 - progress);
    ctx.fillStyle = type === TransitionType.FADE_TO_BLACK ? "#000000" : "#FFFFFF";
    ctx.fillRect(0, 0, width, height);
    ctx.restore();
    return;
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
}
