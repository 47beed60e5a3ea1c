import { type AgentEnv, runOnce } from "../environment/environment";
import { listOf } from "../protocol/texts";

const LIMIT_MS = 8000;
const IGNORE_SETTINGS = "--ignore-user-config";
/** Names that a setting on the command line can hold without quotes. */
const BARE_KEY = /^[A-Za-z0-9_-]+$/;

/** Settings that leave out each tool server of the person's own but ours; null where they can't be told. */
export function disableServersArgs(out: string): string[] | null {
  let servers: unknown;
  try {
    servers = JSON.parse(out.slice(out.indexOf("[")));
  } catch {
    return null;
  }
  if (!Array.isArray(servers)) return null;
  return listOf(servers).flatMap(({ name }) => {
    if (typeof name !== "string" || name === "velk") return [];
    return ["-c", `mcp_servers.${BARE_KEY.test(name) ? name : JSON.stringify(name)}.enabled=false`];
  });
}

const lockdownCache = new Map<string, Promise<boolean | null>>();

/** Whether this version can leave all of the person's settings out; null where it doesn't say. */
async function knowsToIgnore(path: string, env: AgentEnv): Promise<boolean | null> {
  const help = await runOnce(path, ["exec", "--help"], env, LIMIT_MS);
  if (help?.out.includes(IGNORE_SETTINGS)) return true;
  return help?.code === 0 ? false : null;
}

async function findLockdown(path: string, env: AgentEnv): Promise<string[] | null> {
  const known = lockdownCache.get(path) ?? knowsToIgnore(path, env);
  lockdownCache.set(path, known);
  const canIgnore = await known;
  // An agent that was too slow to answer is asked again at the next turn.
  if (canIgnore === null) lockdownCache.delete(path);
  if (canIgnore !== false) return canIgnore && [IGNORE_SETTINGS];
  // The person may have added one since the last turn.
  const servers = await runOnce(path, ["mcp", "list", "--json"], env, LIMIT_MS);
  return servers?.code === 0 ? disableServersArgs(servers.out) : null;
}

/**
 * Keeps the person's own tools out of the chat, by the means that their version of the agent has. There nothing is asked
 * before it runs, so without these means there is no turn.
 */
export async function codexLockdown(path: string, env: AgentEnv): Promise<string[]> {
  const args = await findLockdown(path, env);
  if (args) return args;
  throw new Error(
    "Codex didn’t say how to leave your other tools out of this chat. Try again, or update Codex.",
  );
}
