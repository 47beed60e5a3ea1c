/*
 * Changes which layers lie in front within their parent, in one edit. Front and back work out a
 * complete new order for each parent, while forward and backward select the layers and leave the
 * single step to a command that works on the selection.
 */
import { keepStackingOrder, stepSelectionOrder } from "@document/clips";
import { type EditorWorld, parentOf, stackingOrderOf } from "@document/world/core";
import { parseLayerIds } from "../methods/entities";
import { withLayersSelected } from "../methods/selection";
import { taughtWords, type Words, wordArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const WAYS: Words<"front" | "back" | "forward" | "backward"> = [
  ["front", "front"],
  ["back", "back"],
  ["forward", "forward"],
  ["backward", "backward"],
];

/** Puts layers before or behind all others of what they lie in. Frames on the canvas stay. */
function moveAllTheWay(world: EditorWorld, moved: readonly number[], to: "front" | "back"): void {
  // Layers from several groups may be moved at once. Each parent is handled one time, and its
  // layers move among their own siblings.
  for (const parent of new Set(moved.map((layer) => parentOf(world, layer)))) {
    if (parent === null) continue;
    const order = stackingOrderOf(world, parent);
    // Filtering the existing order keeps the moved layers as they were to each other, whatever the
    // order of the ids: with 1, 2, 3, 4 from back to front, sending 3 and 1 to the front gives 2,
    // 4, 1, 3.
    const members = order.filter((layer) => moved.includes(layer));
    const others = order.filter((layer) => !moved.includes(layer));
    keepStackingOrder(world, to === "front" ? [...others, ...members] : [...members, ...others]);
  }
}

export const reorderLayersTool: Tool = {
  name: "reorder_layers",
  kind: "edits",
  description:
    "Change the stacking order inside a frame: forward and backward move one step, front and back all the way. get_frame lists layers back to front (the last one is in front); the Layers panel shows the top row in front.",
  inputSchema: objectSchema(
    { layer_ids: { type: "array", items: number() }, to: { type: "string", enum: taughtWords(WAYS) } },
    ["layer_ids", "to"],
  ),
  async run(world, args, call) {
    const to = wordArg(args.to, "to", WAYS);
    if (!to) throw new Error(`"to" is one of ${taughtWords(WAYS).join(", ")}`);
    const layers = await call.edit("reorder", () => {
      const moved = parseLayerIds(world, args.layer_ids);
      if (to === "front" || to === "back") moveAllTheWay(world, moved, to);
      else withLayersSelected(world, moved, () => stepSelectionOrder(world, to));
      // These are the layers asked for, including any that stayed where they were.
      return moved;
    });
    return toolTextResult({ ok: true, layer_ids: layers, to });
  },
};
