/*
 * Binds keys to path editing and to the pen. Each command asks the world whether it applies, so
 * Enter, Escape and Backspace can serve several of them, and the work itself is done by the edit
 * and pen modules. penDraft hands the pen's own undo and redo to whoever handles drafts.
 */
import type { Command, Draft } from "@document/commands";
import { EditorTool } from "@document/world/core";
import {
  deleteSelectedPathVertex,
  enterPathEdit,
  exitPathEdit,
  isPathEditing,
  pathEditCandidate,
} from "./edit";
import {
  canRedoPenVertex,
  canUndoPenVertex,
  finishPenPath,
  isPenDrawing,
  redoPenVertex,
  undoPenVertex,
} from "./pen";

/** The outline that the pen is drawing. */
export const penDraft: Draft = {
  canUndo: canUndoPenVertex,
  canRedo: canRedoPenVertex,
  undo: undoPenVertex,
  redo: redoPenVertex,
};

export const pathCommands: readonly Command[] = [
  {
    name: "edit-path",
    label: "Edit path",
    keys: ["Enter"],
    first: true,
    // Requiring the move tool keeps this apart from finish-path-edit, which also takes Enter but
    // needs the path edit tool.
    enabled: (world) => world.selection.tool === EditorTool.MOVE && pathEditCandidate(world) !== null,
    perform(world) {
      const path = pathEditCandidate(world);
      if (path !== null) enterPathEdit(world, path);
    },
  },
  {
    name: "finish-path-edit",
    label: "Finish editing the path",
    keys: ["Enter", "Escape"],
    first: true,
    enabled: isPathEditing,
    perform: exitPathEdit,
  },
  {
    name: "finish-path",
    label: "Finish the path",
    keys: ["Enter", "Escape"],
    first: true,
    enabled: isPenDrawing,
    perform: (world) => finishPenPath(world, false),
  },
  {
    name: "delete-vertex",
    label: "Delete point",
    keys: ["Backspace", "Delete"],
    first: true,
    // The layer itself stays, also when no point of it is selected, and so does what was selected before the pen.
    enabled: (world) => isPathEditing(world) || world.selection.tool === EditorTool.PEN,
    // With the pen, deleting goes through the same undo as the draft, so redo stays that module's
    // matter.
    perform(world) {
      if (isPathEditing(world)) deleteSelectedPathVertex(world);
      else undoPenVertex(world);
    },
  },
];
