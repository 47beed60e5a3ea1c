/*
 * Turns the texts and logos of an import plan into layers of a frame that is already built. Both
 * kinds take the same path: a layer is made and sized, its anchor decides where the box goes,
 * `finish` hangs it into the frame, and `applyOverlayAnimation` gives it its span in the loop and
 * its movements. `planOverlayAnimation` reckons in seconds and the world in frames, so times are
 * converted here. A text has no size until it is laid out, whereas that of a logo follows from its
 * asset.
 */
import { formatCubicBezier, mirrorCubicBezier } from "@document/keyframes";
import { createBackgroundFill } from "@document/paints";
import {
  addTextAnimation,
  countAnimationUnits,
  makeChannelRecord,
  mirrorOrderForPhase,
} from "@document/text-animator";
import {
  appendChild,
  attachComponent,
  createEntity,
  documentSlots,
  type EditorWorld,
  GeometryKind,
  setComponent,
  TextAlign,
  TextAnimatorBasis,
  TextCase,
  TextMotion,
  TextUnitOrder,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { firstLetters } from "@ground/basics";
import { createAssetLayer } from "@picture/media/import/insert";
import { applyTextCase } from "@picture/text";
import type { FrameSize, ImportLogo, ImportOverlay, ImportText } from "../read/record";
import { anchorPlace, type SizedAsset, showDuring } from "./layers";
import { hiddenPose, type LogoPlace, type OverlaySegment, planOverlayAnimation } from "./overlay-timing";

/** Adds the texts and logos that stand over or behind a template. */

interface Frame {
  eid: number;
  size: FrameSize;
  /**
   * Counted at the world's frame rate; divided by that rate before the timing is planned.
   */
  loopFrames: number;
}

const ALIGNMENTS: ReadonlyMap<string, TextAlign> = new Map([
  ["left", TextAlign.LEFT],
  ["right", TextAlign.RIGHT],
  ["justify", TextAlign.JUSTIFY],
]);

const CASES: ReadonlyMap<string, TextCase> = new Map([
  ["upper", TextCase.UPPER],
  ["uppercase", TextCase.UPPER],
  ["lower", TextCase.LOWER],
  ["lowercase", TextCase.LOWER],
  ["title", TextCase.TITLE],
  ["capitalize", TextCase.TITLE],
]);

/**
 * Names that are not listed, such as the planner's default "all", move the layer as a whole.
 */
const BASES: ReadonlyMap<string, TextAnimatorBasis> = new Map([
  ["line", TextAnimatorBasis.LINE],
  ["lines", TextAnimatorBasis.LINE],
  ["word", TextAnimatorBasis.WORD],
  ["words", TextAnimatorBasis.WORD],
  ["char", TextAnimatorBasis.CHAR],
  ["chars", TextAnimatorBasis.CHAR],
  ["character", TextAnimatorBasis.CHAR],
  ["characters", TextAnimatorBasis.CHAR],
  ["letter", TextAnimatorBasis.CHAR],
  ["letters", TextAnimatorBasis.CHAR],
  ["each", TextAnimatorBasis.CHAR],
]);

const ORDERS: ReadonlyMap<string, TextUnitOrder> = new Map([
  ["reverse", TextUnitOrder.REVERSED],
  ["reversed", TextUnitOrder.REVERSED],
  ["center", TextUnitOrder.CENTER_OUT],
  ["center-out", TextUnitOrder.CENTER_OUT],
  ["edges", TextUnitOrder.EDGES_IN],
  ["edges-in", TextUnitOrder.EDGES_IN],
  ["random", TextUnitOrder.RANDOM],
]);

/** The corner of a box whose anchor lies at the overlay's place. */
function cornerOf({ x, y, anchor }: ImportOverlay, { width, height }: FrameSize) {
  // A box of 200 by 100 at (500, 300) gets its corner at (300, 200) with anchor "br", and at (400,
  // 250) when the anchor is its middle.
  const place = anchorPlace(anchor);
  return { x: Math.round(x - width * place.x), y: Math.round(y - height * place.y) };
}

/** Leaving is entering the other way round. */
function easingOf(ease: OverlaySegment["ease"], isLeaving: boolean): string {
  // One point that is missing or not a number gives up the whole curve, since half a curve can't
  // be formatted.
  const points = ["h1x", "h1y", "h2x", "h2y"].map((point) => Number(ease?.[point]));
  if (!ease || !points.every(Number.isFinite)) return "";
  const easing = formatCubicBezier(...(points as [number, number, number, number]));
  return isLeaving ? mirrorCubicBezier(easing) : easing;
}

/** How far the movements of so many units lie over each other when each begins after a part of the one before it. */
function overlapOf(amount: number, units: number): number {
  // A single unit has nothing to overlap, and would divide by zero below.
  if (units < 2) return 0;
  // The part of the whole duration that one unit takes. With 3 units and an amount of 0.5 it is 1
  // / 2, and the overlap (1/2 - 1/3) / (1 - 1/3) = 0.25. An amount of 1 gives 0, one after
  // another; an amount of 0 gives 1, all at once.
  const share = 1 / (1 + (units - 1) * amount);
  return (share - 1 / units) / (1 - 1 / units);
}

/**
 * Takes only the duration from the segment: where the movement lies follows from the phase and
 * from the span that the layer was given before.
 */
function addOverlayTextAnimator(
  world: EditorWorld,
  layer: number,
  { size }: Frame,
  segment: OverlaySegment,
  phase: "in" | "out",
  { basis: named, direction, amount }: { basis: string; direction: string; amount: number },
): void {
  const isTyped = segment.preset === "typewriter";
  const isText = world.components.Geometry[layer] === GeometryKind.TEXT;
  let basis = (isText && BASES.get(named)) || TextAnimatorBasis.LAYER;
  // Without a stagger the units would all move together, so the layer moves as one. A typewriter
  // is exempt, as it reveals its units in turn whatever the amount.
  if (isTyped) basis ||= TextAnimatorBasis.CHAR;
  else if (amount === 0) basis = TextAnimatorBasis.LAYER;
  const motion = isTyped ? TextMotion.REVEAL : TextMotion.MOVE;
  const order = ORDERS.get(direction) ?? TextUnitOrder.READING;
  const label = isTyped ? "Typewriter" : "Transform";
  const easing = easingOf(segment.ease, phase === "out");
  const frames = Math.max(1, Math.round((segment.endSec - segment.startSec) * world.frameRate));
  // The stagger amount goes into `overlap`, not into the preset's own `amount`. The units are
  // counted on the layer itself, so its characters must be set by now.
  const preset = {
    ...{ id: label, group: "", label, name: isTyped ? label : "", motion, basis },
    order: isTyped ? order : mirrorOrderForPhase(order, phase),
    overlap: isTyped ? 0 : overlapOf(amount, countAnimationUnits(world, layer, basis, motion)),
    ...{ amount: 0, style: 0, delay: 0 },
    channels: isTyped ? null : makeChannelRecord(hiddenPose(segment.preset, phase === "out", size)),
    easing,
  };
  addTextAnimation(world, layer, preset, phase, frames);
}

/** Gives an overlay its time in the loop, and lets it come and go as it did. */
function applyOverlayAnimation(
  world: EditorWorld,
  layer: number,
  frame: Frame,
  { anim }: ImportOverlay,
  logo: LogoPlace | null = null,
): void {
  const { frameRate } = world;
  const timing = planOverlayAnimation(anim, frame.loopFrames / frameRate, logo);
  if (!timing) {
    showDuring(world, layer, { start: 0, length: frame.loopFrames });
    return;
  }
  const { clip, enter, exit, stagger } = timing;
  // The length is the difference of two rounded ends, so that the layer stops on the frame nearest
  // to its planned end. From 0.48 s to 1.02 s at 30 fps is 14 to 31, so 17 frames; rounding the
  // 0.54 s by itself would give 16.
  const start = Math.round(clip.startSec * frameRate);
  showDuring(world, layer, { start, length: Math.round(clip.endSec * frameRate) - start });
  if (enter) addOverlayTextAnimator(world, layer, frame, enter, "in", stagger);
  if (exit)
    addOverlayTextAnimator(world, layer, frame, exit, "out", { ...stagger, basis: stagger.exitBasis });
}

function finish(world: EditorWorld, layer: number, frame: Frame, overlay: ImportOverlay): void {
  const { Appearance, Hidden } = world.components;
  if (overlay.opacity < 1) setComponent(world, layer, Appearance, { opacity: overlay.opacity });
  if (!overlay.visible) attachComponent(world, layer, Hidden);
  appendChild(world, layer, frame.eid);
}

/** Its font must be there already: its size follows its words. */
export function buildTextOverlay(world: EditorWorld, frame: Frame, text: ImportText): number {
  const { Chars, Computed, Geometry, Name, Position, TextStyle } = world.components;
  const textCase = CASES.get(text.textCase) ?? TextCase.ORIGINAL;
  // The name shows the words as they are seen, in their case. `Chars` keeps them as written,
  // because the style applies the case.
  const [firstLine = ""] = applyTextCase(text.content, textCase).split("\n");
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.TEXT);
  setComponent(world, layer, Name, firstLetters(firstLine, 24).trim() || "Text");
  setComponent(world, layer, Chars, text.content);
  setComponent(world, layer, TextStyle, {
    fontSize: text.fontSizePx,
    fontFamily: text.fontFamily,
    fontWeight: String(text.fontWeight),
    textAlign: ALIGNMENTS.get(text.align) ?? TextAlign.CENTER,
    textCase,
    lineHeightUnit: 1,
    leading: text.lineHeightPct / 100,
    letterSpacing: text.letterSpacingPx / 100,
  });
  createBackgroundFill(world, layer, { kind: "color", color: text.color });
  finish(world, layer, frame, text);
  // Must come before the size is read: the anchor needs the laid out box, and without one the
  // fallback of 0 would put the corner right at the overlay's place.
  documentSlots.layoutText(world, layer);
  const size = { width: Computed.width[layer] ?? 0, height: Computed.height[layer] ?? 0 };
  setComponent(world, layer, Position, cornerOf(text, size));
  applyOverlayAnimation(world, layer, frame, text);
  return layer;
}

export function buildLogoOverlay(
  world: EditorWorld,
  frame: Frame,
  logo: ImportLogo,
  asset: SizedAsset,
  place: LogoPlace,
): number {
  const { Name, Position } = world.components;
  const { sizing } = logo;
  // The height below comes from this width before it is rounded, which keeps the proportions. A
  // logo of 400 by 100 at a natural scale of 0.5 becomes 200 by 50, and neither side falls below
  // one pixel.
  const width = sizing.mode === "natural" ? asset.width * sizing.scaleNat : sizing.widthPx;
  const size = {
    width: Math.max(1, Math.round(width)),
    height: Math.max(1, Math.round((width * asset.height) / asset.width)),
  };
  const layer = createAssetLayer(world, asset, null);
  setComponent(world, layer, Name, logo.name.trim() || "Logo");
  resizeEntity(world, layer, { ...size });
  setComponent(world, layer, Position, cornerOf(logo, size));
  finish(world, layer, frame, logo);
  applyOverlayAnimation(world, layer, frame, logo, place);
  return layer;
}
