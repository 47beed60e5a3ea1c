import { screenToCanvasPoint } from "@document/camera";
import { uniqueLayerName } from "@document/commands";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
} from "@document/world/core";
import { type Point, resizeEntity } from "@document/world/geometry";
import {
  addToFrame,
  type DrawingTool,
  type DrawnGesture,
  drawnColour,
  finishDrawing,
  isLineClick,
  lineEnd,
  worldToLocalPoint,
} from "../drawing";
import { formatPathNumber } from "../shape/polygon";

const CLICK_LENGTH = 300;
const LINE_STROKE_WIDTH = 4;

export function linePathData(x1: number, y1: number, x2: number, y2: number): string {
  const [a, b, c, d] = [x1, y1, x2, y2].map(formatPathNumber);
  return `M${a} ${b} L${c} ${d}`;
}

/** Both ends in units of the frame; a click lies in the middle of a level line. */
function drawnEnds(world: EditorWorld, gesture: DrawnGesture): [Point, Point] {
  const inFrame = ({ x, y }: Point) =>
    worldToLocalPoint(world, gesture.scene, screenToCanvasPoint(world, x, y));
  const from = inFrame(gesture.from);
  if (!isLineClick(gesture)) return [from, inFrame(lineEnd(gesture))];
  return [
    { x: from.x - CLICK_LENGTH / 2, y: from.y },
    { x: from.x + CLICK_LENGTH / 2, y: from.y },
  ];
}

export const lineTool: DrawingTool = {
  preview: "line",
  previewColour: "transparent",
  draw(world, gesture) {
    const { Color, Geometry, Name, Position, Stroke, StrokeStyle, VectorPath } = world.components;
    const [from, to] = drawnEnds(world, gesture);
    const left = Math.round(Math.min(from.x, to.x));
    const top = Math.round(Math.min(from.y, to.y));
    const width = Math.round(Math.abs(to.x - from.x));
    const height = Math.round(Math.abs(to.y - from.y));
    // The ends lie in corners of the box, whichever way it was rounded.
    const d = linePathData(
      from.x <= to.x ? 0 : width,
      from.y <= to.y ? 0 : height,
      from.x <= to.x ? width : 0,
      from.y <= to.y ? height : 0,
    );
    const layer = world.history.transaction("Draw line", () => {
      const eid = createEntity(world);
      setComponent(world, eid, Geometry, GeometryKind.PATH);
      setComponent(world, eid, Name, uniqueLayerName(world, "Line"));
      setComponent(world, eid, Position, { x: left, y: top });
      resizeEntity(world, eid, { width, height });
      setComponent(world, eid, VectorPath, { paths: [{ d }], w: width, h: height });
      setComponent(world, eid, StrokeStyle, { width: LINE_STROKE_WIDTH });
      const stroke = createEntity(world);
      attachComponent(world, stroke, Stroke);
      setComponent(world, stroke, Color, drawnColour(world, gesture.scene));
      appendChild(world, stroke, eid);
      if (gesture.scene !== null) addToFrame(world, eid, gesture.scene);
      return eid;
    });
    finishDrawing(world, layer);
  },
};
