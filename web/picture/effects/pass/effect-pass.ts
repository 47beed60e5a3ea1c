import { type EditorWorld, GeometryKind, hasComponent } from "@document/world/core";
import { type Affine, invertAffine, multiplyAffine, scaleAffine } from "@document/world/geometry";
import { createScratches, type ScratchContext } from "@ground/page/scratch";
import { BLEND_OPERATIONS, blendModeOf, filterOf, measuredZoom } from "@picture/paint";
import type { DrawEntity, DrawPass } from "@picture/render/draw";
import { adjustmentOpacity } from "../document/adjustments";
import { effectTimeSeconds } from "../registry/codec";
import type { EffectImage } from "../registry/cpu-renderer";
import type { EffectDefinition } from "../registry/definition";
import { Cut, type EffectStep, getEffectRenderer } from "../webgl/renderer";
import { cpuPainterFor } from "./cpu-painters";
import { drawElsewhere } from "./draw-elsewhere";
import { renderStepsOnce } from "./kept-steps";
import { type PassBox, passBoxOf } from "./pass-box";
import { hasRunningEffects, type RunningEffect, runningEffects } from "./running-effects";

const scratchFor = { card: createScratches(), processor: createScratches({ willReadFrequently: true }) };
const inPass = new Set<number>();

const appliesTo = (world: EditorWorld, layer: number): boolean =>
  !inPass.has(layer) && hasRunningEffects(world, layer);

/** Draws a layer through its effects. False when it is to be drawn as usual. */
export function renderEffectPass(world: EditorWorld, layer: number, draw: DrawEntity): boolean {
  const target = world.ctx;
  if (!target || !appliesTo(world, layer)) return false;
  const { width, height } = target.canvas;
  if (width < 1 || height < 1) return false;
  const space = target.getTransform();
  const effects = runningEffects(world, layer);
  // What works out each dot would change its mind wherever the layer's own pixels did.
  const isSteady = effects.some(({ definition }) => definition.cpu !== undefined);
  const box = passBoxOf(world, layer, space, { width, height }, isSteady);
  if (!box) return false;
  if (box === "out of view") return true;

  const pool = effects.some(({ engine }) => engine === "cpu") ? scratchFor.processor : scratchFor.card;
  const scratch = pool(inPass.size, box.w, box.h);
  if (!scratch) return false;
  const opacity = (world.components.Computed.opacity[layer] ?? 1) * adjustmentOpacity(world, layer);
  const blendMode = blendModeOf(world, layer);
  drawPlain(world, layer, draw, scratch, space, box);
  const { canvas, sx, sy, sw, sh } = applyEffects(world, layer, effects, scratch, box);

  const { a, b, c, d, e, f } = box.place;
  target.save();
  target.setTransform(a, b, c, d, e, f);
  target.globalAlpha *= opacity;
  if (blendMode) target.globalCompositeOperation = BLEND_OPERATIONS[blendMode];
  // Exactly its own part: beside it, the renderer's canvas holds pictures of other layers.
  target.drawImage(canvas, sx, sy, sw, sh, 0, 0, box.across, box.down);
  target.restore();
  return true;
}

/**
 * Draws the layer without its opacity and blend mode on the scratch, with all that is in it. Of its effects it has only
 * the filters before the first one that needs a picture.
 */
function drawPlain(
  world: EditorWorld,
  layer: number,
  draw: DrawEntity,
  scratch: ScratchContext,
  space: Affine,
  { w, h, across, down, place }: PassBox,
): void {
  const toPass = multiplyAffine(scaleAffine(w / across, h / down), invertAffine(place));
  inPass.add(layer);
  try {
    drawElsewhere(world, layer, draw, scratch, toPass, space);
  } catch (error) {
    // A film must not lose a layer in silence.
    if (world.mode !== "realtime") throw error;
    reportOnce(layer, "[velk-shaders] effect pass failed", error);
  } finally {
    inPass.delete(layer);
  }
}

