/*
 * Turns a path from the command line into something that can be called. A path with the tool
 * prefix goes to the assistant's tools, its input first fitted to the types that the tool's schema
 * names; any other path is looked up in one table, into which the procedures of the page and of
 * the sibling modules are spread. The help procedure reads that same table, so what it lists is
 * what a path can reach.
 */
import { velkAiCallTool, velkAiDescribe } from "@ai/assistant/tools";
import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@ground/desktop";
import * as z from "zod";
import { assetProcedures, folderProcedures } from "./assets";
import type { CliCaller } from "./cli-bridge";
import { PROCEDURE_DESCRIPTIONS } from "./descriptions";
import { generationProcedures } from "./generation";
import { mediaProcedures } from "./media";
import { describeContext, mountProgram, nodeProcedures } from "./nodes";
import { getUser, openWorld, type Procedure, procedure, text } from "./procedure";
import { projectProcedures } from "./projects";

const LOG_LEVEL_RANK: Record<string, number> = { debug: 0, info: 1, warning: 2, error: 3 };

const pageProcedures: Record<string, Procedure> = {
  ping: procedure({}, () => undefined),
  whoami: procedure({}, getUser),
  context: describeContext,
  mount: mountProgram,
  logs: procedure({ level: text.optional(), tail: z.number().optional() }, async ({ level, tail }) => {
    const entries = await mainBridgeClient.call(MAIN_CHANNELS.LOGS_GET);
    // A level is a lower bound: “warning” gives 2, which keeps ranks 2 and 3. An unknown level
    // gives a bound that no entry reaches, so the answer is empty instead of everything.
    const least = level === undefined ? null : (LOG_LEVEL_RANK[level] ?? Number.POSITIVE_INFINITY);
    const kept = entries.filter((entry) => least === null || (LOG_LEVEL_RANK[entry.level] ?? -1) >= least);
    return tail && tail > 0 ? kept.slice(-tail) : kept;
  }),
  screenshot: procedure({}, () => mainBridgeClient.call(MAIN_CHANNELS.WINDOW_CAPTURE)),
  /** Names all procedures, or tells what one of them takes, be it one of the assistant's tools. */
  help: procedure({ tool: text.optional() }, ({ tool }) => {
    const { tools } = velkAiDescribe();
    if (tool !== undefined) {
      if (Object.hasOwn(procedures, tool))
        return { description: PROCEDURE_DESCRIPTIONS[tool], input: procedures[tool]!.describeInput() };
      // The prefix may be left off here: “get_guide” and “tool.get_guide” find the same tool.
      const known = tools.find(({ name }) => name === tool.replace(TOOL_PREFIX, ""));
      if (!known) throw new Error(`There is no procedure "${tool}". “help” lists them.`);
      return { description: known.description, input: known.inputSchema };
    }
    const told = Object.keys(procedures).map((name) => [name, PROCEDURE_DESCRIPTIONS[name]]);
    return {
      procedures: Object.fromEntries(told),
      tools: tools.map(({ name }) => `${TOOL_PREFIX}${name}`),
      more: "“help NAME” tells what one of them does and takes; tool.get_guide tells how things are done here.",
    };
  }),
};

/**
 * With equal names the later spread wins. Help stands above this table but reads it only when
 * called, when it has long been filled.
 */
const procedures: Record<string, Procedure> = {
  ...pageProcedures,
  ...projectProcedures,
  ...assetProcedures,
  ...folderProcedures,
  ...mediaProcedures,
  ...generationProcedures,
  ...nodeProcedures,
};

const TOOL_PREFIX = "tool.";

const parsed = (told: string): unknown => {
  try {
    return JSON.parse(told);
  } catch {
    return told;
  }
};

/** A shell can't tell the text "2026" from a number, nor one value from a list of one. */
function meantInput(name: string, input: object): object {
  // An unknown tool has no fields here, so its input passes unchanged and the call itself has to
  // answer for the name.
  const fields = velkAiDescribe().tools.find((tool) => tool.name === name)?.inputSchema.properties ?? {};
  const meant = (key: string, value: unknown) => {
    const type = fields[key]?.type;
    // For a field of type array, “a” becomes ["a"]; for one of type string, 2026 becomes "2026".
    if (type === "array" && !Array.isArray(value)) return [value];
    return type === "string" && typeof value !== "string" ? String(value) : value;
  };
  return Object.fromEntries(Object.entries(input).map(([key, value]) => [key, meant(key, value)]));
}

/** Whatever an assistant can do in the open project, the command line can, too. */
async function callTool(name: string, input: unknown): Promise<unknown> {
  // Object() makes an empty object of a missing input, which Object.entries would throw on.
  const { content, isError } = await velkAiCallTool(await openWorld(), name, meantInput(name, Object(input)));
  const told = content.map((part) => (part.type === "text" ? parsed(part.text) : { base64: part.data }));
  if (isError) throw new Error(told.filter((part) => typeof part === "string").join(" "));
  // A single part comes bare; none or several come as a list.
  return told.length === 1 ? told[0] : told;
}

/** The procedure of a path. */
export const cliCallerFor: CliCaller = (path) => {
  if (path.startsWith(TOOL_PREFIX)) return (input) => callTool(path.slice(TOOL_PREFIX.length), input);
  return Object.hasOwn(procedures, path) ? procedures[path] : undefined;
};
