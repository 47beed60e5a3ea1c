/*
 * Creates a scene: a clipping rectangle of the given size with a solid fill as its child. The
 * window's centre is converted to canvas coordinates to place it, everything is built in one
 * history transaction, and the new scene is then activated with the move tool in hand.
 */
import { screenToCanvasPoint } from "@engine/canvas/camera";
import { uniqueLayerName } from "@engine/world/commands";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  EditorTool,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

/** Adds a black frame in the middle of the window and makes it the active one. */
export function addSceneOfSize(
  world: EditorWorld,
  { width, height }: { width: number; height: number },
): number {
  const { ClipsContent, Color, Geometry, Name, Paint, Playback, Position, Scene } = world.components;
  const centre = screenToCanvasPoint(world, innerWidth / 2, innerHeight / 2);
  const scene = world.history.transaction("Add scene", () => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.RECT);
    attachComponent(world, eid, Scene);
    attachComponent(world, eid, ClipsContent);
    setComponent(world, eid, Playback, {});
    setComponent(world, eid, Name, uniqueLayerName(world, "Scene"));
    // Half the size is taken off the centre to get the corner. Rounding keeps it on whole units: a
    // centre at 400 and a width of 1081 give -140.5, stored as -140.
    setComponent(world, eid, Position, {
      x: Math.round(centre.x - width / 2),
      y: Math.round(centre.y - height / 2),
    });
    resizeEntity(world, eid, { width, height });
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    setComponent(world, fill, Color, 0);
    appendChild(world, fill, eid);
    return eid;
  });
  activateScene(world, scene);
  world.selection.tool = EditorTool.MOVE;
  return scene;
}
