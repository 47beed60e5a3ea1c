/*
 * Translates the look and place of a design node into component fields that can be spread into one
 * record. Words from the design are looked up in tables and fall back to a plain default when they
 * aren't listed, while numbers go through `numberOr` and are rounded. Many fields that would only
 * repeat a default are left out, so a missing key means "as usual" and not "unknown". The
 * functions share no state and can be called in any order.
 */
import { BlendMode, ConstraintMode, StrokeAlign, StrokeCap, StrokeJoin } from "@document/world/core";
import type { DesignNode } from "./nodes";
import { numberOr, round } from "./numbers";

/** What a design says of a layer, as the fields of a record. */

export type Fields = Record<string, unknown>;

const DESIGN_BLEND_MODES: Readonly<Record<string, BlendMode>> = {
  normal: BlendMode.SOURCE_OVER,
  multiply: BlendMode.MULTIPLY,
  screen: BlendMode.SCREEN,
  overlay: BlendMode.OVERLAY,
  darken: BlendMode.DARKEN,
  lighten: BlendMode.LIGHTEN,
  "color-dodge": BlendMode.COLOR_DODGE,
  "color-burn": BlendMode.COLOR_BURN,
  "hard-light": BlendMode.HARD_LIGHT,
  "soft-light": BlendMode.SOFT_LIGHT,
  difference: BlendMode.DIFFERENCE,
  exclusion: BlendMode.EXCLUSION,
  hue: BlendMode.HUE,
  saturation: BlendMode.SATURATION,
  color: BlendMode.COLOR,
  luminosity: BlendMode.LUMINOSITY,
};
const CONSTRAINTS: Record<string, ConstraintMode> = {
  min: ConstraintMode.MIN,
  max: ConstraintMode.MAX,
  center: ConstraintMode.CENTER,
  stretch: ConstraintMode.STRETCH,
  scale: ConstraintMode.SCALE,
};
const JOINS: Record<string, StrokeJoin> = {
  miter: StrokeJoin.MITER,
  round: StrokeJoin.ROUND,
  bevel: StrokeJoin.BEVEL,
};
const CAPS: Record<string, StrokeCap> = {
  butt: StrokeCap.BUTT,
  round: StrokeCap.ROUND,
  square: StrokeCap.SQUARE,
};
/**
 * An unlisted or absent side counts as centred.
 */
const STROKE_SIDES: Record<string, StrokeAlign> = {
  center: StrokeAlign.CENTER,
  inside: StrokeAlign.INSIDE,
  outside: StrokeAlign.OUTSIDE,
};

/**
 * Opacity is held between 0 and 1. From 0.999 up with normal blending there is no `Appearance` at
 * all; an opacity of 1.4 with "multiply" gives 1 and the blend mode.
 */
export function appearance({ opacity, blend }: { opacity?: number; blend?: string }): Fields {
  const shown = Math.min(1, Math.max(0, numberOr(opacity, 1)));
  const blendMode = DESIGN_BLEND_MODES[blend ?? ""] ?? BlendMode.SOURCE_OVER;
  if (shown >= 0.999 && blendMode === BlendMode.SOURCE_OVER) return {};
  return {
    Appearance: { opacity: round(shown, 4), ...(blendMode !== BlendMode.SOURCE_OVER && { blendMode }) },
  };
}

/**
 * The node must have a stroke, or reading its parts throws. `halved` halves the width and the
 * widths of the sides but not the dashes: weight 8 with dashes of 6 and 2 gives width 4 and the
 * same dashes. An `align` that is passed in wins over the stroke's own.
 */
export function strokeStyle({ stroke }: DesignNode, halved = false, align = stroke?.align): Fields {
  const share = halved ? 0.5 : 1;
  const { weight, join = "", cap = "", dash, sides, miter } = stroke!;
  const side = STROKE_SIDES[align ?? ""] ?? StrokeAlign.CENTER;
  const scaled = (lengths: readonly number[], by = 1) =>
    lengths.map((length) => round(numberOr(length) * by, 2));
  return {
    width: round(numberOr(weight) * share, 2),
    join: JOINS[join] ?? StrokeJoin.MITER,
    cap: CAPS[cap] ?? StrokeCap.BUTT,
    ...(side !== StrokeAlign.CENTER && { align: side }),
    ...(dash?.length && { dash: scaled(dash) }),
    ...(sides && { sides: scaled(sides, share) }),
    ...(Number.isFinite(miter) && miter! >= 1 && { miterLimit: round(miter!, 3) }),
  };
}

export function radius({ radius, smoothing }: DesignNode): Fields {
  // Without a radius, smoothing has nothing to act on and is dropped too.
  if (radius === undefined) return {};
  const smooth = numberOr(smoothing);
  const fields: Fields = smooth > 0 ? { CornerSmoothing: round(Math.min(1, smooth), 3) } : {};
  const corners = typeof radius === "number" ? [radius] : radius;
  const sizes = corners.map((corner) => round(Math.max(0, numberOr(corner)), 2));
  // Equal corners become one number: 8, 8, 8, 8 gives `CornerRadius` 8, while 8, 0, 0, 8 stays
  // mixed. If all are 0, at most the smoothing is left.
  if (sizes.every((size) => size === sizes[0]))
    return sizes[0]! > 0 ? { ...fields, CornerRadius: sizes[0] } : fields;
  // Clockwise from the top left.
  const [topLeft, topRight, bottomRight, bottomLeft] = sizes;
  return { ...fields, MixedCornerRadius: { topLeft, topRight, bottomRight, bottomLeft } };
}

export function placement(node: DesignNode): Fields {
  // Rounded before it is compared, so a turn of 0.0004 degrees becomes 0 and is left out.
  const rotation = round(numberOr(node.rotation), 3);
  const { name, constraints } = node;
  return {
    ...(name && { Name: name }),
    Position: { x: round(numberOr(node.x), 2), y: round(numberOr(node.y), 2) },
    ...(Math.abs(rotation) > 0.001 && { Rotation: rotation }),
    ...(node.flipX && { Flip: { x: -1, y: 1 } }),
    ...appearance(node),
    ...(node.hidden && { Hidden: true }),
    ...(constraints && {
      Constraint: {
        horizontal: CONSTRAINTS[constraints.h ?? ""] ?? ConstraintMode.MIN,
        vertical: CONSTRAINTS[constraints.v ?? ""] ?? ConstraintMode.MIN,
      },
    }),
  };
}

export const sizeOf = ({ w, h }: DesignNode): { width: number; height: number } => ({
  width: round(numberOr(w), 2),
  height: round(numberOr(h), 2),
});
