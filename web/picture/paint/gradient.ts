/*
 * Turns a paint's stored centre, axis scales, rotation and colour stops into canvas styles. The
 * paint's kind picks the builder; each builder works out its geometry from computed values in box
 * units and then has the stops added. Linear and radial gradients are built straight in the
 * coordinates of the box. Angular ones are normally built in a unit space and need a placement
 * matrix on the context to become an ellipse. Where a plain style is wanted instead, they are
 * painted on one scratch canvas that the calls share and handed out as a pattern.
 */
import { colorIntToRgb } from "@document/world/colour";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  queryEntities,
} from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { colorStyle, type DrawContext } from "./style";

/**
 * A gradient is placed in units of its layer's box: its centre, the lengths of its two axes and the angle of
 * the first. In a box that isn't square the angle on screen differs from the stored one.
 */
const SMALLEST = 0.0001;

/**
 * A paint without a Position is centred in the box.
 */
const centreX = (world: EditorWorld, paint: number) =>
  hasComponent(world, paint, world.components.Position) ? world.components.Computed.positionX[paint] : 0.5;
const centreY = (world: EditorWorld, paint: number) =>
  hasComponent(world, paint, world.components.Position) ? world.components.Computed.positionY[paint] : 0.5;
const angleOf = (world: EditorWorld, paint: number) =>
  ((world.components.Computed.rotation[paint] ?? 0) * Math.PI) / 180;

/**
 * Brings an offset into 0 to 1, outside of which `addColorStop` throws. Larger offsets wrap round:
 * 1.25 becomes 0.25 and 2 becomes 0, while 1 itself stays the far end.
 */
const stopOffset = (offset: number) => (offset <= 1 ? Math.max(0, offset) : offset % 1);

/**
 * Reads the stops from the paint's child entities, leaving out deleted ones. A gradient that gets
 * no stops paints nothing.
 */
export function addGradientStops(world: EditorWorld, paint: number, gradient: CanvasGradient): void {
  const { ColorStop, Deleted, Computed } = world.components;
  const stops = queryEntities(world, [ChildOf(paint), ColorStop, noneOf(Deleted)]).map((stop) => ({
    offset: stopOffset(Computed.stopOffset[stop] ?? 0),
    color: Computed.stopColor[stop] ?? 0,
    opacity: Computed.stopOpacity[stop] ?? 1,
  }));
  // Sorted only after wrapping, which can change the order: stops stored at 0.5 and 1.25 are added
  // as 0.25 and 0.5.
  stops.sort((a, b) => a.offset - b.offset);
  for (const { offset, color, opacity } of stops) {
    const { r, g, b } = colorIntToRgb(color);
    gradient.addColorStop(
      offset,
      opacity >= 1 ? colorStyle(color) : `rgba(${r},${g},${b},${Math.max(0, opacity)})`,
    );
  }
}

export function buildLinearGradient(
  world: EditorWorld,
  paint: number,
  ctx: DrawContext,
  width: number,
  height: number,
  left = 0,
  top = 0,
): CanvasGradient {
  const x = centreX(world, paint);
  const y = centreY(world, paint);
  const angle = angleOf(world, paint);
  // The line runs half its length to either side of the centre. With the defaults a box of 200 by
  // 100 gets a line from (0, 50) to (200, 50). Turned by 45 degrees, it leans only about 27
  // degrees on screen, because the offsets are multiplied by width and height separately.
  const half = 0.5 * (world.components.Computed.scaleX[paint] ?? 1);
  const dx = half * Math.cos(angle);
  const dy = half * Math.sin(angle);
  const gradient = ctx.createLinearGradient(
    left + (x - dx) * width,
    top + (y - dy) * height,
    left + (x + dx) * width,
    top + (y + dy) * height,
  );
  addGradientStops(world, paint, gradient);
  return gradient;
}

export function buildRadialGradient(
  world: EditorWorld,
  paint: number,
  ctx: DrawContext,
  width: number,
  height: number,
  left = 0,
  top = 0,
): CanvasGradient {
  const { scaleX, scaleY } = world.components.Computed;
  const x = left + centreX(world, paint) * width;
  const y = top + centreY(world, paint) * height;
  const cos = Math.cos(angleOf(world, paint));
  const sin = Math.sin(angleOf(world, paint));
  const across = 0.5 * (scaleX[paint] ?? 1);
  const down = 0.5 * (scaleY[paint] ?? 1);
  // This gradient is a circle, so the longer of the two axes, measured after stretching to the
  // box, gives the radius: 100 in a box of 200 by 100 with the defaults. The lower limit keeps the
  // two circles from coinciding, as canvas paints nothing then.
  const radius = Math.max(
    SMALLEST,
    Math.hypot(across * cos * width, across * sin * height),
    Math.hypot(down * sin * width, down * cos * height),
  );
  const gradient = ctx.createRadialGradient(x, y, 0, x, y, radius);
  addGradientStops(world, paint, gradient);
  return gradient;
}

