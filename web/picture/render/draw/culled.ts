import { type EditorWorld, hasComponent } from "@document/world/core";

const seenElsewhere = new WeakSet<EditorWorld>();

/** Whether another view is being drawn than the person's. */
export const isSeenElsewhere = (world: EditorWorld): boolean => seenElsewhere.has(world);

/** Whether a layer is left out because it lies outside the person's view, which is not always the one drawn. */
export const isCulled = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.Culled) && !isSeenElsewhere(world);

/** Until the returned function is called, layers outside the person's view are drawn too. */
export function includeCulled(world: EditorWorld): () => void {
  seenElsewhere.add(world);
  return () => void seenElsewhere.delete(world);
}
