/*
 * Two tools that style text: one whole layers, the other a range of characters within one layer.
 * Both check the layers, parse the style, load the fonts and only then edit, because text laid out
 * without its font is measured wrongly. Parsing and loading wait, and the project can change
 * meanwhile, so both check their layers again inside the edit.
 */
import { isTextLayer } from "@canvas/edit/kinds";
import type { EditorWorld } from "@document/world/core";
import { layoutText } from "@picture/text";
import { applyTextStyleToMany, setTextSizing, styleTextRange, type TextSizing } from "@picture/text/style";
import { requireLayerArg } from "../methods/entities";
import {
  optionalNumberArg,
  optionalStringArg,
  quoted,
  requireNumberArg,
  taughtWords,
  velkParseColor,
  type Words,
  wordArg,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";
import { loadFontsFor, parseTextStyleArgs, TEXT_STYLE_FIELDS } from "./fields";

const SIZINGS: Words<TextSizing> = [
  ["auto", "auto"],
  ["auto-height", "auto-height"],
  ["fixed", "fixed"],
];

/**
 * Gives the layer's number back, or throws if the layer is no text.
 */
export function requireTextLayer(world: EditorWorld, value: unknown, name: string): number {
  const layer = requireLayerArg(world, value, name);
  if (!isTextLayer(world, layer)) throw new Error(`Layer ${layer} is not text`);
  return layer;
}

export const styleTextTool: Tool = {
  name: "style_text",
  kind: "edits",
  description:
    "Set the Text panel's properties of whole text layers. The font is loaded first, so centred text does not jump. Colour is update_layer's. `grow`: auto hugs the text (headlines, numbers placed by their box), auto-height keeps the width and lets the height follow, fixed keeps the box.",
  inputSchema: objectSchema(
    {
      layer_ids: { type: "array", items: number() },
      ...TEXT_STYLE_FIELDS,
      grow: { type: "string", enum: taughtWords(SIZINGS) },
    },
    ["layer_ids"],
  ),
  async run(world, args, call) {
    // A single number is taken as a list of one. A missing argument becomes [undefined], which the
    // next line refuses.
    const ids: unknown[] = Array.isArray(args.layer_ids) ? args.layer_ids : [args.layer_ids];
    if (!ids.length || ids[0] === undefined) throw new Error("Give layer_ids");
    // Called twice: before the waiting, so that a wrong number fails early, and in the edit, where
    // a layer may be gone by then.
    const requireLayers = () => ids.map((id) => requireTextLayer(world, id, "layer_ids"));
    const sizing = wordArg(args.grow, "grow", SIZINGS);
    const layers = requireLayers();
    const patch = await parseTextStyleArgs(world, args);
    const isStyled = Object.keys(patch).length > 0;
    // `grow` alone is enough; it is no part of the patch.
    if (!isStyled && !sizing) throw new Error("Nothing to change");
    await loadFontsFor(world, call, layers, patch);
    await call.edit("style text", () => {
      requireLayers();
      if (isStyled) applyTextStyleToMany(world, layers, patch);
      // The first layout measures the new style, so that the sizing is set on a box that fits it.
      // The second lays the text out under the new sizing.
      for (const layer of layers) {
        layoutText(world, layer);
        if (!sizing) continue;
        setTextSizing(world, layer, sizing);
        layoutText(world, layer);
      }
    });
    return toolTextResult({ styled: layers, patch, grow: sizing });
  },
};

/** The characters that the arguments name: those of a word, or from one place to another. */
function findRange(chars: string, { match, occurrence, start, end }: ToolArguments): [number, number] {
  const wanted = optionalStringArg(match);
  // Without a match both indexes are required. The end is exclusive, as it is for a match.
  if (!wanted) return [requireNumberArg(start, "start"), requireNumberArg(end, "end")];
  // One length before the start, so that the first search begins at 0. For the second "an" in
  // "banana" the search from 0 finds 1, the next one from 3 finds 3, and the range is 3 to 5.
  // Occurrences don't overlap: "ana" is found only once there.
  let at = -wanted.length;
  for (let left = Math.max(1, Math.round(optionalNumberArg(occurrence) ?? 1)); left > 0; left--) {
    at = chars.indexOf(wanted, at + wanted.length);
    if (at < 0) throw new Error(`${quoted(wanted)} is not in the text`);
  }
  return [at, at + wanted.length];
}

export const styleTextRangeTool: Tool = {
  name: "style_text_range",
  kind: "edits",
  description:
    "Style a part of a text layer: the first or nth occurrence of `match`, or the characters from start to end.",
  inputSchema: objectSchema(
    {
      layer_id: number(),
      match: text(),
      occurrence: number("1 = first, the default"),
      start: number("character index"),
      end: number("character index"),
      color: text(),
      ...TEXT_STYLE_FIELDS,
    },
    ["layer_id"],
  ),
  async run(world, args, call) {
    const layer = requireTextLayer(world, args.layer_id, "layer_id");
    const { Chars } = world.components;
    // The result isn't used: this only throws for a missing match before any font is loaded.
    findRange(Chars[layer] ?? "", args);
    const color = args.color === undefined ? undefined : velkParseColor(args.color);
    // The colour is added here because the shared style fields have none.
    const patch = { ...(await parseTextStyleArgs(world, args)), ...(color !== undefined && { color }) };
    if (!Object.keys(patch).length) throw new Error("Nothing to change");
    await loadFontsFor(world, call, [layer], patch);
    const [from, to] = await call.edit("style text range", () => {
      requireTextLayer(world, layer, "layer_id");
      // Searched anew, since the characters may have moved while the fonts were loading.
      const range = findRange(Chars[layer] ?? "", args);
      styleTextRange(world, layer, ...range, patch);
      return range;
    });
    layoutText(world, layer);
    const chars = Chars[layer] ?? "";
    // Indexes beyond the text are cut for the answer: -2 to 50 in a text of 5 characters is told
    // as 0 to 5.
    const [start, end] = [from, to].map((at) => Math.min(chars.length, Math.max(0, at)));
    return toolTextResult({ layer_id: layer, styled: chars.slice(start, end), start, end });
  },
};
