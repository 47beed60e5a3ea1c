/*
 * Builds the assistants' link as an area: a server that is made here but listens only once `start`
 * runs, and handlers that feed it. Attaching and replying share that one server, while setup and
 * install use the settings path worked out once at the top.
 */
import { join } from "node:path";
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { DESKTOP_CHANNEL } from "../../brand";
import { recordOf, textOf } from "../../request-data";
import type { DesktopApp, DesktopArea } from "../area";
import { addToClaudeDesktop, claudeConfigPath, isInClaudeDesktop } from "./claude-config";
import { AI_LINK_FILE, AiLinkServer } from "./link-server";
import { mcpCommand } from "./mcp-command";

/** What assistants call this application. */
const AI_LINK_SERVER_NAME = DESKTOP_CHANNEL === "staging" ? "velk-staging" : "velk";

/**
 * Lets assistants work in the projects of tabs that offer them; the application's own chat only while `isAnswering`
 * holds for the project.
 */
export function aiLinkArea(
  { bridge, ground: { facts } }: Pick<DesktopApp, "bridge" | "ground">,
  isAnswering: (projectId: unknown, turnKey: unknown) => boolean,
): DesktopArea {
  const server = new AiLinkServer(bridge, join(facts.homeFolder, AI_LINK_FILE), isAnswering);
  const configPath = claudeConfigPath(facts);
  return {
    // The promise is dropped on purpose: the server logs its own failures, and nothing here waits
    // for it to listen.
    start: () => void server.start(),
    end: () => server.close(),
    handlers: {
      [C.AI_LINK_ATTACH](data, { view }) {
        const request = recordOf(data);
        // Attaching again replaces the tab's earlier offer and puts it last, so it becomes the
        // first choice for calls that name no project.
        server.attach(view, request.on === true, textOf(request, "projectId"), request.onlyChat === true);
      },
      [C.AI_LINK_REPLY](data, { view }) {
        const { result, error, ...reply } = recordOf(data);
        // The server takes the reply only from the page that was given the call; an unknown id or
        // another page is ignored.
        server.reply(view, { id: textOf(reply, "id"), result, error: error ? String(error) : undefined });
      },
      [C.AI_LINK_SETUP]: async () => ({
        mcp: mcpCommand(facts),
        serverName: AI_LINK_SERVER_NAME,
        claudeConfigPath: configPath,
        claudeInstalled: await isInClaudeDesktop(configPath, AI_LINK_SERVER_NAME),
      }),
      [C.AI_LINK_INSTALL_CLAUDE]: () =>
        addToClaudeDesktop(configPath, AI_LINK_SERVER_NAME, mcpCommand(facts)),
    },
  };
}
