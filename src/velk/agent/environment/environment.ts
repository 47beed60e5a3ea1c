import { accessSync, constants, existsSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join, resolve } from "node:path";
import { type ProgramEnd, startProgram } from "./program";

/** The whole environment of a program that the agents' work needs. */
export interface AgentEnv {
  env: Record<string, string>;
}

/** A shell with a person's own settings may hang; what stands in them isn't ours to mend. */
const SHELL_LIMIT_MS = 5000;
const ONCE_LIMIT_MS = 10_000;
const DEFAULT_SHELL = "/bin/zsh";

/** Where agents install themselves, which people's search paths often leave out. */
const extraDirs = (home: string): string[] => [
  join(home, ".local", "bin"),
  join(home, ".claude", "local"),
  join(home, ".npm-global", "bin"),
  "/opt/homebrew/bin",
  "/usr/local/bin",
  join(home, ".bun", "bin"),
];

const foldersOf = (path: string | undefined) => (path ?? "").split(delimiter);

/** Without what is meant for this process only: an agent may run on the same runtime. */
export function stripHostVariables(env: NodeJS.ProcessEnv): Record<string, string> {
  const { NODE_OPTIONS: _options, NODE_CHANNEL_FD: _channel, ...rest } = env;
  return Object.fromEntries(
    Object.entries(rest).flatMap(([name, value]) => (value === undefined ? [] : [[name, value]])),
  );
}

/** The search path that the person's terminal has; an application started from a menu has another one. */
async function loginShellPath(): Promise<string | undefined> {
  if (process.platform === "win32") return undefined;
  const { SHELL } = process.env;
  const shell = SHELL && existsSync(SHELL) ? SHELL : DEFAULT_SHELL;
  const asked = await runOnce(
    shell,
    ["-ilc", "printf __S__; printenv PATH; printf __E__"],
    { env: stripHostVariables(process.env) },
    SHELL_LIMIT_MS,
  );
  return /__S__(.*?)__E__/s.exec(asked?.out ?? "")?.[1]?.trim();
}

async function buildEnv(): Promise<AgentEnv> {
  const env = stripHostVariables(process.env);
  const folders = [
    ...foldersOf(process.env.VELK_AGENT_PATH_PREFIX),
    ...foldersOf(await loginShellPath()),
    ...foldersOf(env.PATH),
    ...extraDirs(env.HOME || homedir()),
  ];
  env.PATH = [...new Set(folders.filter(Boolean))].join(delimiter);
  return { env };
}

let cached: Promise<AgentEnv> | null = null;

/** Read once: it takes a shell's whole start. */
export const agentEnv = (): Promise<AgentEnv> => (cached ??= buildEnv());

/** An installer may have added to the search path. */
export function resetAgentEnv(): void {
  cached = null;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** The path of an agent's command. */
export function resolveBinary(name: string, { env }: AgentEnv): string | undefined {
  const own = env.HOME && !process.env.VELK_AGENT_PATH_PREFIX ? [join(env.HOME, ".local", "bin")] : [];
  return [...own, ...foldersOf(env.PATH)]
    .filter(Boolean)
    .map((folder) => resolve(folder, name))
    .find(isProgram);
}

/** What a command prints, its errors last; undefined when there is no such command. */
export async function runOnce(
  path: string,
  args: readonly string[],
  { env }: AgentEnv,
  limitMs: number = ONCE_LIMIT_MS,
): Promise<{ code: ProgramEnd["code"]; out: string } | undefined> {
  let out = "";
  let errors = "";
  let limit: NodeJS.Timeout | undefined;
  try {
    const program = startProgram(path, args, {
      env,
      hear: (text) => void (out += text),
      hearError: (text) => void (errors += text),
    });
    program.tell("");
    limit = setTimeout(() => program.stop(), limitMs);
    const { code } = await program.ended;
    return { code, out: out + errors };
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? undefined : { code: null, out: "" };
  } finally {
    clearTimeout(limit);
  }
}

export const parseVersion = (text: string | undefined): string | undefined =>
  /\d+\.\d+\.\d+/.exec(text ?? "")?.[0];
