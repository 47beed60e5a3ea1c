/*
 * Runs Claude Code as one of the chat's agents. Probing goes from finding the program, through its
 * version and sign-in state, to its models, and stops early where one of the first steps rules the
 * agent out. A turn is handed to the shared turn runner together with arguments, environment,
 * input and a reader for the output. Arguments and input are built apart but must agree on the
 * input format.
 */
import { HARNESS_LABELS, type HarnessRecord } from "@contracts/agent";
import { parseVersion, resolveBinary, runOnce } from "../environment/environment";
import type { Harness, HarnessRunOptions } from "../protocol/harness";
import { runTurn } from "../protocol/turn";
import { VELK_HELPER_AGENTS } from "./helpers";
import { claudeModels, listClaudeModels, MODELS } from "./models";
import { claudeReader } from "./reader";

const SIGN_IN = "Sign in to Claude Code from the Chat tab, then try again";
const STATUS_LIMIT_MS = 8000;

/**
 * Matched anywhere in the message and in either letter case, so "Please log in first" counts.
 */
const AUTH_FAILURE =
  /not logged in|not signed in|login|log in|unauthori[sz]ed|authenticat|invalid api key|oauth/i;

export const isAuthFailure = (failure: string): boolean => AUTH_FAILURE.test(failure);

/** Undefined for an agent that doesn't say it. */
export function parseAuthStatus(out: string): boolean | undefined {
  // Searches the text instead of parsing it, so other output around the JSON does no harm.
  const word = /"loggedIn"\s*:\s*(true|false)/.exec(out)?.[1];
  return word === undefined ? undefined : word === "true";
}

/** One turn with Velk's tools and nothing else: no files, no shell, no tools of the person's own settings. */
export function claudeArgs(options: HarnessRunOptions): string[] {
  const { mcp, instructions, resume, newSessionId, model, references } = options;
  return [
    "-p",
    ...["--output-format", "stream-json", "--verbose", "--include-partial-messages"],
    ...["--mcp-config", JSON.stringify({ mcpServers: { velk: { type: "stdio", ...mcp } } })],
    "--strict-mcp-config",
    ...["--tools", "Task"],
    ...["--allowedTools", "mcp__velk,Task"],
    ...["--agents", JSON.stringify(VELK_HELPER_AGENTS)],
    ...["--permission-mode", "dontAsk"],
    ...["--append-system-prompt", instructions],
    ...(resume ? ["--resume", resume] : ["--session-id", newSessionId]),
    ...(model && model !== "default" ? ["--model", model] : []),
    ...(references.length ? ["--input-format", "stream-json"] : []),
  ];
}

/** The prompt, or one line of JSON where pictures come along. */
export function claudeInput({
  prompt,
  references,
}: Pick<HarnessRunOptions, "prompt" | "references">): string {
  // The same test as for --input-format in claudeArgs. If the two differed, the agent would get
  // JSON where it expects plain text, or the reverse.
  if (!references.length) return prompt;
  const text = (text: string) => ({ type: "text", text });
  // A reference "Clip" with a picture at 1.26 gives the prompt, "Clip", "(1.3 s)" and the picture,
  // in that order. A time of 0 is still written, since only undefined means no time.
  const content = [
    text(prompt),
    ...references.flatMap(({ label, images }) => [
      text(label),
      ...images.flatMap(({ at, mediaType, data }) => [
        ...(at === undefined ? [] : [text(`(${Math.round(at * 10) / 10} s)`)]),
        { type: "image", source: { type: "base64", media_type: mediaType, data } },
      ]),
    ]),
  ];
  // The line break ends the message, as the stream format takes one JSON value per line.
  return `${JSON.stringify({ type: "user", message: { role: "user", content } })}\n`;
}

export const ClaudeHarness: Harness = {
  id: "claude",
  async probe(env): Promise<HarnessRecord> {
    const about = { id: "claude", label: HARNESS_LABELS.claude, models: [] } as const;
    const path = resolveBinary("claude", env);
    if (!path)
      return {
        ...about,
        models: [],
        status: "not-installed",
        detail: "Install Claude Code from the Chat tab",
      };
    const version = parseVersion((await runOnce(path, ["--version"], env))?.out);
    const status = await runOnce(path, ["auth", "status"], env, STATUS_LIMIT_MS);
    // Only a plain "false" counts as signed out. Where the command gives no result or says nothing
    // about it, the agent is reported as ready, and a turn can still fail with a sign-in message.
    if (status && parseAuthStatus(status.out) === false) {
      return { ...about, models: [], status: "signed-out", detail: SIGN_IN, version };
    }
    // No answer and an empty answer are treated alike: both fall back to the fixed list.
    const { models, defaultModel } = claudeModels((await listClaudeModels(path, env)) ?? []);
    return { ...about, status: "ready", version, ...(models.length ? { models, defaultModel } : MODELS) };
  },
  run: (options) =>
    runTurn(
      {
        id: "claude",
        signIn: SIGN_IN,
        isAuthFailure,
        prepare: async () => ({
          args: claudeArgs(options),
          env: { CLAUDE_CODE_AUTO_CONNECT_IDE: "0", ENABLE_CLAUDEAI_MCP_SERVERS: "false" },
          input: claudeInput(options),
        }),
        reader: claudeReader,
      },
      options,
    ),
};
