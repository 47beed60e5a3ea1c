import { EditorTool } from "@engine/world/core";
import type { IconName } from "@ui/icons";
import { createSignal } from "solid-js";

/** A tool of the rail. Its command, named "tool-" + `name`, knows its label and keys. */
export interface RailTool {
  tool: EditorTool;
  name: string;
  icon: IconName;
}

export const VIEW_TOOLS: readonly RailTool[] = [
  { tool: EditorTool.MOVE, name: "move", icon: "move" },
  { tool: EditorTool.HAND, name: "hand", icon: "hand" },
  { tool: EditorTool.SCALE, name: "scale", icon: "scale-size" },
];

export const SHAPE_TOOLS: readonly RailTool[] = [
  { tool: EditorTool.RECT, name: "rectangle", icon: "tool.rectangle" },
  { tool: EditorTool.LINE, name: "line", icon: "tool.line" },
  { tool: EditorTool.ELLIPSE, name: "ellipse", icon: "tool.ellipse" },
  { tool: EditorTool.POLYGON, name: "polygon", icon: "tool.polygon" },
];

/** The shape tool that was on last, for as long as the page is open. */
export const [lastShapeTool, rememberShapeTool] = createSignal<RailTool>(SHAPE_TOOLS[0]);
