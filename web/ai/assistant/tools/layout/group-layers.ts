/*
 * Puts layers that lie side by side into a group or a sequence, and takes such a group apart
 * again. Both tools do their work inside one edit and select the layers for a moment, because the
 * grouping commands act on the selection and take no ids. For a sequence, the clips are first laid
 * end to end in the order given, and grouped after that. A sequence whose layers are all named is
 * kept and its clips are moved within it.
 */
import { isAdjustmentLayer } from "@canvas/edit/kinds";
import { groupSelection, shareTime, ungroupSelection } from "@document/clips";
import { hasComponent, parentOf, sceneOf, setComponent, stackingOrderOf } from "@document/world/core";
import { parseLayerIds, requireLayerArg } from "../methods/entities";
import { withLayersSelected } from "../methods/selection";
import { beginningOf, moveInTime } from "../methods/time";
import { optionalStringArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

export const groupLayersTool: Tool = {
  name: "group_layers",
  kind: "edits",
  description:
    "Put layers of one frame into a group, or with `sequence` into a sequence, whose clips play one after another in the order of layer_ids. Each keeps its length and can take a transition (set_transition).",
  inputSchema: objectSchema(
    { layer_ids: { type: "array", items: number() }, sequence: { type: "boolean" }, name: text() },
    ["layer_ids"],
  ),
  async run(world, args, call) {
    const isSequence = args.sequence === true;
    const name = optionalStringArg(args.name);
    const group = await call.edit(isSequence ? "sequence" : "group", () => {
      const { Computed, Name } = world.components;
      const layers = parseLayerIds(world, args.layer_ids);
      const scene = sceneOf(world, layers[0]!);
      if (layers.some((layer) => sceneOf(world, layer) !== scene))
        throw new Error("Group layers of one frame at a time");
      // Every layer is measured against the first one: the same parent is required, not just the
      // same frame.
      const apart = layers.find((layer) => parentOf(world, layer) !== parentOf(world, layers[0]!));
      if (apart !== undefined)
        throw new Error(
          `${apart} lies in another group than ${layers[0]} — group layers that lie side by side`,
        );
      // The parent is reused when it is a sequence and the request names everything in it. If one
      // of its layers is left out, the named ones are grouped anew inside it.
      const around = parentOf(world, layers[0]!);
      // All that a sequence holds is one already: only the gaps in it close.
      const whole =
        isSequence &&
        around !== null &&
        hasComponent(world, around, world.components.Sequential) &&
        stackingOrderOf(world, around).every((layer) => layers.includes(layer))
          ? around
          : null;
      if (isSequence) {
        shareTime(world, layers);
        // A new sequence counts from 0, while one that is kept begins where its earliest layer
        // does, so closing the gaps does not shift it.
        let start = whole === null ? 0 : Math.min(...layers.map((layer) => beginningOf(world, layer)));
        for (const layer of layers) {
          // They stay beside the sequence.
          if (isAdjustmentLayer(world, layer)) continue;
          // A clip takes up at least one frame, so two clips cannot share a start. Lengths of 30,
          // 45 and 60 from 0 give the starts 0, 30 and 75.
          const length = Math.max(1, Computed.duration[layer] ?? 1);
          moveInTime(world, layer, start);
          start += length;
        }
      }
      const made = whole ?? withLayersSelected(world, layers, () => groupSelection(world, isSequence));
      if (made === null) throw new Error("Nothing was grouped");
      // An empty or missing name leaves the name alone; a given one also renames a sequence that
      // was kept.
      if (name) setComponent(world, made, Name, name);
      return made;
    });
    return toolTextResult({ group_id: group, sequence: isSequence });
  },
};

export const ungroupTool: Tool = {
  name: "ungroup",
  kind: "edits",
  description: "Put the layers of a group or sequence back into what it lies in.",
  inputSchema: objectSchema({ group_id: number() }, ["group_id"]),
  async run(world, args, call) {
    await call.edit("ungroup", () => {
      const group = requireLayerArg(world, args.group_id, "group_id");
      // Checked before the selection is touched, so a wrong id ends in an error and not in an
      // ungroup command on some other layer.
      if (!hasComponent(world, group, world.components.Group)) throw new Error(`${group} is not a group`);
      withLayersSelected(world, [group], () => ungroupSelection(world));
    });
    return toolTextResult({ ok: true });
  },
};
