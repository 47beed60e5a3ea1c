import { createSlots } from "@engine/basics";
import type { EditorWorld } from "@engine/world/core";

/** The scene shown alone, which is outlined in a colour of its own. */
export const sceneFocus = createSlots<{ focusedScene: (world: EditorWorld) => number | null }>(
  "scene focus",
  { focusedScene: () => null },
);

export const isFocusedScene = (world: EditorWorld, eid: number): boolean =>
  sceneFocus.focusedScene(world) === eid;
