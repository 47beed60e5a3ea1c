export {
  velkAiCallTool,
  velkAiDescribe,
  velkAiLinkCall,
} from "./dispatch";
export { VELK_AI_INSTRUCTIONS } from "./instruction";
export type { ToolResult } from "./protocol/tool";
export {
  beginTurnUndo,
  endTurnUndo,
  redoTurn,
  type TurnUndoState,
  turnUndoState,
  undoTurn,
} from "./turn-undo";
