import { type EditorWorld, entityExists } from "@document/world/core";

const settlers = new Set<(world: EditorWorld) => void>();

/** Called before a drag or a command begins: whoever holds an edit open for the person, such as a text, ends it here. */
export function registerEditSettler(settle: (world: EditorWorld) => void): () => void {
  settlers.add(settle);
  return () => settlers.delete(settle);
}

export function settleEdits(world: EditorWorld): void {
  for (const settle of settlers) settle(world);
}

/**
 * Opens the undo step of a drag. Answers false while another edit is still at work: its step and the drag's
 * would become one, and neither could be undone alone. The same when `held` is gone: an empty text goes when its
 * typing ends.
 */
export function beginGestureStep(world: EditorWorld, label: string, held?: number): boolean {
  settleEdits(world);
  if (world.history.isTransacting) return false;
  if (held !== undefined && !entityExists(world, held)) return false;
  world.history.startTransaction(label);
  return true;
}
