import { type EditorWorld, hasComponent } from "@engine/world/core";

const seenElsewhere = new WeakSet<EditorWorld>();

/** Whether a layer is left out because it lies outside the person's view, which is not always the one drawn. */
export const isCulled = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.Culled) && !seenElsewhere.has(world);

/** Until the returned function is called, layers outside the person's view are drawn too. */
export function includeCulled(world: EditorWorld): () => void {
  seenElsewhere.add(world);
  return () => void seenElsewhere.delete(world);
}
