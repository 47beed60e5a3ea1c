import { deleteSelection } from "@engine/world/commands";
import { requireLayer } from "../methods/entities";
import { withLayersSelected } from "../methods/selection";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

export const deleteLayerTool: Tool = {
  name: "delete_layer",
  description: "Delete a layer or frame with everything inside it.",
  inputSchema: objectSchema({ layer_id: number() }, ["layer_id"]),
  async run(world, args, call) {
    await call.edit("delete", () => {
      const layer = requireLayer(world, args.layer_id, "layer_id");
      withLayersSelected(world, [layer], () => deleteSelection(world));
    });
    return toolTextResult({ ok: true });
  },
};
