import { copyFile, mkdir, readFile, realpath, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { AiLinkInstallAnswer, McpCommand } from "@contracts/ai-link";
import { isRecord } from "@contracts/values";
import type { Facts } from "../../ground";
import { replaceFile } from "./replace-file";

type Config = Record<string, unknown> & { mcpServers?: Record<string, unknown> };

/** Where Claude Desktop looks, which is not where this application may have been told to keep its data. */
export function claudeConfigPath({ platform, homeFolder }: Pick<Facts, "platform" | "homeFolder">): string {
  const folders: Partial<Record<NodeJS.Platform, string>> = {
    darwin: join(homeFolder, "Library", "Application Support"),
    win32: process.env.APPDATA || join(homeFolder, "AppData", "Roaming"),
  };
  return join(folders[platform] ?? join(homeFolder, ".config"), "Claude", "claude_desktop_config.json");
}

/** Null without a file. Throws for what Claude can't have written. */
async function readConfig(path: string): Promise<Config | null> {
  const text = await readFile(path, "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
  if (text === null) return null;
  const config: unknown = JSON.parse(text.trim() || "{}");
  if (!isRecord(config)) throw new Error("The file holds no settings.");
  if (config.mcpServers !== undefined && !isRecord(config.mcpServers)) {
    throw new Error("The file's list of MCP servers can't be read.");
  }
  return config;
}

export const isInClaudeDesktop = (path: string, name: string): Promise<boolean> =>
  readConfig(path).then(
    (config) => !!config?.mcpServers?.[name],
    () => false,
  );

/** Adds the server to Claude Desktop's settings, which stand beside them as they were before. */
export async function addToClaudeDesktop(
  path: string,
  name: string,
  server: McpCommand,
): Promise<AiLinkInstallAnswer> {
  try {
    // Some people keep their settings elsewhere and leave a link.
    const file = await realpath(path).catch(() => path);
    const before = await readConfig(file);
    if (before) await copyFile(file, `${path}.before-velk`);
    else await mkdir(dirname(file), { recursive: true });
    const config = { ...before, mcpServers: { ...before?.mcpServers, [name]: server } };
    const mode = before ? (await stat(file)).mode & 0o777 : undefined;
    await replaceFile(file, JSON.stringify(config, null, 2), mode);
    return { ok: true, path };
  } catch (error) {
    return { ok: false, path, error: (error as Error).message };
  }
}
