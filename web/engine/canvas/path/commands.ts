import { registerCommands } from "@engine/world/commands";
import { EditorTool } from "@engine/world/core";
import {
  deleteSelectedPathVertex,
  enterPathEdit,
  exitPathEdit,
  isPathEditing,
  pathEditCandidate,
} from "./edit";
import { finishPenPath, isPenDrawing } from "./pen";

registerCommands([
  {
    name: "edit-path",
    label: "Edit path",
    keys: ["Enter"],
    first: true,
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
    // The layer itself stays, also when no point of it is selected.
    enabled: isPathEditing,
    perform: deleteSelectedPathVertex,
  },
]);
