import { hasComponent, onComponent, parentOf, queryEntities } from "./entities";
import { activateScene, sceneOf, selectOnly, stackingOrderOf } from "./parenting";
import { noneOf } from "./store";
import type { EditorWorld } from "./world";

const isUsable = (world: EditorWorld, scene: number): boolean => {
  const { Scene, Geometry, Deleted } = world.components;
  return (
    hasComponent(world, scene, Scene) &&
    hasComponent(world, scene, Geometry) &&
    !hasComponent(world, scene, Deleted) &&
    parentOf(world, scene) === null
  );
};

/** Whether the timeline can go on showing a scene. It may lie in another one. */
function isOpenable(world: EditorWorld, scene: number): boolean {
  for (let above: number | null = scene; above !== null; above = parentOf(world, above)) {
    if (hasComponent(world, above, world.components.Deleted)) return false;
  }
  return hasComponent(world, scene, world.components.Scene);
}

/** After an undo or redo, shows the frame that came back with it, or another one when the active frame went. */
export function followReplays(world: EditorWorld): void {
  const { Scene, Deleted, Hidden, Selected } = world.components;
  let before = new Set<number>();
  let cameBack: number[] = [];
  let replaying = false;

  const collect = (eid: number) => {
    if (replaying && hasComponent(world, eid, Scene)) cameBack.push(eid);
  };
  onComponent(world, "remove", Deleted, collect);
  onComponent(world, "add", Scene, collect);

  world.history.velkOnReplaying(() => {
    before = new Set(
      queryEntities(world, [Scene, noneOf(Deleted)]).filter((scene) => isUsable(world, scene)),
    );
    cameBack = [];
    replaying = true;
  });
  world.history.velkOnReplayed(() => {
    replaying = false;
    const active = world.selection.scene;
    const chosen = cameBack.findLast((scene) => !before.has(scene) && isUsable(world, scene));
    if (chosen === undefined) {
      if (active === null || isOpenable(world, active)) return;
      const first = stackingOrderOf(world, null).find(
        (scene) => isUsable(world, scene) && !hasComponent(world, scene, Hidden),
      );
      activateScene(world, first ?? null);
      return;
    }
    if (chosen === active) return;
    const selected = queryEntities(world, [Selected, noneOf(Deleted)]);
    const isElsewhere = selected.length > 0 && selected.every((eid) => sceneOf(world, eid) !== chosen);
    // The timeline would show another frame than the one in which the person goes on.
    if (isElsewhere && active !== null && isOpenable(world, active)) return;
    activateScene(world, chosen);
    if (!selected.length) selectOnly(world, chosen);
  });
}
