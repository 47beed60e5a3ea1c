/*
 * Finds out which models Claude Code offers and shapes them into the picker's list. The agent is
 * asked over its JSON stream, and the rows it returns are then stripped of duplicates, sorted by
 * family and age, labelled, and searched for a default. Sorting comes before the search for the
 * newest, which relies on the first row of a family being its newest.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { HarnessRecord, ModelEntry } from "@contracts/agent";
import { askProgram } from "../environment/ask-program";
import type { AgentEnv } from "../environment/environment";
import { fieldsOf, textOr } from "../protocol/texts";

/** For an agent that doesn't say which it has. */
export const MODELS: Pick<HarnessRecord, "models" | "defaultModel"> = {
  models: [
    { id: "opus", label: "Opus" },
    { id: "fable", label: "Fable" },
    { id: "sonnet", label: "Sonnet" },
    { id: "haiku", label: "Haiku" },
  ],
  defaultModel: "opus",
};

/** In the order of the picker. */
const FAMILIES = ["opus", "fable", "sonnet", "haiku"];
/**
 * "claude-opus-4-1-20250805" gives opus, 4 and 1. The minor number has at most two digits, so in
 * "claude-opus-4-20250805" the long suffix is not taken for one.
 */
const MODEL_ID = /^claude-([a-z]+)-(\d+)(?:-(\d{1,2}))?(?:-\d{8})?$/i;

const LIST_LIMIT_MS = 15_000;
/**
 * Sent with the request and compared in the reply, to tell the answer from other messages.
 */
const REQUEST = "velk-models";

/** A model as the agent lists it. */
export interface ModelRow {
  /** What it is asked for by. */
  value: string;
  resolvedModel?: string;
  displayName?: string;
}

interface Family {
  name: string;
  major: number;
  minor: number;
}

const modelOf = (row: ModelRow) => row.resolvedModel || row.value;

export function modelFamily(row: ModelRow): Family | null {
  // Cuts off a suffix such as "[1m]", which the pattern would not accept.
  const match = MODEL_ID.exec(modelOf(row).replace(/\[.*$/, ""));
  if (!match) return null;
  const [, name = "", major, minor] = match;
  return { name: name.toLowerCase(), major: Number(major), minor: Number(minor ?? 0) };
}

export function claudeModelLabel(row: ModelRow): string {
  const family = modelFamily(row);
  if (!family) return row.displayName || row.value;
  const { name, major, minor } = family;
  // The pattern demands at least one letter, so the name has a first character. A minor of 0 is
  // left out: "Opus 4", but "Opus 4.1".
  return `${name[0]!.toUpperCase()}${name.slice(1)} ${major}${minor ? `.${minor}` : ""}`;
}

/** The picker's list: families in order, the newest of each first. */
export function claudeModels(rows: readonly ModelRow[]): Pick<HarnessRecord, "models" | "defaultModel"> {
  const defaultRow = rows.find(({ value }) => value === "default");
  const isSame = (a: ModelRow, b: ModelRow) => modelOf(a) === modelOf(b);
  // "default" says less than the name of the model that it stands for.
  const named = rows.filter(
    (row) => row !== defaultRow || !rows.some((other) => other !== row && isSame(other, row)),
  );
  // Of rows that stand for the same model, the first is kept.
  const listed = named
    .filter((row, index) => named.findIndex((other) => isSame(other, row)) === index)
    .map((row) => ({ row, family: modelFamily(row) }));
  // Families outside the fixed list follow it in the order they turn up. Repeated names do no
  // harm, as indexOf finds the first.
  const order = [...FAMILIES, ...listed.flatMap(({ family }) => family?.name ?? [])];
  const place = (family: Family | null) => (family ? order.indexOf(family.name) : order.length);
  // Negative, so that higher versions sort first: 4.1 gives -401 and 4 gives -400. With two digits
  // at most, a minor never reaches the next major.
  const age = (family: Family | null) => (family ? -(family.major * 100 + family.minor) : 0);
  listed.sort((a, b) => place(a.family) - place(b.family) || age(a.family) - age(b.family));

  // Rows without a family all stay in, so they are never marked as older.
  const newest = listed.filter(
    ({ family }, index) =>
      !family || listed.findIndex((other) => other.family?.name === family.name) === index,
  );
  const defaultFamily = defaultRow && modelFamily(defaultRow)?.name;
  // If the default is Sonnet 4 and Sonnet 4.5 is listed too, the first search fails, because
  // Sonnet 4 is not among the newest, and the second picks Sonnet 4.5. Without a match the first
  // row is taken.
  const chosen =
    newest.find(({ row }) => defaultRow && isSame(row, defaultRow)) ??
    newest.find(({ family }) => family && family.name === defaultFamily) ??
    newest[0];
  return {
    models: listed.map((entry): ModelEntry => {
      const { row } = entry;
      return { id: row.value, label: claudeModelLabel(row), ...(!newest.includes(entry) && { older: true }) };
    }),
    defaultModel: chosen?.row.value,
  };
}

/** Asks the agent, in a folder where it finds nothing. */
export async function listClaudeModels(
  path: string,
  { env }: AgentEnv,
  limitMs: number = LIST_LIMIT_MS,
): Promise<ModelRow[] | undefined> {
  const cwd = await mkdtemp(join(tmpdir(), "velk-probe-"));
  const request = { type: "control_request", request_id: REQUEST, request: { subtype: "initialize" } };
  const streams = ["--input-format", "stream-json", "--output-format", "stream-json", "--verbose"];
  try {
    const rows = await askProgram(path, ["-p", ...streams, "--tools", "", "--strict-mcp-config"], {
      env: { ...env, CLAUDE_CODE_AUTO_CONNECT_IDE: "0" },
      cwd,
      questions: [request],
      limitMs,
      answerIn(message) {
        const response = fieldsOf(message.response);
        const isAnswer = message.type === "control_response" && response.request_id === REQUEST;
        // Null for an answer that names no models, undefined for a message that isn't the answer.
        return isAnswer ? (fieldsOf(response.response).models ?? null) : undefined;
      },
    });
    return rows?.flatMap(({ value, resolvedModel, displayName }) =>
      typeof value === "string"
        ? { value, resolvedModel: textOr(resolvedModel), displayName: textOr(displayName) }
        : [],
    );
  } finally {
    // Runs after failures too. An error in removing the folder is swallowed, so it can't replace
    // the result.
    await rm(cwd, { recursive: true, force: true }).catch(() => {});
  }
}
