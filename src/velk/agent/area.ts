/*
 * Connects pages to the agent host in both directions. A call from a page first enters that page
 * in a set of listeners and then goes to the host. Whatever the host pushes is sent to each page
 * in the set, until the page watch takes the page out again.
 */
import { join } from "node:path";
import type { AgentPush } from "@contracts/agent";
import { MAIN_CHANNELS } from "@contracts/channels";
import type { PageView } from "../../ground";
import type { Handlers } from "../../main/main-bridge";
import { recordOf, textOf } from "../../request-data";
import { mcpCommand } from "../ai-link/mcp-command";
import type { DesktopApp } from "../area";
import { watchPages } from "../pages";
import { AgentHost } from "./host/host";

/** Lets pages chat with the coding agents that the person has installed. */
export function agentArea({ bridge, ground: { facts, life } }: Pick<DesktopApp, "bridge" | "ground">) {
  const listening = new Set<PageView>();
  const host = new AgentHost({
    dataDir: join(facts.dataFolder, "agent"),
    // A function, so the command is worked out when the host asks for it.
    mcp: () => mcpCommand(facts),
    push(message: AgentPush) {
      for (const page of listening) bridge.emit(page, MAIN_CHANNELS.AI_AGENT_PUSH, message);
    },
  });
  // At once: pages that are about to close want no more changes.
  life.onAskedToQuit(() => host.stopAll());
  const watch = watchPages<PageView>((view) => listening.delete(view));
  const handlers: Handlers = {
    [MAIN_CHANNELS.AI_AGENT_CALL](data, { view }) {
      const request = recordOf(data);
      // Added before the host is called, so pushes that the call itself sets off already reach
      // this page. A second call changes nothing, as a set keeps one entry per page.
      listening.add(view);
      watch(view);
      return host.call(textOf(request, "method"), recordOf(request.params ?? {}));
    },
  };
  return { handlers, host };
}
