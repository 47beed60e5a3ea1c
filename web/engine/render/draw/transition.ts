import { createScratches } from "@engine/effects/pass/scratch";
import { drawWithBehind, noteBoundDrawing, setBehind } from "@engine/render/paint";
import { getTransitionWindow, shownRootFrame } from "@engine/world/animation";
import { type EditorWorld, hasComponent, parentOf, queryEntities, TransitionType } from "@engine/world/core";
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

/** How far a clip and the one that pushes it aside are drawn from their places; null for other transitions. */
function slideOf(world: EditorWorld, parent: number, clip: number, { progress }: ClipTransition) {
  const { Computed, Transition } = world.components;
  const type = Transition.type[clip];
  if (type !== TransitionType.SLIDE_FROM_RIGHT && type !== TransitionType.SLIDE_FROM_LEFT) return null;
  const side = type === TransitionType.SLIDE_FROM_RIGHT ? 1 : -1;
  const width = Computed.width[parent] ?? 0;
  const away = Math.trunc((1 - progress) ** 2 * width);
  return { clip: side * (away - width), next: side * away };
}

/** The same for all clips of a sequence that are on their way. */
export function clipsOnTheWay(world: EditorWorld, sequence: number): ReadonlyMap<number, number> | null {
  const { Cache, Sequential } = world.components;
  if (!hasComponent(world, sequence, Sequential)) return null;
  const running = runningTransitions(world, sequence, Cache.children[sequence] ?? []);
  const ways = [...(running ?? [])].flatMap(([clip, transition]) => {
    const slide = slideOf(world, sequence, clip, transition);
    return slide
      ? ([
          [clip, slide.clip],
          [transition.next, slide.next],
        ] as const)
      : [];
  });
  return ways.length ? new Map(ways) : null;
}

const scratchCanvas = createScratches();
/** How many clips that turn into others lie around the one that is being drawn. */
let depth = 0;

/** Two pictures of all that is seen so far, with one of the clips each, of which the second comes as the first one goes. */
function dissolve(world: EditorWorld, clip: number, { next, progress }: ClipTransition, draw: DrawEntity) {
  const target = world.ctx!;
  const { width, height } = target.canvas;
  const pictures = [clip, next].map((shown, at) => {
    const picture = scratchCanvas(2 * depth + at, width, height);
    if (!picture) return null;
    picture.drawImage(target.canvas, 0, 0);
    picture.setTransform(target.getTransform());
    const { filter, globalAlpha, globalCompositeOperation } = target;
    Object.assign(picture, { filter, globalAlpha, globalCompositeOperation });
    const forgetBehind = setBehind(picture.canvas, (into) => drawWithBehind(into, target.canvas));
    world.ctx = picture as unknown as CanvasRenderingContext2D;
    depth++;
    try {
      draw(world, shown);
      // A tilted clip may still wait to be put on the canvas.
      drawHooks.flushCompositeBatch(world.ctx);
    } finally {
      depth--;
      world.ctx = target;
      forgetBehind();
    }
    return picture.canvas;
  });
  target.resetTransform();
  target.filter = "none";
  pictures.forEach((picture, at) => {
    if (!picture) return;
    target.globalAlpha = at === 0 ? 1 - progress : progress;
    target.globalCompositeOperation = at === 0 ? "copy" : "lighter";
    target.drawImage(picture, 0, 0);
  });
}

/** Draws a clip and the one that follows it while the first turns into the second. */
export function drawClipTransition(
  world: EditorWorld,
  parent: number,
  clip: number,
  transition: ClipTransition,
  draw: DrawEntity,
): void {
  // Its clips may be drawn beside their places.
  noteBoundDrawing();
  const { Computed, Transition } = world.components;
  const { next, progress } = transition;
  const ctx = world.ctx!;
  const width = Computed.width[parent] ?? 0;
  const height = Computed.height[parent] ?? 0;
  const type = Transition.type[clip] ?? TransitionType.DISSOLVE;
  ctx.save();
  try {
    if (type === TransitionType.FADE_TO_BLACK || type === TransitionType.FADE_TO_WHITE) {
      const alpha = ctx.globalAlpha;
      const colour = alpha * (1 - Math.abs(1 - 2 * progress));
      // In a translucent frame the colour doesn't hide the clip: that has to fade as well, or it would shine through.
      if (alpha < 1) ctx.globalAlpha = (alpha - colour) / (1 - colour);
      draw(world, progress < 0.5 ? clip : next);
      drawHooks.flushCompositeBatch(ctx);
      ctx.globalAlpha = colour;
      ctx.fillStyle = type === TransitionType.FADE_TO_BLACK ? "#000000" : "#FFFFFF";
      ctx.fillRect(0, 0, width, height);
    } else if (type === TransitionType.DISSOLVE) {
      dissolve(world, clip, transition, draw);
    } else {
      const slide = slideOf(world, parent, clip, transition)!;
      ctx.translate(slide.clip, 0);
      draw(world, clip);
      ctx.translate(slide.next - slide.clip, 0);
      draw(world, next);
    }
  } finally {
    ctx.restore();
  }
}
