import type { EditorWorld } from "@engine/world/core";
import type { ToolCall } from "./call";

export type ToolContent = { type: "text"; text: string } | { type: "image"; data: string; mimeType: string };

export interface ToolResult {
  content: ToolContent[];
  isError?: true;
}

/** A property of a tool's arguments, in the words of JSON Schema. */
export interface ArgumentSchema {
  type?: "number" | "string" | "boolean" | "object" | "array" | readonly string[];
  description?: string;
  enum?: readonly string[];
  items?: ArgumentSchema;
  properties?: Record<string, ArgumentSchema>;
  required?: readonly string[];
  additionalProperties?: boolean;
}

export type ToolArguments = Record<string, unknown>;

/** Something that an assistant can do in the open project. */
export interface Tool {
  name: string;
  /** For the model that chooses among the tools. */
  description: string;
  inputSchema: ArgumentSchema;
  /** Whatever it throws reaches the model as a sentence. */
  run(world: EditorWorld, args: ToolArguments, call: ToolCall): Promise<ToolResult> | ToolResult;
}

export const objectSchema = (
  properties: Record<string, ArgumentSchema> = {},
  required: readonly string[] = [],
): ArgumentSchema => ({ type: "object", properties, required, additionalProperties: false });

export const number = (description?: string): ArgumentSchema => ({
  type: "number",
  ...(description && { description }),
});
export const text = (description?: string): ArgumentSchema => ({
  type: "string",
  ...(description && { description }),
});

/** An answer of one text; anything but a text is written as JSON. */
export const toolTextResult = (value: unknown): ToolResult => ({
  content: [{ type: "text", text: typeof value === "string" ? value : JSON.stringify(value, null, 1) }],
});
