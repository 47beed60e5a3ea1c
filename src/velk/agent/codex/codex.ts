/*
 * Finds out whether the `codex` command can be used here and runs single turns with it. `probe`
 * looks for the binary, its version, its sign-in and its models, and stops early when there is no
 * binary or no sign-in. `run` hands `prepare` and `codexReader` to `runTurn`; `prepare` settles
 * the lockdown, writes the pictures to disk and builds the arguments from both. The prompt travels
 * as the turn's input, not among the arguments.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { HARNESS_LABELS, type HarnessRecord } from "@contracts/agent";
import { parseVersion, resolveBinary, runOnce } from "../environment/environment";
import type { Harness, HarnessRunOptions } from "../protocol/harness";
import { type AgentStart, runTurn } from "../protocol/turn";
import { codexLockdown } from "./lockdown";
import { codexModels, listCodexModels, MODELS } from "./models";
import { codexReader } from "./reader";

const SIGN_IN = "Sign in to Codex from the Chat tab, then try again";
const STATUS_LIMIT_MS = 8000;
const AUTH_FAILURE = /login|log in|unauthori|auth/i;
/** Begins the names of folders in which a turn's pictures lie. */
const PICTURES = "refs-";

/** A setting's value on the command line: the agent reads JSON's strings and lists as its own. */
const toml = (value: string | readonly string[]) => JSON.stringify(value);

/** One turn with Velk's tools and nothing else: no shell, no files, no web, no apps of the person's account. */
export function codexArgs(
  options: Pick<HarnessRunOptions, "resume" | "mcp" | "instructions" | "model" | "cwd">,
  lockdown: readonly string[],
  pictures: readonly string[],
): string[] {
  const { resume, mcp, instructions, model, cwd } = options;
  // Each entry becomes the value of its own `-c`. Texts pass through `toml`, so quotes and line
  // breaks in the instructions stay within one value: `never` is sent as `"never"`, quotes
  // included.
  const settings = [
    "features.apps=false",
    "features.plugins=false",
    `mcp_servers.velk.command=${toml(mcp.command)}`,
    `mcp_servers.velk.args=${toml(mcp.args)}`,
    `approval_policy=${toml("never")}`,
    `sandbox_mode=${toml("read-only")}`,
    // A read-only sandbox alone would still let it read the person's files.
    "features.shell_tool=false",
    "features.view_image=false",
    `web_search=${toml("disabled")}`,
    `developer_instructions=${toml(instructions)}`,
    ...Object.entries(mcp.env).map(([name, value]) => `mcp_servers.velk.env.${name}=${toml(value)}`),
  ];
  // A resumed session is named right after `exec` and gets no `-C`; a new one is given its folder.
  // The model "default" stands for no choice, so no `-m` is sent for it. The closing `-` makes the
  // agent read the prompt from its standard input.
  return [
    "exec",
    ...(resume ? ["resume", resume] : []),
    ...["--json", "--skip-git-repo-check"],
    ...lockdown,
    ...settings.flatMap((setting) => ["-c", setting]),
    ...(resume ? [] : ["-C", cwd]),
    ...(model && model !== "default" ? ["-m", model] : []),
    ...pictures.flatMap((path) => ["--image", path]),
    "-",
  ];
}

/** The prompt with a word on each picture, and the pictures in that order. */
export function codexReferences({ prompt, references }: Pick<HarnessRunOptions, "prompt" | "references">) {
  if (!references.length) return { prompt, pictures: [] };
  let count = 0;
  const lines = references.map(({ label, images }) => {
    // Numbers run on across references: one with a single picture and then one with three give
    // "Image 1" and "Images 2–4". They match the order of `pictures` below, which is also the
    // order of the `--image` arguments.
    const first = count + 1;
    count += images.length;
    return images.length === 1 ? `Image ${first}: ${label}` : `Images ${first}–${count}: ${label}`;
  });
  return {
    prompt: `${prompt}\n\nThe attached images, in order:\n${lines.join("\n")}`,
    pictures: references.flatMap(({ images }) => images),
  };
}

/**
 * The lockdown comes first because it may throw, and at that point there is no folder to remove
 * yet.
 */
async function prepare(path: string, options: HarnessRunOptions): Promise<AgentStart> {
  const lockdown = await codexLockdown(path, options.env);
  const { prompt, pictures } = codexReferences(options);
  if (!pictures.length || options.signal.aborted) {
    return { args: codexArgs(options, lockdown, []), input: prompt };
  }
  // `mkdtemp` adds random characters to the prefix, so two turns in the same `cwd` don't share a
  // folder.
  const folder = await mkdtemp(join(options.cwd, PICTURES));
  const cleanUp = () => rm(folder, { recursive: true, force: true });
  try {
    const paths: string[] = [];
    for (const [index, { mediaType, data }] of pictures.entries()) {
      // The first picture becomes `01.png` if it is a PNG; every other media type gets `jpg`.
      const name = `${String(index + 1).padStart(2, "0")}.${mediaType === "image/png" ? "png" : "jpg"}`;
      paths.push(join(folder, name));
      await writeFile(paths.at(-1)!, data, "base64");
    }
    return { args: codexArgs(options, lockdown, paths), input: prompt, cleanUp };
  } catch (error) {
    // The caller receives `cleanUp` only with a successful return, so a failed write has to remove
    // the folder here.
    await cleanUp();
    throw error;
  }
}

export const CodexHarness: Harness = {
  id: "codex",
  async probe(env): Promise<HarnessRecord> {
    const about = { id: "codex", label: HARNESS_LABELS.codex, models: [] } as const;
    const path = resolveBinary("codex", env);
    if (!path)
      return { ...about, models: [], status: "not-installed", detail: "Install Codex from the Chat tab" };
    const version = parseVersion((await runOnce(path, ["--version"], env))?.out);
    const status = await runOnce(path, ["login", "status"], env, STATUS_LIMIT_MS);
    // Output that says "not logged in" counts even when the exit code is 0. A command ended by a
    // signal has the code null and so counts as signed out too.
    if (status && (status.code !== 0 || /not logged in/i.test(status.out))) {
      return { ...about, models: [], status: "signed-out", detail: SIGN_IN, version };
    }
    // No answer and an empty list end alike: `MODELS` then supplies the single default entry.
    const { models, defaultModel } = codexModels((await listCodexModels(path, env)) ?? []);
    return { ...about, status: "ready", version, ...(models.length ? { models, defaultModel } : MODELS) };
  },
  run: (options) =>
    runTurn(
      {
        id: "codex",
        signIn: SIGN_IN,
        isAuthFailure: (failure) => AUTH_FAILURE.test(failure),
        prepare,
        reader: codexReader,
      },
      options,
    ),
};
