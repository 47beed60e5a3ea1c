/*
 * Draws small figures or characters whose shape, angle, colour and opacity can follow the picture
 * beneath them. The parameters say what follows what; `createMarker` reads them once, prepares the
 * colours, glyphs and canvas settings, and returns functions to call for each mark. A mark gets
 * its shape and angle first, then is drawn through a transform that sizes and turns a figure of
 * radius 1. That transform and the opacity stay on the canvas afterwards, so each call sets them
 * anew.
 */
import type { EffectParam, EffectParams } from "../../registry/definition";
import { choice, color, number, whileIs } from "../../registry/params";
import { colorRamp } from "./colour";
import { monoFont } from "./font";
import type { LookStage } from "./look";
import { hash2 } from "./random";
import { GLYPH_RAMP, MARK_SHAPES, shapePath } from "./shapes";

/** Characters from light to dark. */
const GLYPH_RAMPS: Readonly<Record<string, string>> = {
  Classic: " .:-=+*#%@",
  Dots: " .oO0@",
  Blocks: " ░▒▓█",
  Binary: "01",
  Bullets: " ·•●",
};

/**
 * The type of the parameters comes from this object, so its keys have to match those in
 * `SHAPE_MARK_PARAMS`.
 */
export const SHAPE_MARK_DEFAULTS = {
  shape: "Circle",
  shape2: "None",
  shape3: "None",
  pick: "By signal",
  ramp: "Classic",
  rotBy: "Fixed",
  rotBase: 0,
  rotRange: 180,
  style: "Fill",
  strokeW: 1.2,
  colorBy: "Ink",
  fg: "#ece7da",
  fg2: "#7f8cff",
};

type ShapeMarkParams = typeof SHAPE_MARK_DEFAULTS;

/**
 * "None" is not a mark shape and drops out. A shape chosen twice stays twice, so Circle, Circle,
 * Star taken in turn gives two circles for each star.
 */
const listMarkShapes = ({ shape, shape2, shape3 }: EffectParams | ShapeMarkParams): string[] =>
  [shape, shape2, shape3].filter((name) => MARK_SHAPES.includes(name as string)) as string[];

export const SHAPE_MARK_PARAMS: readonly EffectParam[] = [
  choice("shape", "Shape", MARK_SHAPES),
  choice("shape2", "Shape 2", ["None", ...MARK_SHAPES]),
  choice("shape3", "Shape 3", ["None", ...MARK_SHAPES], { when: ({ shape2 }) => shape2 !== "None" }),
  choice("pick", "Pick", ["By signal", "Random mix", "In turn"], {
    when: (params) => listMarkShapes(params).length > 1,
  }),
  choice("ramp", "Glyph ramp", Object.keys(GLYPH_RAMPS), {
    when: (params) => listMarkShapes(params).includes(GLYPH_RAMP),
  }),
  choice("rotBy", "Rotate by", ["Fixed", "Signal", "Hue", "Gradient flow", "Random"]),
  number("rotBase", "Base angle", [0, 360]),
  number("rotRange", "Rot. range", [0, 720], null, whileIs("rotBy", "Signal", "Hue", "Random")),
  choice("style", "Style", ["Fill", "Outline"]),
  number("strokeW", "Stroke", [0.25, 6], null, { step: 0.05, ...whileIs("style", "Outline") }),
  choice("colorBy", "Color", ["Ink", "Source colour", "Ramp to accent"]),
  color("fg", "Ink"),
  color("fg2", "Accent", null, whileIs("colorBy", "Ramp to accent")),
];

interface MarkPlace {
  x: number;
  y: number;
  /**
   * In pixels of the picture, like the place, which counts from the layer's corner.
   */
  radius: number;
  /** The signal there. */
  value: number;
  /** Its place among all marks, for shapes that take turns. */
  index: number;
  /** What random choices depend on, for marks that move; without it their place decides. */
  id?: number;
}

