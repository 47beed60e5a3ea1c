import { uniqueLayerName } from "@document/commands";
import { colorIntToHex } from "@document/world/colour";
import { createEntity, GeometryKind, setComponent } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { addSolidFill, addToFrame, type DrawingTool, drawnBox, drawnColour, finishDrawing } from "../drawing";
import { DEFAULT_POLYGON_SIDES, regularPolygonPoints } from "./polygon";

const CLICK_SIZE = { width: 300, height: 300 };

const polygonPath = (width: number, height: number) =>
  regularPolygonPoints(DEFAULT_POLYGON_SIDES, width, height);

const shapeTool = (preview: DrawingTool["preview"], geometry: GeometryKind, name: string): DrawingTool => ({
  preview,
  previewColour: (world, frame) => colorIntToHex(drawnColour(world, frame)),
  draw(world, gesture) {
    const { Geometry, Name, Position, Rotation, VectorPath } = world.components;
    const { scene } = gesture;
    const { turnedTopLeft: at, rotation, width, height } = drawnBox(world, gesture, scene, CLICK_SIZE);
    const layer = world.history.transaction("Draw shape", () => {
      const eid = createEntity(world);
      setComponent(world, eid, Geometry, geometry);
      setComponent(world, eid, Name, uniqueLayerName(world, name));
      setComponent(world, eid, Position, { x: Math.round(at.x), y: Math.round(at.y) });
      if (rotation) setComponent(world, eid, Rotation, rotation);
      resizeEntity(world, eid, { width, height });
      if (geometry === GeometryKind.PATH) {
        setComponent(world, eid, VectorPath, {
          paths: [{ d: polygonPath(width, height) }],
          w: width,
          h: height,
          polygon: DEFAULT_POLYGON_SIDES,
        });
      }
      addSolidFill(world, eid, drawnColour(world, scene));
      if (scene !== null) addToFrame(world, eid, scene);
      return eid;
    });
    finishDrawing(world, layer);
  },
});

export const rectangleTool = shapeTool("box", GeometryKind.RECT, "Rectangle");
export const ellipseTool = shapeTool("ellipse", GeometryKind.ELLIPSE, "Ellipse");
export const polygonTool = shapeTool(polygonPath, GeometryKind.PATH, "Polygon");
