import { perWorld } from "./per-world";
import type { EditorWorld } from "./world";

/** The containers that something was deleted in or taken out of in the open step, and when they played before. */
export const leftContainers = perWorld(() => new Map<number, { start: number; end: number }>());

export function noteContainerLeft(world: EditorWorld, container: number): void {
  if (world.history.replaying) return;
  const left = leftContainers(world);
  const { start, end } = world.components.Computed;
  const span = left.get(container) ?? { start: start[container] ?? 0, end: end[container] ?? 0 };
  // Looked at again, also when its turn is over.
  left.delete(container);
  left.set(container, span);
}