/** Draws figures that look as the picture is at their place. */
export function createMarker(stage: LookStage<ShapeMarkParams & { mapAlpha?: boolean }>) {
  const { ctx, params, field, left, top, unit } = stage;
  const shapes = listMarkShapes(params);
  const ramp = colorRamp(params.fg, params.fg2);
  // Spreading splits the text by whole characters, so an index always lands on one glyph.
  const glyphs = [...GLYPH_RAMPS[params.ramp]];
  const stroke = params.strokeW * unit;
  // Set once at 100 pixels; each glyph gets its size from the transform.
  ctx.font = monoFont(600, 100);
  ctx.textAlign = "center";
  ctx.textBaseline = "middle";
  ctx.lineJoin = "round";

  const shapeMarkColour = (x: number, y: number, value: number): string => {
    // Transparent places have no colour of their own and take the ink.
    if (params.colorBy === "Source colour") return field.color(x, y) ?? params.fg;
    return params.colorBy === "Ramp to accent" ? ramp(value) : params.fg;
  };

  const shapeAt = (value: number, index: number, random: number): string => {
    if (params.pick === "In turn") return shapes[index % shapes.length];
    const share = params.pick === "By signal" ? value : random;
    // A share of exactly 1 would point past the end. With three shapes, 0.7 gives 2.1 and so the
    // third.
    return shapes[Math.min(shapes.length - 1, Math.floor(share * shapes.length))];
  };

  // In degrees, to be added to the base angle. Flow is a direction already, so the range does not
  // scale it.
  const turnAt = ({ x, y, value }: MarkPlace, random: number): number => {
    if (params.rotBy === "Signal") return value * params.rotRange;
    if (params.rotBy === "Hue") return field.hue(x, y) * params.rotRange;
    if (params.rotBy === "Gradient flow") return field.flow(x, y);
    return params.rotBy === "Random" ? random * params.rotRange : 0;
  };

  const draw = (
    shape: string,
    { x, y, value }: MarkPlace,
    scale: number,
    angle: number,
    isOutline: boolean,
  ) => {
    const [cos, sin] = [Math.cos(angle) * scale, Math.sin(angle) * scale];
    // This replaces the transform in place, including the shift to the layer's corner, so `left`
    // and `top` are added here.
    ctx.setTransform(cos, sin, -sin, cos, left + x, top + y);
    const paint = shapeMarkColour(x, y, value);
    if (shape === GLYPH_RAMP) {
      ctx.fillStyle = paint;
      // With the ten characters of Classic, a value of 0.37 picks number 3, the hyphen.
      ctx.fillText(glyphs[Math.min(glyphs.length - 1, Math.floor(value * glyphs.length))], 0, 0);
    } else if (isOutline) {
      ctx.strokeStyle = paint;
      // The transform scales lines too, and the division undoes it: a stroke of 1.2 at radius 12
      // is set as 0.1 and comes out as 1.2 pixels.
      ctx.lineWidth = stroke / scale;
      ctx.stroke(shapePath(shape));
    } else {
      ctx.fillStyle = paint;
      // Both circles of the ring run the same way round, so the nonzero rule would fill the hole.
      ctx.fill(shapePath(shape), shape === "Ring" ? "evenodd" : "nonzero");
    }
  };

  return {
    mark(place: MarkPlace): void {
      const { radius, value, index, id } = place;
      // Counted in thirds of a unit rather than in pixels, so a mark tends to keep its random
      // choices when the picture is drawn at another size.
      const [column, row] = [Math.round((3 * place.x) / unit), Math.round((3 * place.y) / unit)];
      // Two different hashes, so that the shape of a mark does not settle its angle.
      const [choice, turn] =
        id === undefined
          ? [hash2(column, row), hash2(column + 17, row + 5)]
          : [hash2(id, 911), hash2(id, 377)];
      const shape = shapeAt(value, index, choice);
      const angle = ((params.rotBase + turnAt(place, turn)) * Math.PI) / 180;
      // Opacity moves in steps of 1/32 and never falls below 0.03: 0.01 rounds to 0 and is lifted.
      ctx.globalAlpha = params.mapAlpha ? Math.max(0.03, Math.round(32 * value) / 32) : 1;
      // A glyph is 2.2 radii tall: radius 10 gives a scale of 0.22, or 22 pixels.
      const scale = shape === GLYPH_RAMP ? (2.2 * radius) / 100 : radius;
      draw(shape, place, scale, angle, params.style === "Outline");
    },
    /** A faint circle around other marks. */
    surround(place: MarkPlace): void {
      ctx.globalAlpha = 0.6;
      draw("Circle", place, place.radius, 0, true);
    },
  };
}
