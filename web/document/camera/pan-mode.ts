import { EditorTool, type EditorWorld } from "@document/world/core";

/** While the view is being dragged, no press reaches a layer or a handle. */
export const isPanMode = (world: EditorWorld): boolean =>
  world.selection.tool === EditorTool.HAND || world.keys.has(" ");
