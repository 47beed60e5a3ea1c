import type { EditorWorld } from "@document/world/core";
import { createSlots } from "@ground/basics";

/** The scene shown alone, which is outlined in a colour of its own. */
export const sceneFocus = createSlots<{ focusedScene: (world: EditorWorld) => number | null }>(
  "scene focus",
  { focusedScene: () => null },
);

export const isFocusedScene = (world: EditorWorld, eid: number): boolean =>
  sceneFocus.focusedScene(world) === eid;
