import { addTextTool } from "./layers/add-text";
import { createFrameTool } from "./layers/create-frame";
import { redoTool, undoTool } from "./layers/history";
import { getProjectTool } from "./project/get-project";
import type { Tool } from "./protocol/tool";

/** Everything that assistants can do, in the order in which they see it. */
export const AI_TOOLS: readonly Tool[] = [getProjectTool, createFrameTool, addTextTool, undoTool, redoTool];
