import { readMatrix } from "@document/transforms";
import { getTransitionWindow, shownRootFrame } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  parentOf,
  queryEntities,
  TransitionType,
} from "@document/world/core";
import { type Bounds, multiplyAffine, scaleAffine } from "@document/world/geometry";
import { createScratches } from "@ground/page/scratch";
import { blendModeOf, drawWithBehind, noteBoundDrawing, setBehind } from "@picture/paint";
import { drawnBounds } from "../extent";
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
 * Within what a clip pushes another one aside, in the units of what they lie in. Where no frame cuts them off, they would be
 * seen beside it: then it is as large as all that they draw.
 */
function slidingWindow(world: EditorWorld, parent: number, clips: readonly number[]): Bounds {
  const { ClipsContent, Computed, LocalTransform, WorldTransform } = world.components;
  const window = { minX: 0, minY: 0, maxX: Computed.width[parent] ?? 0, maxY: Computed.height[parent] ?? 0 };
  if ([parent, ...ancestorsOf(world, parent)].some((eid) => hasComponent(world, eid, ClipsContent)))
    return window;
  const scale = Math.hypot(WorldTransform.a[parent] ?? 1, WorldTransform.b[parent] ?? 0) || 1;
  for (const clip of clips) {
    const place = multiplyAffine(scaleAffine(scale, scale), readMatrix(LocalTransform, clip));
    const drawn = drawnBounds(world, clip, place);
    if (!drawn) continue;
    window.minX = Math.min(window.minX, Math.floor(drawn.minX / scale));
    window.minY = Math.min(window.minY, drawn.minY / scale);
    window.maxX = Math.max(window.maxX, Math.ceil(drawn.maxX / scale));
    window.maxY = Math.max(window.maxY, drawn.maxY / scale);
  }
  return window;
}

/** The second clip comes from a side and pushes the first one out at the other. */
function push(
  world: EditorWorld,
  parent: number,
  clip: number,
  { next, progress }: ClipTransition,
  side: number,
  draw: DrawEntity,
): void {
  const ctx = world.ctx!;
  const { minX, minY, maxX, maxY } = slidingWindow(world, parent, [clip, next]);
  const width = maxX - minX;
  ctx.beginPath();
  ctx.rect(minX, minY, width, maxY - minY);
  ctx.clip();
  const away = Math.trunc((1 - progress) ** 2 * width);
  ctx.translate(side * (away - width), 0);
  draw(world, clip);
  // A tilted clip may still wait to be put on the canvas.
  drawHooks.flushCompositeBatch(ctx);
  ctx.translate(side * width, 0);
  draw(world, next);
  drawHooks.flushCompositeBatch(ctx);
}

const scratchCanvas = createScratches();
/** How many clips that turn into others lie around the one that is being drawn. */
let depth = 0;

/** Whether something in a clip looks otherwise by what lies beneath it. */
const isBlended = (world: EditorWorld, clip: number): boolean =>
  entitySubtree(world, clip).some((eid) => blendModeOf(world, eid) !== 0);

/** The second clip comes as the first one goes; together they are one whole picture. */
function dissolve(world: EditorWorld, clip: number, { next, progress }: ClipTransition, draw: DrawEntity) {
  const target = world.ctx!;
  const { width, height } = target.canvas;
  const { filter, globalAlpha, globalCompositeOperation } = target;
  // Such clips are drawn over all that is seen so far, and take its place.
  const isWhole =
    globalCompositeOperation !== "source-over" || [clip, next].some((eid) => isBlended(world, eid));
  const pictures = [clip, next].map((shown, at) => {
    const picture = scratchCanvas(3 * depth + at, width, height)!;
    if (isWhole) picture.drawImage(target.canvas, 0, 0);
    picture.setTransform(target.getTransform());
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
  const sum = isWhole ? target : scratchCanvas(3 * depth + 2, width, height)!;
  Object.assign(target, { filter: "none", globalAlpha: 1 });
  target.resetTransform();
  sum.globalAlpha = 1 - progress;
  sum.globalCompositeOperation = "copy";
  sum.drawImage(pictures[0], 0, 0);
  sum.globalAlpha = progress;
  sum.globalCompositeOperation = "lighter";
  sum.drawImage(pictures[1], 0, 0);
  if (sum !== target) target.drawImage(sum.canvas, 0, 0);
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
      push(world, parent, clip, transition, type === TransitionType.SLIDE_FROM_RIGHT ? 1 : -1, draw);
    }
  } finally {
    ctx.restore();
  }
}
