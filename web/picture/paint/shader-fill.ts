import { velkPerfCount } from "@document/loop";
import { type EditorWorld, hasComponent, PaintKind, paintTraits, ScaleMode } from "@document/world/core";
import { createSlots, type Size } from "@ground/basics";
import { noteShownPicture, shownPictureOf } from "@picture/media/decode";
import { ensureVideoDecoder, getImageDecoder } from "@picture/media/shown";
import type { Rect } from "./fit";
import { drawPictureFill, type Picture, shaderSourceRect } from "./media-fill";
import type { Outline } from "./outline";
import type { DrawContext } from "./style";

/** A program that draws a fill, over the picture of the fill beneath it when there is one. */
export interface ShaderFillHost {
  readonly ready: boolean;
  draw(
    ctx: DrawContext,
    width: number,
    height: number,
    source: Picture | null,
    sourceWidth: number,
    sourceHeight: number,
    sourceRect: Rect,
    seconds: number,
    uniforms: Record<string, unknown>,
  ): unknown;
}

export interface ShaderFills {
  hostOf(world: EditorWorld, paint: number): ShaderFillHost | null;
  uniformsOf(world: EditorWorld, owner: number, paint: number): Record<string, unknown>;
}

/** For whoever runs shader programs; without it shader fills draw nothing and pictures draw themselves. */
export const shaderFills = createSlots<{ shaders: ShaderFills | null }>("shader fills", { shaders: null });

const LARGEST_UPSCALE = 4096;
const upscaled = new WeakMap<HTMLImageElement, HTMLCanvasElement>();

/** A vector picture is drawn as finely as it is shown before a shader samples it. */
function upscaleImageForShader(
  image: HTMLImageElement,
  width: number,
  height: number,
): HTMLCanvasElement | null {
  const { naturalWidth: ownWidth, naturalHeight: ownHeight } = image;
  if (typeof document === "undefined" || !(ownWidth > 0) || !(ownHeight > 0)) return null;
  const scale = Math.min(
    Math.max(1, width / ownWidth, height / ownHeight),
    LARGEST_UPSCALE / Math.max(ownWidth, ownHeight),
  );
  const across = Math.max(1, Math.round(ownWidth * scale));
  const down = Math.max(1, Math.round(ownHeight * scale));
  const canvas = upscaled.get(image) ?? document.createElement("canvas");
  if (upscaled.has(image) && canvas.width >= across && canvas.height >= down) return canvas;
  canvas.width = across;
  canvas.height = down;
  const ctx = canvas.getContext("2d");
  if (!ctx) return null;
  ctx.drawImage(image, 0, 0, across, down);
  upscaled.set(image, canvas);
  return canvas;
}

/** The decoded picture of an image or video fill; null while there is none. */
function decodedPicture(
  world: EditorWorld,
  paint: number,
  width: number,
  height: number,
): { source: Picture; ownSize: Size } | null {
  const kind = world.components.Paint[paint];
  let source: Picture | null = null;
  let ownSize: Size | null = null;
  if (kind === PaintKind.IMAGE) {
    const decoder = getImageDecoder(world, paint)?.decoder;
    source = (decoder?.getBitmap(width, height) as Picture | null | undefined) ?? null;
    if (source instanceof ImageBitmap) ownSize = decoder!;
    else if (typeof HTMLImageElement !== "undefined" && source instanceof HTMLImageElement) {
      source = upscaleImageForShader(source, width, height) ?? source;
    }
  } else if (kind === PaintKind.VIDEO) {
    velkPerfCount("video");
    source = (ensureVideoDecoder(world, paint)?.toBitmap() as Picture | null) ?? null;
  }
  return source && { source, ownSize: ownSize ?? source };
}

interface ShownFill {
  context: OffscreenCanvasRenderingContext2D;
  look: readonly unknown[];
}
/** By who draws the shader above: out of sight that one goes, and the canvas with it. */
const shownFills = new WeakMap<ShaderFillHost, ShownFill>();

/**
 * A fill that is cropped, turned, recoloured or see-through, drawn as it shows in the layer's box. The canvas stays the same
 * one, and counts its pictures as those of films do.
 */
