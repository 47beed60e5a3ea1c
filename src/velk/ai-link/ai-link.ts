/*
 * Joins one local link server to the channels that pages use. Registering starts the server at
 * once and hands its closing to `life`. Pages then offer their project and send back answers, and
 * both go to that same server. The setup and install channels work on Claude Desktop's settings
 * file instead and don't need the server to be listening.
 */
import { join } from "node:path";
import type { AiLinkSetupInfo, McpCommand } from "@contracts/ai-link";
import { MAIN_CHANNELS } from "@contracts/channels";
import { DESKTOP_CHANNEL } from "../../brand";
import type { Facts, Ground } from "../../ground";
import type { MainBridge } from "../../main/main-bridge";
import { recordOf, textOf } from "../../main/request-data";
import { MCP_FLAG } from "../helper-mode/helper-mode";
import { addToClaudeDesktop, claudeConfigPath, isInClaudeDesktop } from "./claude-config";
import { AI_LINK_FILE, AiLinkServer } from "./link-server";

const STAGING = DESKTOP_CHANNEL === "staging";
/** What assistants call this application. */
const AI_LINK_SERVER_NAME = STAGING ? "velk-staging" : "velk";

/** Starts the program through which assistants reach the open project. */
export function mcpCommand({ command, homeFolder }: Pick<Facts, "command" | "homeFolder">): McpCommand {
  // With `["app", "main.js"]` the program is `app` and the arguments are `main.js` and then the
  // flag. An empty command gives an empty program name.
  const [program = "", ...args] = command;
  const env: McpCommand["env"] = STAGING ? { VELK_LINK_FILE: join(homeFolder, AI_LINK_FILE) } : {};
  return { command: program, args: [...args, MCP_FLAG], env };
}

/**
 * Lets assistants work in the projects of tabs that offer them; the application's own chat only while `isAnswering`
 * holds for the project.
 */
export function registerAiLinkHandlers(
  bridge: MainBridge,
  { facts, life }: Pick<Ground, "facts" | "life">,
  isAnswering: (projectId: unknown) => boolean = () => true,
) {
  const linkFile = join(facts.homeFolder, AI_LINK_FILE);
  const server = new AiLinkServer(bridge, linkFile, isAnswering);
  void server.start();
  life.onEnding(() => server.close());

  const configPath = claudeConfigPath(facts);
  const C = MAIN_CHANNELS;
  bridge.handle(C.AI_LINK_ATTACH, (data, { view }) => {
    // Only a real `true` counts: `"true"` or `1` in `on` takes the tab's offer back.
    const request = recordOf(data);
    server.attach(view, request.on === true, textOf(request, "projectId"), request.onlyChat === true);
  });
  bridge.handle(C.AI_LINK_REPLY, (data, { view }) => {
    // The id is read as text, and an empty error becomes undefined, so the waiting call is then
    // answered with `result`.
    const { result, error, ...reply } = recordOf(data);
    server.reply(view, { id: textOf(reply, "id"), result, error: error ? String(error) : undefined });
  });
  bridge.handle(
    C.AI_LINK_SETUP,
    async (): Promise<AiLinkSetupInfo> => ({
      mcp: mcpCommand(facts),
      serverName: AI_LINK_SERVER_NAME,
      claudeConfigPath: configPath,
      claudeInstalled: await isInClaudeDesktop(configPath, AI_LINK_SERVER_NAME),
    }),
  );
  bridge.handle(C.AI_LINK_INSTALL_CLAUDE, () =>
    addToClaudeDesktop(configPath, AI_LINK_SERVER_NAME, mcpCommand(facts)),
  );
}
