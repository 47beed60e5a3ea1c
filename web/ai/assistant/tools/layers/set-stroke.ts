/*
 * Draws, changes or removes a layer's outline, which is kept in two places: a stroke entity under
 * the layer holds the colour, while StrokeStyle on the layer holds width, alignment and the
 * weights of the sides. The edit makes the stroke entity if there is none and then writes only
 * those style fields that the call decides. The answer is read back from the layer after the edit,
 * so it shows kept values too.
 */
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  hasComponent,
  StrokeAlign,
  setComponent,
} from "@document/world/core";
import { requireLayerArg } from "../methods/entities";
import {
  type Limits,
  optionalNumberArg,
  taughtWords,
  velkParseColor,
  type Words,
  wordArg,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

const WIDTH: Limits = [0, 10_000];
/**
 * Used in both directions: from word to code for the argument, and from code back to word for the
 * answer.
 */
const ALIGNMENTS: Words<StrokeAlign> = [
  ["inside", StrokeAlign.INSIDE],
  ["center", StrokeAlign.CENTER],
  ["outside", StrokeAlign.OUTSIDE],
];

export const setStrokeTool: Tool = {
  name: "set_stroke",
  kind: "edits",
  description:
    "Draw, change or remove the outline of a shape or text. Use strokes for outlines, rules and frames-within-frames, never thin rectangles. With `sides` a rectangle has a line on some sides only; where two boxes share an edge, draw it once ([1,1,1,0]).",
  inputSchema: objectSchema(
    {
      layer_id: number(),
      color: text(),
      width: number(),
      align: { type: "string", enum: taughtWords(ALIGNMENTS) },
      remove: { type: "boolean" },
      sides: {
        type: "array",
        items: number(),
        description: "rectangles only: per-side weights [top, right, bottom, left]",
      },
    },
    ["layer_id"],
  ),
  async run(world, args, call) {
    const { Cache, Color, Geometry, Stroke, StrokeStyle } = world.components;
    const color = args.color === undefined ? undefined : velkParseColor(args.color);
    const width = optionalNumberArg(args.width, "width", WIDTH);
    const align = wordArg(args.align, "align", ALIGNMENTS);
    // Sides count only as a list of exactly four; otherwise they are treated as not given. A side
    // without a value becomes 0, which means no line there.
    const sides =
      Array.isArray(args.sides) && args.sides.length === 4
        ? args.sides.map((side) => Math.max(0, optionalNumberArg(side, "sides", WIDTH) ?? 0))
        : undefined;
    const layer = requireLayerArg(world, args.layer_id, "layer_id");
    await call.edit("stroke", () => {
      requireLayerArg(world, layer, "layer_id");
      if (!hasComponent(world, layer, Geometry)) throw new Error("set_stroke is for shape and text layers");
      const strokes = Cache.strokes[layer] ?? [];
      // Removal takes all strokes and comes before the other settings are applied, which then
      // don't matter. StrokeStyle is not touched here.
      if (args.remove === true) {
        for (const stroke of strokes) deleteEntity(world, stroke);
        return;
      }
      // Where there are several strokes, only the first is recoloured. A missing one is created,
      // attached and put under the layer, so the same call draws and changes.
      let [stroke] = strokes;
      if (stroke === undefined) {
        stroke = createEntity(world);
        attachComponent(world, stroke, Stroke);
        setComponent(world, stroke, Color, color ?? 0);
        appendChild(world, stroke, layer);
      } else if (color !== undefined) setComponent(world, stroke, Color, color);
      // A style with width 0 counts as no outline, so that the default width below can make it
      // visible.
      const isThere = hasComponent(world, layer, StrokeStyle) && StrokeStyle.width[layer] > 0;
      const thickest = sides && Math.max(...sides);
      // A rectangle with a line on some sides draws by these.
      const drawn = hasComponent(world, layer, StrokeStyle) ? StrokeStyle.sides[layer] : undefined;
      // Given sides win. A width alone is spread over the sides that have a line now: [2, 2, 2, 0]
      // with width 5 becomes [5, 5, 5, 0], so the open side stays open. With neither, no weights
      // are written.
      const weights = sides ?? (width !== undefined && drawn?.map((side) => (side > 0 ? width : 0)));
      // Width is chosen in this order: the one given, the thickest side if above 0, then 1 if
      // there is no outline yet. Sides [1, 1, 3, 0] alone give 3. An outline that is there keeps
      // its width when only its colour or alignment changes.
      setComponent(world, layer, StrokeStyle, {
        ...(width !== undefined ? { width } : thickest ? { width: thickest } : !isThere && { width: 1 }),
        ...(align !== undefined && { align }),
        ...(weights && { sides: weights }),
      });
    });
    if (args.remove === true) return toolTextResult({ layer_id: layer, stroke: null });
    const aligned = StrokeStyle.align[layer] ?? StrokeAlign.CENTER;
    return toolTextResult({
      layer_id: layer,
      stroke: {
        color: args.color ?? "kept",
        width: StrokeStyle.width[layer],
        align: ALIGNMENTS.find(([, code]) => code === aligned)?.[0],
      },
    });
  },
};
