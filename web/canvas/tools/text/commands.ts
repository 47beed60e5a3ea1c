import { selectedKeyframes } from "@canvas/edit/selection";
import { setTimelinePlayhead } from "@document/clips";
import { type Command, selectedForEdit } from "@document/commands";
import { EditorTool, type EditorWorld, GeometryKind, hasComponent } from "@document/world/core";
import { beginTextEdit, type TextEditPlacement } from "./edit";

/** Captions are written in their transcript. */
const isWritable = (world: EditorWorld, eid: number): boolean => {
  const { Geometry, Caption } = world.components;
  return (
    hasComponent(world, eid, Geometry) &&
    Geometry[eid] === GeometryKind.TEXT &&
    !hasComponent(world, eid, Caption)
  );
};

/** Edits the words of a layer as a step of their own; false where there are none or a step is open. */
export function editWords(world: EditorWorld, eid: number, placement: TextEditPlacement): boolean {
  if (!isWritable(world, eid) || world.history.isTransacting) return false;
  world.history.startTransaction("Edit text");
  beginTextEdit(world, eid, false, placement);
  return true;
}

/** Nobody can write what doesn't show: the playhead goes to the middle of a clip that lies elsewhere in the film. */
function showAtPlayhead(world: EditorWorld, text: number): void {
  const { start, end, visibility } = world.components.Computed;
  if (visibility[text] === 0) setTimelinePlayhead(world, Math.floor((start[text] + end[text]) / 2));
}

export const wordCommands: readonly Command[] = [
  {
    name: "edit-text",
    label: "Edit text",
    keys: ["Enter"],
    first: true,
    enabled(world) {
      const selected = selectedForEdit(world);
      return (
        world.selection.tool === EditorTool.MOVE &&
        selected.length === 1 &&
        isWritable(world, selected[0]) &&
        !selectedKeyframes(world).length
      );
    },
    perform(world) {
      const [text] = selectedForEdit(world);
      if (editWords(world, text, "all")) showAtPlayhead(world, text);
    },
  },
];
