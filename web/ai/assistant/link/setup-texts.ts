import type { AiLinkSetupInfo } from "@contracts/ai-link";

/** A word as every shell takes it. */
const shellQuote = (word: string): string =>
  /^[\w@%+=:,./-]+$/.test(word) ? word : `"${word.replace(/["\\$`]/g, "\\$&")}"`;

/** Adds the server to Claude Code. */
export function claudeCodeCommand({ serverName, mcp }: AiLinkSetupInfo): string {
  const env = Object.entries(mcp.env).flatMap(([key, value]) => ["--env", `${key}=${value}`]);
  const words = ["claude", "mcp", "add", serverName, ...env, "--", mcp.command, ...mcp.args];
  return words.map(shellQuote).join(" ");
}

/** For the settings of other apps. */
export const mcpSettings = ({ serverName, mcp }: AiLinkSetupInfo): string =>
  JSON.stringify({ mcpServers: { [serverName]: mcp } }, null, 2);
