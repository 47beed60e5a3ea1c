/*
 * Puts a rectangle or an ellipse into a parent layer. Size, shape, colour, radius, place and time
 * are all read before the edit begins, so an argument that throws there leaves the world as it
 * was. The edit then makes the layer, gives it a paint and a corner radius where they are wanted,
 * and hands its id back for the answer. The paint and the radius need the new layer's id, so they
 * come after createLayer.
 */
import { writeCornerRadius } from "@canvas/edit/appearance";
import { GeometryKind } from "@document/world/core";
import {
  addSolidPaint,
  createLayer,
  PLACE_SCHEMA,
  placeArgs,
  requireParent,
  TIME_SCHEMA,
  timeArgs,
} from "../methods/create-layer";
import {
  type Limits,
  optionalNumberArg,
  requireNumberArg,
  SIDE,
  taughtWords,
  velkParseColor,
  type Words,
  wordArg,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

/**
 * Shares its upper end with SIDE but starts at 0, so that square corners can be asked for.
 * update_layer reads the same range.
 */
export const CORNER: Limits = [0, SIDE[1]];

/**
 * The flag tells whether a word means an ellipse. "circle" does not make the sides equal: with
 * width 200 and height 100 it gives an ellipse of 200×100.
 */
const SHAPES: Words<boolean> = [
  ["rect", false],
  ["rectangle", false],
  ["ellipse", true],
  ["circle", true],
];

export const addShapeTool: Tool = {
  name: "add_shape",
  kind: "edits",
  description:
    "Add a rectangle or an ellipse to a frame. x and y place its top left corner, in pixels of the frame.",
  inputSchema: objectSchema(
    {
      parent_id: number(),
      shape: { type: "string", enum: taughtWords(SHAPES) },
      ...PLACE_SCHEMA,
      width: number(),
      height: number(),
      color: text('fill hex, or "none" for an outline-only shape (then set_stroke)'),
      corner_radius: number(),
      ...TIME_SCHEMA,
    },
    ["parent_id", "width", "height"],
  ),
  async run(world, args, call) {
    const size = {
      width: requireNumberArg(args.width, "width", SIDE),
      height: requireNumberArg(args.height, "height", SIDE),
    };
    const isEllipse = wordArg(args.shape, "shape", SHAPES) ?? false;
    // "none" has to be caught before the colour is parsed. It becomes null, which skips the paint
    // below, while a missing colour becomes white.
    const color = args.color === "none" ? null : velkParseColor(args.color ?? "#ffffff");
    const radius = optionalNumberArg(args.corner_radius, "corner_radius", CORNER);
    const place = placeArgs(args);
    const time = timeArgs(args);
    const layer = await call.edit("add shape", () => {
      const made = createLayer(world, {
        parent: requireParent(world, args.parent_id, "parent_id"),
        geometry: isEllipse ? GeometryKind.ELLIPSE : GeometryKind.RECT,
        name: isEllipse ? "Ellipse" : "Rectangle",
        ...place,
        size,
        time,
      });
      if (color !== null) addSolidPaint(world, made, color);
      // Tests for undefined and not for truth, so a radius of 0 is written too.
      if (radius !== undefined) writeCornerRadius(world, made, radius);
      return made;
    });
    return toolTextResult({ layer_id: layer });
  },
};