/** Maps the unit circle onto the gradient's ellipse in a box. */
export function gradientPlacement(
  world: EditorWorld,
  paint: number,
  width: number,
  height: number,
  left = 0,
  top = 0,
): Affine {
  const { scaleX, scaleY } = world.components.Computed;
  const cos = Math.cos(angleOf(world, paint));
  const sin = Math.sin(angleOf(world, paint));
  // The limit keeps a zero or negative scale from flattening the matrix, which stays invertible as
  // long as the box has a width and a height. With the defaults a box of 200 by 100 gives a = 100,
  // d = 50 and the centre (100, 50).
  const across = 0.5 * Math.max(SMALLEST, scaleX[paint] ?? 1);
  const down = 0.5 * Math.max(SMALLEST, scaleY[paint] ?? 1);
  return {
    a: across * cos * width,
    b: across * sin * height,
    c: -down * sin * width,
    d: down * cos * height,
    e: left + centreX(world, paint) * width,
    f: top + centreY(world, paint) * height,
  };
}

/** The angular gradient in the unit space that `gradientPlacement` maps into the box. */
export function buildAngularGradient(world: EditorWorld, paint: number, ctx: DrawContext): CanvasGradient {
  // The start angle stays 0 because the placement matrix already carries the rotation; giving it
  // here too would turn the gradient twice.
  const gradient = ctx.createConicGradient(0, 0, 0);
  addGradientStops(world, paint, gradient);
  return gradient;
}

/**
 * Kept between calls to save making a canvas each time. Its content lasts only until the next
 * call.
 */
let scratch: { canvas: OffscreenCanvas; ctx: OffscreenCanvasRenderingContext2D } | null = null;

function scratchOfSize(width: number, height: number): typeof scratch {
  if (!scratch) {
    const canvas = new OffscreenCanvas(width, height);
    const ctx = canvas.getContext("2d");
    if (!ctx) return null;
    scratch = { canvas, ctx };
  }
  // Setting either side wipes the canvas and resets its context, so it is done only when the size
  // differs. A canvas that keeps its size still holds the last drawing and transformation.
  if (scratch.canvas.width !== width || scratch.canvas.height !== height) {
    scratch.canvas.width = width;
    scratch.canvas.height = height;
  }
  return scratch;
}

/**
 * An angular gradient as a fill or stroke style. A style has no transformation of its own that could squeeze
 * a conic gradient into an ellipse, so it is drawn aside in device pixels and used as a pattern.
 */
export function angularGradientStrokeStyle(
  world: EditorWorld,
  paint: number,
  ctx: DrawContext,
  width: number,
  height: number,
  left = 0,
  top = 0,
): CanvasGradient | CanvasPattern {
  const current = ctx.getTransform();
  const placement = gradientPlacement(world, paint, width, height, left, top);
  const aside =
    current.a * current.d - current.b * current.c !== 0 &&
    scratchOfSize(Math.max(1, ctx.canvas.width), Math.max(1, ctx.canvas.height));
  // A flattened transformation has no inverse to lay the pattern with, and the scratch canvas may
  // have no context. The style is then a plain conic gradient, not squeezed to the box, which has
  // to take the angle itself.
  if (!aside) {
    const gradient = ctx.createConicGradient(angleOf(world, paint), placement.e, placement.f);
    addGradientStops(world, paint, gradient);
    return gradient;
  }
  aside.ctx.setTransform(1, 0, 0, 1, 0, 0);
  aside.ctx.clearRect(0, 0, aside.canvas.width, aside.canvas.height);
  aside.ctx.beginPath();
  aside.ctx.rect(0, 0, aside.canvas.width, aside.canvas.height);
  // The rectangle was traced without a transformation and so keeps covering the whole canvas. Only
  // the fill style follows the matrices set from here on.
  aside.ctx.setTransform(current);
  aside.ctx.transform(placement.a, placement.b, placement.c, placement.d, placement.e, placement.f);
  aside.ctx.fillStyle = buildAngularGradient(world, paint, aside.ctx);
  aside.ctx.fill();
  const pattern = ctx.createPattern(aside.canvas, "no-repeat")!;
  // Undoes the context's own transformation, so that each scratch pixel lands on the device pixel
  // it was drawn for. At a scale of 2, pixel 20 is put at 10 and drawn at 20 again. The style
  // therefore fits only while the context keeps the transformation it had at the call. The scratch
  // canvas may be reused, as a pattern keeps the image it was made from.
  pattern.setTransform(current.inverse());
  return pattern;
}

/** The fill or stroke style of a solid or gradient paint over a box, which may begin beside the layer's origin. */
export function paintStyle(
  world: EditorWorld,
  paint: number,
  ctx: DrawContext,
  width: number,
  height: number,
  left = 0,
  top = 0,
): string | CanvasGradient | CanvasPattern {
  switch (world.components.Paint[paint]) {
    case PaintKind.LINEAR_GRADIENT:
      return buildLinearGradient(world, paint, ctx, width, height, left, top);
    case PaintKind.RADIAL_GRADIENT:
      return buildRadialGradient(world, paint, ctx, width, height, left, top);
    case PaintKind.ANGULAR_GRADIENT:
      return angularGradientStrokeStyle(world, paint, ctx, width, height, left, top);
    // Any other kind of paint also ends here and gives its computed colour.
    default:
      return colorStyle(world.components.Computed.color[paint]);
  }
}
