import { setTimelinePlayhead } from "@document/clips";
import {
  activateScene,
  type EditorWorld,
  findLiving,
  queryEntities,
  selectEntitiesOnly,
} from "@document/world/core";

/** Where a person is in a project that is opened anew under them. The view is stored with the project. */
interface Place {
  scene: string | null;
  frame: number;
  selected: readonly (string | undefined)[];
}
const places = new Map<string, Place>();

export function keepPlace(world: EditorWorld): void {
  const { Computed, Selected } = world.components;
  const { scene } = world.selection;
  places.set(world.projectId, {
    scene: (scene !== null && world.durableIds.get(scene)) || null,
    frame: (scene !== null && Computed.localTime[scene]) || 0,
    selected: queryEntities(world, [Selected]).map((eid) => world.durableIds.get(eid)),
  });
}

/** Entities may have other numbers now, or be gone. */
export function returnToPlace(world: EditorWorld): void {
  const place = places.get(world.projectId);
  if (!place) return;
  places.delete(world.projectId);
  const find = findLiving(world);
  const scene = find(place.scene);
  if (scene !== null) {
    activateScene(world, scene);
    setTimelinePlayhead(world, place.frame);
  }
  selectEntitiesOnly(
    world,
    place.selected.flatMap((id) => find(id) ?? []),
  );
}
