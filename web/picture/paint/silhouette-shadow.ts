import { type EditorWorld, hasComponent, PaintKind, paintTraits, ScaleMode } from "@document/world/core";
import { multiplyAffine, transformedRectBounds, translationAffine } from "@document/world/geometry";
import { getImageDecoder } from "@picture/media/shown";
import { drawFills } from "./fills";
import { fitImageRect } from "./fit";
import type { Picture } from "./media-fill";
import type { CanvasShadow } from "./offset-shadow";
import { drawStrokes, strokeWidthOf } from "./strokes";

const SAMPLE_SIDE = 32;
/** Opaque pixels stay a little below 255 where a picture is made smaller. */
const OPAQUE = 250;
const withHoles = new WeakMap<Picture, boolean>();

/** Whether something is seen through a picture, found out once on a small copy of it. */
function hasHoles(picture: Picture): boolean {
  let known = withHoles.get(picture);
  if (known === undefined) {
    const sample = new OffscreenCanvas(SAMPLE_SIDE, SAMPLE_SIDE).getContext("2d", {
      willReadFrequently: true,
    })!;
    sample.drawImage(picture, 0, 0, SAMPLE_SIDE, SAMPLE_SIDE);
    const { data } = sample.getImageData(0, 0, SAMPLE_SIDE, SAMPLE_SIDE);
    known = data.some((value, at) => at % 4 === 3 && value < OPAQUE);
    withHoles.set(picture, known);
  }
  return known;
}

/** Units by which a picture may miss the edge of its shape and still fill it. */
const TOLERANCE = 1;

/** Whether a fill covers all of its layer's shape. A picture may have holes, or leave bars beside it. */
function covers(world: EditorWorld, eid: number, fill: number): boolean {
  const { AssetId, Computed, Paint, ScaleMode: modes } = world.components;
  const kind = Paint[fill];
  const { isMedia, isPicture } = paintTraits(kind);
  if (!isPicture) return !isMedia;
  const [across, down] = [Computed.width[eid] ?? 0, Computed.height[eid] ?? 0];
  if (kind === PaintKind.IMAGE) {
    const picture = getImageDecoder(world, fill)?.decoder.getBitmap(across, down, 0) as
      | Picture
      | null
      | undefined;
    if (!picture || hasHoles(picture)) return false;
  }
  const { width, height } = world.assets.get(AssetId[fill] ?? "") ?? {};
  const mode = modes[fill] ?? ScaleMode.FIT;
  if (!width || !height || mode === ScaleMode.CROP) return true;
  const [x, y, w, h] = fitImageRect(mode, width, height, across, down);
  return x <= TOLERANCE && y <= TOLERANCE && x + w >= across - TOLERANCE && y + h >= down - TOLERANCE;
}

/** Whether a layer's shape is all that its shadow has to follow. */
export function isFilledWhole(world: EditorWorld, eid: number): boolean {
  const { Cache, Hidden, PictureOff } = world.components;
  if (hasComponent(world, eid, PictureOff)) return false;
  return (
    Cache.fills[eid]?.some((fill) => !hasComponent(world, fill, Hidden) && covers(world, eid, fill)) ?? false
  );
}

let scratch: OffscreenCanvas | null = null;

/** Draws the shadow of what is seen of a layer's fills and strokes, and not the layer. */
export function drawSilhouetteShadow(world: EditorWorld, eid: number, shadow: CanvasShadow): void {
  const { Cache, Computed, StrokeStyle } = world.components;
  const ctx = world.ctx!;
  const { width, height } = ctx.canvas;
  const space = ctx.getTransform();
  const miter = Math.max(2, StrokeStyle.miterLimit[eid] ?? 3);
  const room = Cache.strokes[eid]?.length ? strokeWidthOf(world, eid) * miter : 0;
  const box = transformedRectBounds(
    multiplyAffine(space, translationAffine(-room, -room)),
    (Computed.width[eid] ?? 0) + 2 * room,
    (Computed.height[eid] ?? 0) + 2 * room,
  );
  // Also what lies beside the canvas may throw a shadow onto it.
  const reach = Math.abs(shadow.ox) + Math.abs(shadow.oy) + 2 * shadow.blur;
  const left = Math.floor(Math.max(box.minX, -reach));
  const top = Math.floor(Math.max(box.minY, -reach));
  const across = Math.ceil(Math.min(box.maxX, width + reach)) - left;
  const down = Math.ceil(Math.min(box.maxY, height + reach)) - top;
  if (!(across > 0 && down > 0)) return;

  scratch ??= new OffscreenCanvas(1, 1);
  if (scratch.width < across) scratch.width = across;
  if (scratch.height < down) scratch.height = down;
  const own = scratch.getContext("2d")!;
  own.reset();
  own.setTransform(space.a, space.b, space.c, space.d, space.e - left, space.f - top);
  Object.assign(world, { ctx: own });
  try {
    drawFills(world, eid);
    drawStrokes(world, eid);
  } finally {
    Object.assign(world, { ctx });
  }
  ctx.save();
  ctx.resetTransform();
  // The layer itself comes to lie beside the canvas.
  const away = width + across + 2 * reach;
  ctx.shadowColor = shadow.color;
  ctx.shadowBlur = shadow.blur;
  ctx.shadowOffsetX = shadow.ox + away;
  ctx.shadowOffsetY = shadow.oy;
  ctx.drawImage(scratch, 0, 0, across, down, left - away, top, across, down);
  ctx.restore();
}
