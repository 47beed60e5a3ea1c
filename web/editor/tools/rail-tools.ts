import { TOOL_COMMANDS } from "@document/commands";
import { type ChosenTool, EditorTool } from "@document/world/core";
import type { IconName } from "@ui/icons";
import { createSignal } from "solid-js";

/** A tool of the rail. Its command knows its label and keys. */
export interface RailTool {
  tool: EditorTool;
  command: string;
  icon: IconName;
}

/** Which menu of the rail lists a tool; "none" for one with a button of its own. The compiler names one that is missing. */
const LOOKS = {
  MOVE: ["move", "view"],
  HAND: ["hand", "view"],
  SCALE: ["scale-size", "view"],
  SCENE: ["frame", "none"],
  RECT: ["tool.rectangle", "shapes"],
  LINE: ["tool.line", "shapes"],
  ELLIPSE: ["tool.ellipse", "shapes"],
  POLYGON: ["tool.polygon", "shapes"],
  PEN: ["tool.pen", "none"],
  TEXT: ["tool.text", "none"],
} as const satisfies Record<ChosenTool, readonly [icon: IconName, menu: "view" | "shapes" | "none"]>;

export type ToolOutsideMenus = {
  [Name in ChosenTool]: (typeof LOOKS)[Name][1] extends "none" ? Name : never;
}[ChosenTool];

export const railTool = (name: ChosenTool): RailTool => ({
  tool: EditorTool[name],
  command: TOOL_COMMANDS[name].command,
  icon: LOOKS[name][0],
});

const toolsIn = (menu: string): readonly RailTool[] =>
  (Object.keys(LOOKS) as ChosenTool[]).filter((name) => LOOKS[name][1] === menu).map(railTool);

export const VIEW_TOOLS = toolsIn("view");
export const SHAPE_TOOLS = toolsIn("shapes");

/** The shape tool that was on last, for as long as the page is open. */
export const [lastShapeTool, rememberShapeTool] = createSignal<RailTool>(SHAPE_TOOLS[0]);
