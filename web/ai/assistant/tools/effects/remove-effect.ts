/*
 * Deletes the effects of one layer that match the call and answers with their kinds. The search,
 * the refusal and the deletion all run inside one edit, so what is deleted is chosen from the
 * layer as it stands then.
 */
import { deleteEntity } from "@document/world/core";
import { describeEffects } from "../methods/effects";
import { requireLayerArg } from "../methods/entities";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

export const removeEffectTool: Tool = {
  name: "remove_effect",
  kind: "edits",
  description:
    'Take effects off a layer: one by `effect_id`, all of a kind by `effect` (such as "layer-blur" or "drop-shadow"), or all of them. get_frame shows what each layer has.',
  inputSchema: objectSchema(
    { layer_id: number(), effect_id: number(), effect: text(), all: { type: "boolean" } },
    ["layer_id"],
  ),
  async run(world, args, call) {
    const removed = await call.edit("remove effect", () => {
      const effects = describeEffects(world, requireLayerArg(world, args.layer_id, "layer_id"));
      const kind = String(args.effect ?? "").toLowerCase();
      // The conditions add up instead of narrowing each other: effect_id 7 with effect
      // "layer-blur" takes effect 7 and every layer blur. The kind has to equal the word from
      // describeEffects, apart from capitals in the argument.
      const chosen = effects.filter(
        ({ id, effect }) => args.all === true || id === args.effect_id || effect === kind,
      );
      if (!chosen.length) {
        const there = effects.map(({ id, effect }) => `${effect} (id ${id})`).join(", ");
        throw new Error(`Nothing to remove — this layer has: ${there || "no effects"}`);
      }
      for (const { id } of chosen) deleteEntity(world, id);
      return chosen.map(({ effect }) => effect);
    });
    return toolTextResult({ removed });
  },
};
