import { describeState } from "../methods/state";
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";

export const getProjectTool: Tool = {
  name: "get_project",
  description:
    "The open project: its frames (top-level scenes with id, name, position, size and length in frames), the frame rate, the selection and the playhead. Start here.",
  inputSchema: objectSchema(),
  run: (world) => toolTextResult(describeState(world)),
};
