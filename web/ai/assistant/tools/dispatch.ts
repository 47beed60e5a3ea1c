import { CHAT_CLIENT } from "@contracts/ai-link";
import { isRecord } from "@contracts/values";
import { noteToldIds } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { OPEN_GUIDE_TOPICS } from "../../guides/guide-topics";
import { externalInstructions, VELK_AI_INSTRUCTIONS } from "./instruction";
import { quoted } from "./protocol/arguments";
import { nearestName, readArguments } from "./protocol/border";
import { beginToolCall, type ToolCall } from "./protocol/call";
import { objectSchema, type Tool, type ToolArguments, type ToolResult, withFields } from "./protocol/tool";
import { AI_TOOLS } from "./table";
import { isTurnOver, noteTurnUndo, runningTurn } from "./turn-undo";

const VELK_AI_API_VERSION = "1.0";

const CHAT_ONLY_TOOLS: ReadonlySet<string> = new Set([
  "get_taste",
  "cite_reference",
  "import_attachment",
  "get_video_frames",
]);

function toolAnnotations({ name, kind }: Tool) {
  const title = name.replaceAll("_", " ");
  const readOnlyHint = kind === "reads";
  return {
    title: title[0].toUpperCase() + title.slice(1),
    readOnlyHint,
    destructiveHint: kind === "deletes",
    idempotentHint: readOnlyHint,
    openWorldHint: false,
  };
}

/** A tool as clients from outside see it, who have fewer guides; null when it isn't for them. */
function forOthers(tool: Tool): Tool | null {
  if (CHAT_ONLY_TOOLS.has(tool.name)) return null;
  if (tool.name !== "get_guide") return tool;
  return {
    ...tool,
    description: tool.description.replace(/Topics: .*$/s, `Topics: ${OPEN_GUIDE_TOPICS.join(", ")}.`),
    inputSchema: objectSchema(
      { topic: { type: "string", enum: OPEN_GUIDE_TOPICS } },
      tool.inputSchema.required,
    ),
  };
}

/** What a client is told first: how to work here, and the tools. */
export function velkAiDescribe(client?: unknown) {
  const isChat = client === CHAT_CLIENT;
  const tools = AI_TOOLS.flatMap((tool) => (isChat ? tool : (forOthers(tool) ?? [])));
  return {
    version: VELK_AI_API_VERSION,
    instructions: isChat ? VELK_AI_INSTRUCTIONS : externalInstructions(VELK_AI_INSTRUCTIONS),
    tools: tools.map((tool) => ({
      name: tool.name,
      description: tool.description,
      inputSchema: tool.inputSchema,
      annotations: toolAnnotations(tool),
    })),
  };
}

const refuse = (text: string): ToolResult => ({ content: [{ type: "text", text }], isError: true });

/** Far more than anybody says in one call; edit_records has the most to say. */
const LONGEST_TEXT = 200_000;
const MOST_VALUES = 200_000;

/** Whether arguments have a size that a project could bear. */
function isBearable(args: ToolArguments): boolean {
  const found: unknown[] = [args];
  for (const value of found) {
    if (typeof value === "string" && value.length > LONGEST_TEXT) return false;
    if (typeof value !== "object" || value === null) continue;
    const inside = Object.values(value);
    if (found.length + inside.length > MOST_VALUES) return false;
    for (const one of inside) found.push(one);
  }
  return true;
}

/** Every number in the arguments: whatever layer is meant, its id is among them. */
function numbersIn(value: unknown): number[] {
  if (typeof value === "number") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(numbersIn) : [];
}

const UNCHANGED = "Nothing was changed: it was so already.";

/** What there is to say of a call besides the tool's own answer. */
function consequences(call: ToolCall): Record<string, unknown> {
  if (!call.isEdit) return {};
  return call.steps.length ? call.witness.tell() : { unchanged: UNCHANGED };
}

/** For whoever writes a tool: their own tests are the first to call it. */
function checkEdits(
  { name, kind }: Tool,
  { isEdit }: ToolCall,
  { history }: EditorWorld,
  since: number,
  atOnce: number,
): void {
  if (kind === "reads" && isEdit)
    throw new Error(`${name} says that it only reads, and has edited the project`);
  const [newest] = history.velkUndoTop(1);
  // An edit of the call begins after a moment, and what happens within no transaction is called by what it does.
  if (atOnce > since || (newest && newest.serial > since && newest.label === newest.entries[0]?.label))
    throw new Error(`${name} has to change the project within call.edit, not by itself: ${newest?.label}`);
}

function refuseUnknown(name: string, isFromChat: boolean): ToolResult {
  const names = AI_TOOLS.map((tool) => tool.name).filter(
    (known) => isFromChat || !CHAT_ONLY_TOOLS.has(known),
  );
  const near = nearestName(name, names);
  return refuse(`Unknown tool ${quoted(name)}${near ? ` — did you mean ${near}?` : ""}`);
}

/** Runs one tool in the open project. Whatever goes wrong is a part of the answer. */
export async function velkAiCallTool(
  world: EditorWorld,
  name: string,
  args?: unknown,
  client?: unknown,
): Promise<ToolResult> {
  const isFromChat = client === CHAT_CLIENT;
  const tool = AI_TOOLS.find((known) => known.name === name);
  if (!tool || (!isFromChat && CHAT_ONLY_TOOLS.has(name))) return refuseUnknown(name, isFromChat);
  const given = isRecord(args) ? args : {};
  if (!isBearable(given)) return refuse("These arguments are too large. Nothing was changed.");
  const turn = isFromChat ? runningTurn() : undefined;
  const named = new Set<number>();
  const call = beginToolCall(world, isFromChat, named, () => turn !== undefined && isTurnOver(turn));
  const { newestSerial } = world.history;
  try {
    const read = readArguments(name, given, tool.inputSchema, tool.checks);
    for (const id of numbersIn(read)) named.add(id);
    const running = tool.run(world, read, call);
    const atOnce = world.history.newestSerial;
    const result = await running;
    if (import.meta.env.MODE !== "production") checkEdits(tool, call, world, newestSerial, atOnce);
    return result.isError ? result : withFields(result, consequences(call));
  } catch (error) {
    return refuse(error instanceof Error ? error.message : String(error));
  } finally {
    noteToldIds(world);
    noteTurnUndo(world.history, turn, call.steps);
  }
}

const OTHER_PROJECT =
  "The AI link is connected to a different project right now (another Velk tab took it). Nothing was changed. " +
  "Ask the user to choose “Use another AI app…” in the menu of their project, and there “Use it in this tab”. Then try again.";

/**
 * Answers a request that arrived over the AI link: "describe" with {client}, or "call_tool" with {name, arguments,
 * client, project}. Null for any other method.
 */
export async function velkAiLinkCall(
  world: EditorWorld,
  method: string,
  params: Record<string, unknown>,
): Promise<ReturnType<typeof velkAiDescribe> | ToolResult | null> {
  if (method === "describe") return velkAiDescribe(params.client);
  if (method !== "call_tool") return null;
  const { project } = params;
  if (typeof project === "string" && project && project !== world.projectId) return refuse(OTHER_PROJECT);
  return velkAiCallTool(world, String(params.name ?? ""), params.arguments, params.client);
}
