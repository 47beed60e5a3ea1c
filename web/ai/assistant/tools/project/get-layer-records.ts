import { entitySubtree, isLive } from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { requireLiveEntity } from "../methods/entities";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/** More than a model can read; a frame with a recorded film may have thousands. */
const MOST_RECORDS = 500;

export const getLayerRecordsTool: Tool = {
  name: "get_layer_records",
  kind: "reads",
  description:
    "Advanced: the raw records of a layer and everything inside it. Only when get_frame is not detailed enough, or before edit_records.",
  inputSchema: objectSchema({ layer_id: number() }, ["layer_id"]),
  run(world, args) {
    const layer = requireLiveEntity(world, args.layer_id, "layer_id");
    const members = entitySubtree(world, layer).filter((eid) => isLive(world, eid));
    if (members.length > MOST_RECORDS)
      throw new Error(`${layer} holds ${members.length} records — ask for one of the layers inside it`);
    // The settings of a template have tools of their own, and those of a recording name each move of its pointer.
    return toolTextResult(members.map((eid) => ({ ...serializeEntityRow(world, eid), Template: undefined })));
  },
};
