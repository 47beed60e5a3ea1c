import type { EditorTool } from "@engine/world/core";
import type { DrawingTool } from "./drawing";
import { lineTool } from "./line";
import { sceneTool } from "./scene";
import { ellipseTool, polygonTool, rectangleTool } from "./shape";
import { textTool } from "./text/draw-text";

/** The tools that draw a layer with one drag. The pen has its own gesture. */
const DRAWING_TOOLS: readonly DrawingTool[] = [
  rectangleTool,
  lineTool,
  ellipseTool,
  polygonTool,
  sceneTool,
  textTool,
];

export const drawingToolOf = (tool: EditorTool): DrawingTool | null =>
  DRAWING_TOOLS.find((known) => known.tool === tool) ?? null;