function drawnFill(
  world: EditorWorld,
  layer: number,
  paint: number,
  decoded: Picture,
  host: ShaderFillHost,
): Picture | null {
  const { Computed, ImageCrop, WorldTransform } = world.components;
  const [width, height] = [Computed.width[layer] ?? 0, Computed.height[layer] ?? 0];
  const seen = Math.hypot(WorldTransform.a[layer] ?? 1, WorldTransform.b[layer] ?? 0) || 1;
  // In steps, so that zooming doesn't redraw it in every frame.
  const scale = Math.min(2 ** Math.ceil(Math.log2(seen)), LARGEST_UPSCALE / Math.max(width, height));
  const size = [width, height].map((side) => Math.max(1, Math.round(side * scale)));
  const crop = JSON.stringify(ImageCrop[paint]);
  const look = [
    decoded,
    shownPictureOf(decoded),
    Computed.opacity[paint],
    Computed.color[paint],
    crop,
    ...size,
  ];
  const known = shownFills.get(host);
  if (known && look.every((value, at) => value === known.look[at])) return known.context.canvas;
  const context = known?.context ?? new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return null;
  const { canvas } = context;
  [canvas.width, canvas.height] = size;
  context.scale(canvas.width / width, canvas.height / height);
  context.globalAlpha = Computed.opacity[paint] ?? 1;
  const box = new Path2D();
  box.rect(0, 0, width, height);
  drawPictureFill(world, context, layer, paint, { path: box, rule: "nonzero" });
  noteShownPicture(canvas);
  shownFills.set(host, { context, look });
  return canvas;
}

/** Whether a fill shows its picture otherwise than it was decoded. */
function changesPicture(world: EditorWorld, paint: number): boolean {
  const { Color, Computed, ImageCrop, Paint, ScaleMode: mode } = world.components;
  const isCropped = mode[paint] === ScaleMode.CROP && hasComponent(world, paint, ImageCrop);
  const isTinted =
    Paint[paint] === PaintKind.IMAGE &&
    hasComponent(world, paint, Color) &&
    getImageDecoder(world, paint)?.decoder.isTintable === true;
  return isCropped || isTinted || (Computed.opacity[paint] ?? 1) < 1;
}

/** The picture of an image or video fill for the shader above it, and its place in the layer's box; null while there is none. */
export function shaderSourceOf(
  world: EditorWorld,
  layer: number,
  paint: number,
  host: ShaderFillHost,
): { source: Picture; rect: Rect } | null {
  const { Computed } = world.components;
  const [width, height] = [Computed.width[layer] ?? 0, Computed.height[layer] ?? 0];
  const decoded = decodedPicture(world, paint, width, height);
  if (!decoded) return null;
  const drawn =
    width > 0 && height > 0 && changesPicture(world, paint)
      ? drawnFill(world, layer, paint, decoded.source, host)
      : null;
  return drawn
    ? { source: drawn, rect: [0, 0, width, height] }
    : { source: decoded.source, rect: shaderSourceRect(world, paint, width, height, decoded.ownSize) };
}

const isPicture = (world: EditorWorld, paint: number) => paintTraits(world.components.Paint[paint]).isPicture;

/** A picture right beneath a working shader shows only through it. */
export function isConsumedByNextShader(
  world: EditorWorld,
  eid: number,
  fills: readonly number[],
  index: number,
): boolean {
  const next = fills[index + 1];
  if (!shaderFills.shaders || next === undefined || !isPicture(world, fills[index])) return false;
  const { Computed, Hidden, Paint } = world.components;
  return (
    Paint[next] === PaintKind.SHADER &&
    !hasComponent(world, next, Hidden) &&
    shaderFills.shaders.hostOf(world, next)?.ready === true &&
    decodedPicture(world, fills[index], Computed.width[eid] ?? 0, Computed.height[eid] ?? 0) !== null
  );
}

export function drawShaderFill(
  world: EditorWorld,
  ctx: DrawContext,
  eid: number,
  fills: readonly number[],
  index: number,
  outline: Outline,
): void {
  const paint = fills[index];
  const host = shaderFills.shaders?.hostOf(world, paint);
  if (!shaderFills.shaders || !host?.ready) return;
  const { Computed, Hidden } = world.components;
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  const below = fills[index - 1];
  const samples = below !== undefined && isPicture(world, below) && !hasComponent(world, below, Hidden);
  const picture = samples ? shaderSourceOf(world, eid, below, host) : null;
  if (samples && !picture) return;
  ctx.save();
  try {
    ctx.clip(outline.path, outline.rule);
    host.draw(
      ctx,
      width,
      height,
      picture?.source ?? null,
      picture?.source.width ?? 1,
      picture?.source.height ?? 1,
      picture?.rect ?? [0, 0, width, height],
      (Computed.localTime[eid] ?? 0) / (world.frameRate || 30),
      shaderFills.shaders.uniformsOf(world, eid, paint),
    );
  } finally {
    ctx.restore();
  }
}
