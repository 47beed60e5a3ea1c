import { playbackClockFrame } from "@document/world/animation";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  queryEntities,
  stackingOrderOf,
} from "@document/world/core";
import { entityKindOf } from "./kind";

const MOST_LOOSE = 60;

/** The frames that stand on the canvas itself. */
export function listTopLevelScenes(world: EditorWorld) {
  const { Computed, Deleted, Name, Position, Scene } = world.components;
  return queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))]).map((eid) => ({
    eid,
    name: Name[eid] ?? "",
    x: Position.x[eid] ?? 0,
    y: Position.y[eid] ?? 0,
    width: Computed.width[eid] ?? 0,
    height: Computed.height[eid] ?? 0,
    frames: Computed.duration[eid] ?? 0,
  }));
}

/** What lies on the canvas outside every frame; undefined where nothing does. */
function describeLooseLayers(world: EditorWorld) {
  const { Computed, Name, Position, Scene } = world.components;
  const loose = stackingOrderOf(world, null).filter((eid) => !hasComponent(world, eid, Scene));
  if (!loose.length) return undefined;
  const told = loose.slice(0, MOST_LOOSE).map((eid) => ({
    eid,
    name: Name[eid] ?? "",
    kind: entityKindOf(world, eid),
    x: Math.round(Position.x[eid] ?? 0),
    y: Math.round(Position.y[eid] ?? 0),
    width: Math.round(Computed.width[eid] ?? 0),
    height: Math.round(Computed.height[eid] ?? 0),
  }));
  return loose.length > MOST_LOOSE ? [...told, `and ${loose.length - MOST_LOOSE} more`] : told;
}

/** The frame of the open timeline at which the playhead stands; null when none is open. */
function getPlayheadFrame(world: EditorWorld): number | null {
  const { root } = world.timelineIndex();
  return root === null ? null : playbackClockFrame(world, root);
}

/** What an assistant sees of the project at first. */
export function describeState(world: EditorWorld) {
  const { Deleted, Name, Selected } = world.components;
  return {
    projectId: world.projectId,
    frameRate: world.frameRate,
    scenes: listTopLevelScenes(world),
    loose: describeLooseLayers(world),
    activeScene: world.selection.scene,
    playhead: getPlayheadFrame(world),
    selected: queryEntities(world, [Selected, noneOf(Deleted)]).map((eid) => ({
      eid,
      name: (hasComponent(world, eid, Name) && Name[eid]) || null,
      kind: entityKindOf(world, eid),
    })),
  };
}
