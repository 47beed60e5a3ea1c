/*
 * Draws one layer as a thumbnail under a motion: the pose for the given progress becomes canvas
 * transforms, then the layer's fills are painted clipped to its shape, and its outline is stroked
 * on top where the case asks for it. Path layers and box-like layers take separate branches that
 * share the fill painter and the outline stroker. These helpers work in the layer's own units with
 * the origin at its top left corner, so they depend on the transform and alpha already set on the
 * shared context. Whether a fill was really painted travels back up and decides if a fallback
 * colour or line is needed.
 */
import { evaluateUnitState, type TextAnimatorSettings } from "@document/text-animator";
import { valueAtRest } from "@document/world/animation";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
  paintTraits,
  ScaleMode,
  TextMotion,
  type VectorPathValue,
} from "@document/world/core";
import { trimAndDashPath } from "@document/world/geometry";
import { ensureVideoDecoder, getImageDecoder } from "@picture/media/shown";
import { fillCropMatrix, fitImageRect, isValidFillCrop, paintStyle } from "@picture/paint";
import {
  buildShapeOutline,
  cornerRadiiOf,
  resolveEntityPath,
  traceSegmentSubpaths,
  vectorPathScale,
} from "@picture/shape";

const INVISIBLE = 0.0005;
const RADIANS = Math.PI / 180;

/** Draws a layer in the middle of a small canvas as a motion has it at `progress`, which is eased already. */
export function drawLayerPresetPreview(
  ctx: CanvasRenderingContext2D,
  world: EditorWorld,
  layer: number,
  motion: Pick<TextAnimatorSettings, "motion" | "amount" | "channels">,
  progress: number,
  width: number,
  height: number,
  color: string,
): void {
  const { Computed, Geometry, Size, VectorPath } = world.components;
  // The computed size wins, and a zero or missing one falls back to the set size. The floor of 1
  // keeps the divisions below finite for an empty layer.
  const w = Math.max(1, Computed.width[layer] || Size.width[layer] || 0);
  const h = Math.max(1, Computed.height[layer] || Size.height[layer] || 0);
  // The smaller ratio keeps the proportions. A 200 by 100 layer on a 100 by 100 canvas gets min(62
  // / 200, 64 / 100) = 0.31 and shows as 62 by 31.
  const fit = Math.min((0.62 * width) / w, (0.64 * height) / h);
  const pose = evaluateUnitState(motion, progress);
  const opacity = pose.alpha * pose.wipe * valueAtRest(world, layer, "opacity");
  // Leaves before the context is saved, so save and restore stay paired.
  if (opacity <= INVISIBLE) return;

  ctx.save();
  ctx.globalAlpha *= opacity;
  // The origin sits in the middle of the canvas while the pose turns, scales and skews, so the
  // layer moves about its own centre. Only then does the origin go to the layer's corner, and the
  // fit comes last, which keeps the pose's offsets in canvas pixels.
  ctx.translate(width / 2 + pose.dx, height / 2 + pose.dy);
  ctx.rotate(pose.rotation * RADIANS);
  ctx.scale(pose.scale * pose.sx, pose.scale * pose.sy);
  ctx.transform(1, Math.tan(pose.skewY * RADIANS), Math.tan(pose.skewX * RADIANS), 1, 0, 0);
  if (pose.blur > 0.05) ctx.filter = `blur(${pose.blur.toFixed(2)}px)`;
  ctx.translate((-w * fit) / 2, (-h * fit) / 2);
  ctx.scale(fit, fit);
  // Only the drawing motion reveals the outline bit by bit. Easing may overshoot, hence the clamp
  // to 0 and 1.
  const drawn = motion.motion === TextMotion.DRAW ? Math.min(1, Math.max(0, progress)) : 1;
  const path = Geometry[layer] === GeometryKind.PATH ? VectorPath[layer] : null;
  if (path) {
    const isFilled = fillPath(ctx, world, layer, path, w, h);
    // The thinnest line is given in layer units: at a fit of 0.31 it is about 4 units, which the
    // scale brings back to 1.25 pixels.
    strokeOutline(ctx, world, layer, drawn, isFilled, 1.25 / fit, color);
  } else {
    ctx.save();
    ctx.beginPath();
    if (Geometry[layer] === GeometryKind.ELLIPSE) ctx.ellipse(w / 2, h / 2, w / 2, h / 2, 0, 0, 2 * Math.PI);
    else traceRoundedRect(ctx, world, layer, w, h);
    ctx.clip();
    if (!paintLayerFills(ctx, world, layer, w, h)) {
      // The inner save confines this fainter alpha and the clip to the fill, so the outline below
      // gets neither.
      ctx.globalAlpha *= 0.35;
      ctx.fillStyle = color;
      ctx.fillRect(0, 0, w, h);
    }
    ctx.restore();
    if (motion.motion === TextMotion.DRAW) {
      // Passing true means that a box without a visible stroke gets no line here, since its fill
      // or the fallback colour already shows it.
      strokeOutline(ctx, world, layer, drawn, true, 1.25 / fit, color);
    }
  }
  ctx.restore();
}

function traceRoundedRect(
  ctx: CanvasRenderingContext2D,
  world: EditorWorld,
  layer: number,
  width: number,
  height: number,
): void {
  // A negative radius would make roundRect throw.
  const radii = cornerRadiiOf(world, layer).map((radius) => Math.max(0, radius));
  ctx.roundRect(0, 0, width, height, radii);
}

