import { deleteLayers } from "@engine/world/commands";
import { requireLayerArg } from "../methods/entities";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

export const deleteLayerTool: Tool = {
  name: "delete_layer",
  kind: "deletes",
  description: "Delete a layer or frame with everything inside it.",
  inputSchema: objectSchema({ layer_id: number() }, ["layer_id"]),
  async run(world, args, call) {
    await call.edit("delete", () => deleteLayers(world, [requireLayerArg(world, args.layer_id, "layer_id")]));
    return toolTextResult({ ok: true });
  },
};
