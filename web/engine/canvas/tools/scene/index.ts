import { uniqueLayerName } from "@engine/world/commands";
import {
  activateScene,
  attachComponent,
  createEntity,
  EditorTool,
  GeometryKind,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { addSolidFill, type DrawingTool, drawnBox, finishDrawing } from "../drawing";

const CLICK_SIZE = { width: 1920, height: 1080 };

/** Draws frames. They always stand on the canvas itself, also when drawn over another one. */
export const sceneTool: DrawingTool = {
  tool: EditorTool.SCENE,
  preview: "box",
  previewColour: "#000000",
  draw(world, gesture) {
    const { ClipsContent, Geometry, Name, Playback, Position, Scene } = world.components;
    const { topLeft, width, height } = drawnBox(world, gesture, null, CLICK_SIZE);
    const scene = world.history.transaction("Add scene", () => {
      const eid = createEntity(world);
      setComponent(world, eid, Geometry, GeometryKind.RECT);
      attachComponent(world, eid, Scene);
      attachComponent(world, eid, ClipsContent);
      setComponent(world, eid, Playback, {});
      setComponent(world, eid, Name, uniqueLayerName(world, "Scene"));
      setComponent(world, eid, Position, { x: Math.round(topLeft.x), y: Math.round(topLeft.y) });
      resizeEntity(world, eid, { width, height });
      addSolidFill(world, eid, 0x000000);
      return eid;
    });
    activateScene(world, scene);
    finishDrawing(world, scene);
  },
};