function fillPath(
  ctx: CanvasRenderingContext2D,
  world: EditorWorld,
  layer: number,
  value: VectorPathValue,
  w: number,
  h: number,
): boolean {
  const scale = vectorPathScale(value, w, h);
  let isFilled = false;
  for (const { subpaths, rule } of resolveEntityPath(world, layer, value).fill) {
    // Clips can only shrink within one saved state, so each region needs its own save and restore,
    // or the second would be cut to the first.
    ctx.save();
    ctx.beginPath();
    traceSegmentSubpaths(ctx, subpaths, scale.sx, scale.sy);
    ctx.clip(rule);
    // The call stands left of the "or" so that later regions are still painted after one has
    // succeeded.
    isFilled = paintLayerFills(ctx, world, layer, w, h) || isFilled;
    ctx.restore();
  }
  return isFilled;
}

/** Draws a share of the layer's outline in its first stroke; one that shows neither fill nor stroke gets a line. */
function strokeOutline(
  ctx: CanvasRenderingContext2D,
  world: EditorWorld,
  layer: number,
  drawn: number,
  isFilled: boolean,
  thinnest: number,
  color: string,
): void {
  const { Cache, Computed, Hidden, StrokeStyle } = world.components;
  const stroke = Cache.strokes[layer]?.find((eid) => !hasComponent(world, eid, Hidden));
  const outline = buildShapeOutline(world, layer);
  if (!outline || (stroke === undefined && isFilled)) return;

  const start = valueAtRest(world, layer, "trim.start");
  // The share applies to the trimmed part and not to the whole outline: with a trim from 0.2 to
  // 0.8, half drawn ends at 0.5.
  const end = start + (valueAtRest(world, layer, "trim.end") - start) * drawn;
  if (end <= start + 1e-6) return;
  const trim = { start, end, offset: valueAtRest(world, layer, "trim.offset") };
  const dash = stroke === undefined ? null : (StrokeStyle.dash[layer] ?? null);
  // This alpha and the stroke settings are not undone here. The caller restores the context right
  // after.
  ctx.globalAlpha *= stroke === undefined ? 0.5 : (Computed.opacity[stroke] ?? 1);
  const width = Computed.width[layer] ?? 0;
  const height = Computed.height[layer] ?? 0;
  ctx.strokeStyle = stroke === undefined ? color : paintStyle(world, stroke, ctx, width, height);
  ctx.lineWidth = Math.max(stroke === undefined ? 0 : (Computed.strokeWidth[layer] ?? 1), thinnest);
  ctx.lineJoin = ctx.lineCap = "round";
  ctx.beginPath();
  traceSegmentSubpaths(ctx, trimAndDashPath(outline, trim, dash));
  ctx.stroke();
}

/** Fills the layer's box, which the context clips to its shape. Whether there was anything to see. */
function paintLayerFills(
  ctx: CanvasRenderingContext2D,
  world: EditorWorld,
  layer: number,
  w: number,
  h: number,
): boolean {
  const { Cache, Computed, Hidden, Paint } = world.components;
  let isPainted = false;
  // Fills are painted in the order of the cache, later ones over earlier ones. Picture fills that
  // have nothing to show yet don't count as painted.
  for (const fill of Cache.fills[layer] ?? []) {
    const opacity = Computed.opacity[fill] ?? 1;
    if (opacity <= 0 || hasComponent(world, fill, Hidden)) continue;
    ctx.save();
    ctx.globalAlpha *= opacity;
    const kind = Paint[fill];
    if (paintTraits(kind).isPicture) {
      isPainted = drawPicture(ctx, world, fill, w, h) || isPainted;
    } else if (kind <= PaintKind.ANGULAR_GRADIENT) {
      ctx.fillStyle = paintStyle(world, fill, ctx, w, h);
      ctx.fillRect(0, 0, w, h);
      isPainted = true;
    }
    ctx.restore();
  }
  return isPainted;
}

function drawPicture(
  ctx: CanvasRenderingContext2D,
  world: EditorWorld,
  fill: number,
  w: number,
  h: number,
): boolean {
  const { ImageCrop, Paint, ScaleMode: mode } = world.components;
  const still = Paint[fill] === PaintKind.IMAGE ? getImageDecoder(world, fill)?.decoder : null;
  const picture = still ? still.getBitmap(w, h) : ensureVideoDecoder(world, fill)?.toBitmap();
  if (!picture || !(picture.width > 0 && picture.height > 0)) return false;
  // For an image the size comes from the decoder and not from the bitmap, which was asked for at
  // the size of the box. Crop and fit are worked out in that size.
  const { width, height } = still ?? picture;
  const crop = ImageCrop[fill];
  if (mode[fill] === ScaleMode.CROP && isValidFillCrop(crop)) {
    const { a, b, c, d, e, f } = fillCropMatrix(crop, w, h, width, height);
    ctx.transform(a, b, c, d, e, f);
    ctx.drawImage(picture, 0, 0, width, height);
  } else {
    ctx.drawImage(picture, ...fitImageRect(mode[fill] ?? ScaleMode.FIT, width, height, w, h));
  }
  return true;
}
