import {
  activateScene,
  type EditorWorld,
  isLive,
  noneOf,
  queryEntities,
  selectEntities,
} from "@engine/world/core";

/** Runs commands that go on with what they made. What the person has selected and open stays so. */
export function besidePerson<T>(world: EditorWorld, work: () => T): T {
  const { Deleted, Selected } = world.components;
  const selected = [...queryEntities(world, [Selected, noneOf(Deleted)])];
  const { scene } = world.selection;
  try {
    return work();
  } finally {
    selectEntities(
      world,
      selected.filter((eid) => isLive(world, eid)),
    );
    if (scene !== null && scene !== world.selection.scene && isLive(world, scene))
      activateScene(world, scene);
  }
}

/** Runs a command that works on the selection on these layers. */
export const withLayersSelected = <T>(world: EditorWorld, layers: readonly number[], work: () => T): T =>
  besidePerson(world, () => {
    selectEntities(world, layers);
    return work();
  });
