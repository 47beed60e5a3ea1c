/*
 * Builds the command line that an assistant's settings hold, adding the flag after the
 * application's own arguments.
 */
import { join } from "node:path";
import type { McpCommand } from "@contracts/ai-link";
import { DESKTOP_CHANNEL } from "../../brand";
import type { Facts } from "../../ground";
import { MCP_FLAG } from "../helper-mode/helper-mode";
import { AI_LINK_FILE } from "./link-server";

/** Starts the program through which assistants reach the open project. */
export function mcpCommand({ command, homeFolder }: Pick<Facts, "command" | "homeFolder">): McpCommand {
  const [program = "", ...args] = command;
  // Only staging names its link file in the environment; otherwise `env` stays empty.
  const env: McpCommand["env"] =
    DESKTOP_CHANNEL === "staging" ? { VELK_LINK_FILE: join(homeFolder, AI_LINK_FILE) } : {};
  return { command: program, args: [...args, MCP_FLAG], env };
}
