import {
  activateScene,
  type EditorWorld,
  isLive,
  leaveSelectionOut,
  noneOf,
  queryEntities,
  selectEntitiesOnly,
} from "@document/world/core";

const selectedOf = (world: EditorWorld): number[] => [
  ...queryEntities(world, [world.components.Selected, noneOf(world.components.Deleted)]),
];

/**
 * Commands go on with what they made: they select it, and open its timeline. The answer gives the person back what they
 * had, unless they chose something else meanwhile.
 */
export function rememberPerson(world: EditorWorld): (made: number) => void {
  const selected = selectedOf(world);
  const { scene } = world.selection;
  return (made) => {
    const now = selectedOf(world);
    if (now.length === 1 && now[0] === made)
      selectEntitiesOnly(
        world,
        selected.filter((eid) => isLive(world, eid)),
      );
    if (scene !== null && world.selection.scene === made && isLive(world, scene)) activateScene(world, scene);
  };
}

/** Runs commands that go on with what they made. What the person has selected and open stays so, also when it is undone. */
export function besidePerson<T>(world: EditorWorld, work: () => T): T {
  const selected = selectedOf(world);
  const { scene } = world.selection;
  try {
    return leaveSelectionOut(world, work);
  } finally {
    selectEntitiesOnly(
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
    selectEntitiesOnly(world, layers);
    return work();
  });
