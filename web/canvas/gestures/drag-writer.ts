import {
  type Component,
  type ComponentData,
  type EditorWorld,
  entityExists,
  hasComponent,
  setComponent,
} from "@document/world/core";

/**
 * Writes what a drag changes sixty times a second. The history hears of the first and the last value of each
 * component only; recording every step would fill the memory with what nobody can return to.
 */
export function createDragWriter(world: EditorWorld) {
  const pending = new Map<Component, Map<number, unknown>>();
  return {
    set<C extends Component>(eid: number, component: C, data: ComponentData<C>): void {
      const written = pending.get(component) ?? new Map<number, unknown>();
      pending.set(component, written);
      // An animated layer follows its keyframes, and only a recorded change writes those.
      const animated = (world.components.Cache.keyframeTracks[eid]?.length ?? 0) > 0;
      const recorded = animated || !written.has(eid);
      setComponent(world, eid, component, data, recorded && !animated ? "onwards" : recorded);
      written.set(eid, recorded ? undefined : data);
    },
    /** Forgets what was written of an entity: somebody else has recorded where it is now. */
    release(eid: number): void {
      for (const written of pending.values()) written.delete(eid);
    },
    /** Records the values that the drag ended with; inside the drag's transaction. */
    finish(): void {
      for (const [component, written] of pending) {
        for (const [eid, data] of written) {
          if (data === undefined || !entityExists(world, eid) || !hasComponent(world, eid, component))
            continue;
          setComponent(world, eid, component, data as never);
        }
      }
      pending.clear();
    },
  };
}

export type DragWriter = ReturnType<typeof createDragWriter>;
