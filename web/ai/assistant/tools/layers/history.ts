/*
 * Builds the undo and redo tools from one factory, which differ only in the history method and
 * stack that they use.
 */
import { objectSchema, type Tool, toolTextResult } from "../protocol/tool";
import { noteReplay, runningTurn } from "../turn-undo";

const historyTool = (name: "undo" | "redo", description: string): Tool => ({
  name,
  kind: "edits",
  description,
  inputSchema: objectSchema(),
  async run(world, _args, call) {
    // Read before the wait, so that the replay is noted for the turn that asked for it.
    const turn = call.isFromChat ? runningTurn() : undefined;
    // Nothing can be taken back from underneath an edit that is still being made.
    await call.whenWritable();
    const { history } = world;
    // The step has to be looked up before history moves, as it is then no longer on top of this
    // stack. It is undefined when the stack is empty.
    const [step] = name === "undo" ? history.velkUndoTop(1) : history.velkRedoTop(1);
    history[name]();
    if (step) noteReplay(history, turn, step.serial, name);
    world.rebuildTimelineIndex();
    // The key is put together from the name: "undo" gives "undone" and "redo" gives "redone".
    const done = step ? { [`${name}ne`]: step.label } : { unchanged: `There was nothing to ${name}.` };
    return toolTextResult({ ...done, canUndo: history.canUndo, canRedo: history.canRedo });
  },
});

export const undoTool = historyTool(
  "undo",
  "Take back the newest step of the project's history. That may be one of the person's own.",
);
export const redoTool = historyTool("redo", "Bring back the step that was undone last.");
