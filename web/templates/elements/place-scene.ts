/*
 * Settles where a scene entity goes and reports which entities it displaced. A live scene with the
 * same key hands over its position and is deleted; otherwise given coordinates stand, and failing
 * those a free spot is looked up.
 */
import { findFreeSpot } from "@canvas/tools";
import {
  deleteEntity,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLive,
  noneOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import type { Props } from "./timing";

const SCENE_GAP = 100;

/**
 * Places a program's scene on the canvas: where the program says, where there is room, or instead of the scene with the
 * same key. Answers what that took away.
 */
export function placeScene(world: EditorWorld, eid: number, { components, x, y }: Props = {}): number[] {
  const { Deleted, Key, Position, Scene, Size } = world.components;
  if (!hasComponent(world, eid, Scene))
    throw new Error(
      'only a scene can be a mount root: promote a rectangle geometry with `scene`, e.g. <rect scene="main" width={1920} height={1080}>',
    );
  // An empty or unset key matches nothing, so scenes without a key never replace each other.
  const former = queryEntities(world, [Scene, noneOf(Deleted)]).find(
    (scene) => scene !== eid && Key[eid] && Key[scene] === Key[eid],
  );
  if (former !== undefined) {
    setComponent(world, eid, Position, { x: Position.x[former] ?? 0, y: Position.y[former] ?? 0 });
    // Gathered before the delete, because the filter keeps what is live at this moment.
    const replaced = entitySubtree(world, former).filter((one) => isLive(world, one));
    deleteEntity(world, former);
    return replaced;
  }
  const [width, height] = [Size.width[eid], Size.height[eid]];
  if (width === undefined || height === undefined)
    throw new Error("a scene requires numeric `width` and `height`");
  const isPlaced = (typeof x === "number" && typeof y === "number") || Object(components).Position;
  if (isPlaced) return [];
  const spot = findFreeSpot(world, width, height, SCENE_GAP);
  // The spot is taken as a centre: for 1920 by 1080 at (0, 0) the position becomes (-960, -540).
  setComponent(world, eid, Position, {
    x: Math.round(spot.x - width / 2),
    y: Math.round(spot.y - height / 2),
  });
  return [];
}
