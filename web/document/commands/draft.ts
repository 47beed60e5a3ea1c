import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";

/** Something that a person is drawing and that isn't in the document yet: undo and redo are about it first. */
export interface Draft {
  canUndo(world: EditorWorld): boolean;
  canRedo(world: EditorWorld): boolean;
  /** Answers false when there was nothing to take back. */
  undo(world: EditorWorld): boolean;
  redo(world: EditorWorld): boolean;
}

export const draft = createSlots<Draft>("draft", {
  canUndo: () => false,
  canRedo: () => false,
  undo: () => false,
  redo: () => false,
});
