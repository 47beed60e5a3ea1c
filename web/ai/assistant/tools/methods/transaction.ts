import type { EditorWorld } from "@document/world/core";

/** Changes the project as one undo step of an assistant, or not at all when `edit` throws. */
export function runAiTransaction<T>(world: EditorWorld, label: string, edit: () => T): T {
  const result = world.history.transaction(`AI: ${label}`, edit);
  world.rebuildTimelineIndex();
  return result;
}
