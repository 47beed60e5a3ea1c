/*
 * Asks the agent for its models and shapes them into the list that a person chooses from.
 * `listCodexModels` talks to `codex app-server` and evens out the fields of the rows;
 * `codexModels` then filters, orders and labels them without any input or output. `MODELS` is what
 * `probe` falls back to when no row is left.
 */
import type { HarnessRecord, ModelEntry } from "@contracts/agent";
import { askProgram } from "../environment/ask-program";
import type { AgentEnv } from "../environment/environment";
import { fieldsOf, textOr } from "../protocol/texts";

/** For an agent that doesn't say which it has. */
export const MODELS: Pick<HarnessRecord, "models" | "defaultModel"> = {
  models: [{ id: "default", label: "Default" }],
  defaultModel: "default",
};

const LIST_LIMIT_MS = 15_000;
const REQUEST = "velk-models";

/** A model as the agent lists it. */
export interface ModelRow {
  id?: string;
  displayName?: string;
  hidden?: boolean;
  /** The newer model that takes its place. */
  upgrade?: unknown;
  isDefault?: boolean;
}

export function codexModels(rows: readonly ModelRow[]): Pick<HarnessRecord, "models" | "defaultModel"> {
  const shown = rows.flatMap((row) => (row.id && !row.hidden ? { ...row, id: row.id } : []));
  const current = shown.filter(({ upgrade }) => !upgrade);
  // A hyphen between a digit and a letter becomes a space: `x-5-mini` is labelled `x-5 mini`,
  // where the first hyphen stays because a letter precedes it.
  const entry = ({ id, displayName, upgrade }: (typeof shown)[number]): ModelEntry => ({
    id,
    label: (displayName || id).replace(/(?<=\d)-(?=[a-z])/gi, " "),
    ...(upgrade ? { older: true } : {}),
  });
  // Replaced models go last, and the default is never one of them; it is undefined when every
  // shown model has an `upgrade`.
  return {
    models: [...current, ...shown.filter(({ upgrade }) => upgrade)].map(entry),
    defaultModel: (current.find(({ isDefault }) => isDefault) ?? current[0])?.id,
  };
}

export async function listCodexModels(
  path: string,
  { env }: AgentEnv,
  limitMs: number = LIST_LIMIT_MS,
): Promise<ModelRow[] | undefined> {
  const jsonrpc = "2.0";
  const clientInfo = { name: "velk", title: "Velk", version: "1" };
  const rows = await askProgram(path, ["app-server"], {
    env,
    questions: [
      { jsonrpc, id: "velk-init", method: "initialize", params: { clientInfo, capabilities: null } },
      { jsonrpc, method: "initialized" },
      { jsonrpc, id: REQUEST, method: "model/list", params: {} },
    ],
    limitMs,
    // Undefined means to go on listening. A reply to this request without `data` gives null
    // instead, which ends the wait at once rather than at the limit.
    answerIn: ({ id, result }) => (id === REQUEST ? (fieldsOf(result).data ?? null) : undefined),
  });
  return rows?.map(({ id, displayName, hidden, upgrade, isDefault }) => ({
    id: textOr(id),
    displayName: textOr(displayName),
    hidden: !!hidden,
    upgrade,
    isDefault: !!isDefault,
  }));
}
