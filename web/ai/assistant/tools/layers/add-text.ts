/*
 * Adds a text layer with its characters, style and colour to a parent. All arguments are read and
 * the font is awaited before the edit, whose callback is synchronous and could not wait for it.
 * Inside the edit the layer is made first, since the characters, the style and the paint are then
 * written to its id.
 */
import { FontStyle, GeometryKind, setComponent, TextAlign } from "@document/world/core";
import { firstLetters } from "@ground/basics";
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
  FONT_SIZE,
  optionalNumberArg,
  optionalStringArg,
  requireText,
  taughtWords,
  velkParseColor,
  wordArg,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";
import { TEXT_ALIGNMENTS } from "../text/fields";

export const addTextTool: Tool = {
  name: "add_text",
  kind: "edits",
  description: "Add a text to a frame. x and y place its top left corner, in pixels of the frame.",
  inputSchema: objectSchema(
    {
      parent_id: number(),
      text: text(),
      ...PLACE_SCHEMA,
      font_size: number(),
      color: text(),
      font_family: text("default Inter"),
      font_weight: text('"400", "500", "700" …'),
      align: { type: "string", enum: taughtWords(TEXT_ALIGNMENTS) },
      ...TIME_SCHEMA,
    },
    ["parent_id", "text"],
  ),
  async run(world, args, call) {
    // The result is dropped: this lets an unusable parent fail before a font is loaded for
    // nothing. The edit looks the parent up again, as the world can change during the wait.
    requireParent(world, args.parent_id, "parent_id");
    const chars = requireText(args.text);
    // A complete style, because a new layer has none to fall back on. Without arguments the text
    // is Inter 400 at size 64, aligned left.
    const style = {
      leading: 0,
      fontSize: optionalNumberArg(args.font_size, "font_size", FONT_SIZE) ?? 64,
      fontFamily: optionalStringArg(args.font_family) ?? "Inter",
      fontWeight: optionalStringArg(args.font_weight) ?? "400",
      fontStyle: FontStyle.NORMAL,
      textAlign: wordArg(args.align, "align", TEXT_ALIGNMENTS) ?? TextAlign.LEFT,
      letterSpacing: 0,
      lineHeightUnit: 1,
    };
    const color = velkParseColor(args.color ?? "#ffffff");
    const place = placeArgs(args);
    const time = timeArgs(args);
    await call.loadFont(style.fontFamily, style.fontWeight, false);
    const layer = await call.edit("add text", () => {
      const parent = requireParent(world, args.parent_id, "parent_id");
      const name = firstLetters(chars, 40);
      // The layer is named after the beginning of its own text. Unlike for a shape, no size is
      // passed on here.
      const made = createLayer(world, { parent, geometry: GeometryKind.TEXT, name, ...place, time });
      setComponent(world, made, world.components.Chars, chars);
      setComponent(world, made, world.components.TextStyle, style);
      addSolidPaint(world, made, color);
      return made;
    });
    return toolTextResult({ layer_id: layer });
  },
};
