import { perWorld } from "./per-world";
import type { EditorWorld } from "./world";

/** The containers that something was deleted in or taken out of in the open step. */
export const leftContainers = perWorld(() => new Set<number>());

export function noteContainerLeft(world: EditorWorld, container: number): void {
  if (world.history.replaying) return;
  const left = leftContainers(world);
  // Looked at again, also when its turn is over.
  left.delete(container);
  left.add(container);
}
