import type { StyleRanges, TextContext } from "@document/fonts/run-font";
import { type EditorWorld, hasComponent, PaintKind } from "@document/world/core";
import {
  angularGradientStrokeStyle,
  BLEND_OPERATIONS,
  buildLinearGradient,
  buildRadialGradient,
  colorStyle,
} from "@picture/paint";

/** The paints of a run: those of the last range that has any, else the text's own. */
export function resolveRunPaints(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  kind: "fills" | "strokes" | "shadows",
): readonly number[] {
  const column = world.components.Cache[kind];
  for (let index = ranges.length - 1; index >= 0; index--) {
    const own = column[ranges[index]];
    if (own && own.length > 0) return own;
  }
  return column[text] ?? [];
}

/** The paint's colour now, as its keyframes have it. */
export const paintColor = (world: EditorWorld, paint: number): number =>
  world.components.Computed.color[paint] ?? world.components.Color[paint] ?? 0;

export const isPaintVisible = (world: EditorWorld, paint: number): boolean =>
  !hasComponent(world, paint, world.components.Hidden);

/** Makes fill or stroke styles of paints, each gradient once in a pass over a text. */
export function createPaintStyles(
  world: EditorWorld,
  text: number,
  context: TextContext,
): (paint: number) => string | CanvasGradient | CanvasPattern {
  const { Paint, Computed } = world.components;
  const width = Computed.width[text] ?? 0;
  const height = Computed.height[text] ?? 0;
  const made = new Map<number, CanvasGradient | CanvasPattern>();
  return (paint) => {
    const kind = Paint[paint];
    const build =
      kind === PaintKind.LINEAR_GRADIENT
        ? buildLinearGradient
        : kind === PaintKind.RADIAL_GRADIENT
          ? buildRadialGradient
          : kind === PaintKind.ANGULAR_GRADIENT
            ? angularGradientStrokeStyle
            : null;
    if (!build) return colorStyle(paintColor(world, paint));
    let style = made.get(paint);
    if (!style) {
      const built = build(world, paint, context, width, height);
      if (!built) return colorStyle(paintColor(world, paint));
      style = built;
      made.set(paint, style);
    }
    return style;
  };
}

/** Sets a paint's blend mode and opacity on top of what the context already has. */
export function applyPaintBlend(
  world: EditorWorld,
  paint: number,
  context: TextContext,
  alpha: number,
): void {
  const { Appearance, Computed } = world.components;
  const mode = Appearance.blendMode[paint] ?? 0;
  if (mode !== 0) context.globalCompositeOperation = BLEND_OPERATIONS[mode];
  context.globalAlpha = alpha * (Computed.opacity[paint] ?? 1);
}