/** Each effect reads what the one before it has made, and keeps to its shape. */
function applyEffects(
  world: EditorWorld,
  layer: number,
  effects: readonly RunningEffect[],
  scratch: ScratchContext,
  box: PassBox,
): EffectImage {
  const { w, h, inset } = box;
  const { fills, solid } = endsOf(world, layer);
  const seconds = (world.components.Computed.localTime[layer] ?? 0) / (world.frameRate || 30);
  const unchanged: EffectImage = { canvas: scratch.canvas, sx: 0, sy: 0, sw: w, sh: h };
  let waiting: EffectStep[] = [];
  /** The first of those that wait. */
  let first = 0;
  const runWaiting = () => {
    const steps = waiting;
    waiting = [];
    return steps.length ? renderStepsOnce(world, layer, first, scratch, box, steps) : null;
  };
  const putOnScratch = (image: EffectImage | null, operation: GlobalCompositeOperation, filter = "none") => {
    if (!image) return;
    scratch.resetTransform();
    scratch.globalAlpha = 1;
    scratch.globalCompositeOperation = operation;
    scratch.filter = filter;
    scratch.save();
    if (image.isBoxed) {
      const [left, top, right, bottom] = inset;
      scratch.beginPath();
      scratch.rect(left * w, top * h, (1 - left - right) * w, (1 - top - bottom) * h);
      scratch.clip();
    }
    scratch.drawImage(image.canvas, image.sx, image.sy, image.sw, image.sh, 0, 0, w, h);
    scratch.restore();
    scratch.filter = "none";
  };

  for (const { eid, definition, engine, params, uniforms, filters } of effects) {
    if (engine === "gpu") {
      if (isDrawable(world, definition)) {
        // A program that wants plain colours gets them from a canvas only.
        if (!definition.premultiplied) putOnScratch(runWaiting(), "copy");
        const cut = definition.reshapes ? reshapedCut(world, layer) : Cut.COVERED;
        if (!waiting.length) first = eid;
        waiting.push({
          definition,
          uniforms,
          inset,
          fills,
          solid,
          cut,
          seconds: effectTimeSeconds(params, seconds),
        });
      }
    } else if (!world.isTrial) {
      putOnScratch(runWaiting(), "copy");
      try {
        const painter = cpuPainterFor(world, eid, layer, definition);
        const image = painter.renderEffect({ ...box, source: scratch, params, seconds });
        putOnScratch(image, image?.over ? "source-over" : "source-in");
      } catch (error) {
        if (world.mode !== "realtime") throw error;
        reportOnce(eid, `[velk-sieve] ${definition.key}:`, error);
      }
    }
    const filter = filterOf(world, filters, measuredZoom(world) * (w / box.across));
    if (filter) putOnScratch(runWaiting() ?? unchanged, "copy", filter);
  }
  return runWaiting() ?? unchanged;
}

/** Whether a layer ends with its box, and whether it is one shape. In groups, mostly a picture lies below all else. */
function endsOf(world: EditorWorld, layer: number): Pick<EffectStep, "fills" | "solid"> {
  const { Cache, ClipsContent, Geometry } = world.components;
  if (!hasComponent(world, layer, Geometry)) return { fills: true, solid: false };
  const kind = Geometry[layer];
  const hasContent = !!Cache.children[layer]?.length;
  return {
    fills: kind === GeometryKind.RECT && (!hasContent || hasComponent(world, layer, ClipsContent)),
    solid: kind !== GeometryKind.TEXT && !hasContent,
  };
}

/** A shape keeps its outline. Letters that were cut to where they stood before would fall to pieces. */
function reshapedCut(world: EditorWorld, layer: number): Cut {
  const { Cache, Geometry, Hidden } = world.components;
  const hasFill = Cache.fills[layer]?.some((fill) => !hasComponent(world, fill, Hidden));
  // A frame that shows only what is in it has no outline of its own.
  const isBareFrame = !hasFill && !!Cache.children[layer]?.length;
  if (!hasComponent(world, layer, Geometry) || isBareFrame) return Cut.BOX;
  return Geometry[layer] === GeometryKind.TEXT ? Cut.NONE : Cut.COVERED;
}

/** Whether an effect's program is there. The editor shows the layer without it until then. */
function isDrawable(world: EditorWorld, definition: EffectDefinition): boolean {
  const renderer = getEffectRenderer();
  if (!renderer || renderer.isBroken(definition)) return false;
  if (renderer.isReady(definition)) return true;
  if (world.mode !== "realtime") {
    throw new Error("The graphics card was reset while effects were drawn. Export again.");
  }
  void renderer.prepare(definition);
  return false;
}

const reported = new Set<string>();

function reportOnce(eid: number, message: string, error: unknown): void {
  const fault = `${eid} ${error}`;
  if (!reported.has(fault)) console.error(message, error);
  reported.add(fault);
}

export const effectPass: DrawPass = { appliesTo, draw: renderEffectPass };
