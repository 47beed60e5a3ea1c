/*
 * One table of editor tools feeds two lists that keep its order: the names of commands whose tools
 * make something, and the command objects themselves. Performing such a command does nothing but
 * set the tool of the world's selection.
 */
import { type ChosenTool, EditorTool } from "@document/world/core";
import type { Command } from "./table";

interface ToolCommand {
  command: string;
  label: string;
  key?: string;
  /** For those that only look around and move what is there. */
  makesNothing?: true;
}

/** The tools in the order of menus. The compiler names one that is missing here. */
export const TOOL_COMMANDS: Readonly<Record<ChosenTool, ToolCommand>> = {
  MOVE: { command: "tool-move", label: "Move", key: "V", makesNothing: true },
  HAND: { command: "tool-hand", label: "Hand", key: "H", makesNothing: true },
  SCALE: { command: "tool-scale", label: "Scale", key: "K", makesNothing: true },
  SCENE: { command: "tool-scene", label: "Scene", key: "F" },
  TEXT: { command: "tool-text", label: "Text", key: "T" },
  RECT: { command: "tool-rectangle", label: "Rectangle", key: "R" },
  ELLIPSE: { command: "tool-ellipse", label: "Ellipse", key: "O" },
  LINE: { command: "tool-line", label: "Line", key: "L" },
  POLYGON: { command: "tool-polygon", label: "Polygon" },
  PEN: { command: "tool-pen", label: "Pen", key: "P" },
};

/**
 * Holds command names such as "tool-pen", not table keys such as PEN. The empty array makes
 * flatMap drop a tool, so a new entry counts as making something unless it is marked otherwise.
 */
export const makingTools: readonly string[] = Object.values(TOOL_COMMANDS).flatMap((tool) =>
  tool.makesNothing ? [] : tool.command,
);

export const toolCommands: readonly Command[] = Object.entries(TOOL_COMMANDS).map(
  ([tool, { command, label, key }]) => ({
    name: command,
    label,
    keys: key ? [key] : [],
    perform(world) {
      // Object.entries widens the table's keys to plain strings, hence the cast.
      world.selection.tool = EditorTool[tool as ChosenTool];
    },
  }),
);
