import { type ChosenTool, EditorTool } from "@document/world/core";
import type { DrawingTool } from "./drawing";
import { lineTool } from "./line";
import { sceneTool } from "./scene";
import { ellipseTool, polygonTool, rectangleTool } from "./shape";
import { textTool } from "./text/draw-text";

/** The tools that draw a layer with one drag. The pen has its own gesture. The compiler names one that is missing. */
const DRAWING_TOOLS: Readonly<Record<Exclude<ChosenTool, "MOVE" | "HAND" | "SCALE" | "PEN">, DrawingTool>> = {
  RECT: rectangleTool,
  LINE: lineTool,
  ELLIPSE: ellipseTool,
  POLYGON: polygonTool,
  SCENE: sceneTool,
  TEXT: textTool,
};

const byCode = new Map<EditorTool, DrawingTool>(
  Object.entries(DRAWING_TOOLS).map(([name, tool]) => [EditorTool[name as ChosenTool], tool]),
);
export const drawingToolOf = (tool: EditorTool): DrawingTool | null => byCode.get(tool) ?? null;
