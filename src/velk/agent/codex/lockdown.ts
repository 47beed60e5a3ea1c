import { type AgentEnv, runOnce } from "../environment/environment";
import { listOf } from "../protocol/texts";

const LIMIT_MS = 8000;
const IGNORE_SETTINGS = "--ignore-user-config";
/** Names that a setting on the command line can hold without quotes. */
const BARE_KEY = /^[A-Za-z0-9_-]+$/;

/** Settings that leave out each tool server of the person's own but ours. */
export function disableServersArgs(out: string): string[] {
  const start = out.indexOf("[");
  let servers: unknown;
  try {
    servers = start < 0 ? [] : JSON.parse(out.slice(start));
  } catch {
    return [];
  }
  return listOf(servers).flatMap(({ name }) =>
    typeof name === "string" && name !== "velk" && BARE_KEY.test(name)
      ? ["-c", `mcp_servers.${name}.enabled=false`]
      : [],
  );
}

async function findLockdown(path: string, env: AgentEnv): Promise<string[] | null> {
  const help = await runOnce(path, ["exec", "--help"], env, LIMIT_MS);
  if (help?.out.includes(IGNORE_SETTINGS)) return [IGNORE_SETTINGS];
  const servers = await runOnce(path, ["mcp", "list", "--json"], env, LIMIT_MS);
  return help?.code === 0 && servers?.code === 0 ? disableServersArgs(servers.out) : null;
}

const lockdownCache = new Map<string, Promise<string[] | null>>();

/** Keeps the person's own tools out of the chat, by the means that their version of the agent has. */
export async function codexLockdown(path: string, env: AgentEnv): Promise<string[]> {
  const found = lockdownCache.get(path) ?? findLockdown(path, env);
  lockdownCache.set(path, found);
  const args = await found;
  // An agent that was too slow to answer is asked again at the next turn.
  if (!args) lockdownCache.delete(path);
  return args ?? [];
}
