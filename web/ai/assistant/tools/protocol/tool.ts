import type { EditorWorld } from "@document/world/core";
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
  /** By this, AI apps from outside decide whether to ask the person first. */
  kind: "reads" | "edits" | "deletes";
  /** For the model that chooses among the tools. */
  description: string;
  inputSchema: ArgumentSchema;
  /** Arguments whose parts it checks one by one, so that one that is wrong doesn't spoil the others. */
  checks?: readonly string[];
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

/** Letters that stand on one line of an answer. */
const LINE = 160;

/** Texts of a list, as many on a line as fit. */
function packed(items: readonly string[]): string[] {
  const lines: string[] = [];
  for (const item of items) {
    const last = lines.at(-1);
    if (last !== undefined && last.length + item.length < LINE) lines[lines.length - 1] = `${last}, ${item}`;
    else lines.push(item);
  }
  return lines;
}

/** JSON for somebody who pays for each sign: what fits on a line stands on one. */
function writeJson(value: unknown, indent = ""): string | undefined {
  const line = JSON.stringify(value);
  if (line === undefined || line.length <= LINE || typeof value !== "object" || value === null) return line;
  const deeper = `${indent} `;
  const isList = Array.isArray(value);
  const parts = isList
    ? value.map((item) => writeJson(item, deeper) ?? "null")
    : Object.entries(value).flatMap(([key, item]) => {
        const written = writeJson(item, deeper);
        return written === undefined ? [] : [`${JSON.stringify(key)}: ${written}`];
      });
  const [open, close] = isList ? "[]" : "{}";
  const lines = isList && value.every((item) => typeof item !== "object") ? packed(parts) : parts;
  return `${open}\n${deeper}${lines.join(`,\n${deeper}`)}\n${indent}${close}`;
}

/** An answer of one text; anything but a text is written as JSON. */
export const toolTextResult = (value: unknown): ToolResult => ({
  content: [{ type: "text", text: typeof value === "string" ? value : (writeJson(value) ?? "") }],
});

/** The same answer with more fields; one that is no record gets them beside it. */
export function withFields(result: ToolResult, fields: Record<string, unknown>): ToolResult {
  const [first, ...rest] = result.content;
  if (!Object.keys(fields).length) return result;
  if (first?.type !== "text" || !first.text.startsWith("{"))
    return { ...result, content: [...result.content, ...toolTextResult(fields).content] };
  const told: Record<string, unknown> = JSON.parse(first.text);
  return { ...result, content: [...toolTextResult({ ...told, ...fields }).content, ...rest] };
}
