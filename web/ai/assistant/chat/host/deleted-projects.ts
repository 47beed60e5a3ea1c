import type { AgentCall } from "@contracts/agent";
import { MAIN_CHANNELS } from "@contracts/channels";
import { onProjectDeleted } from "@document/store";
import { mainBridgeClient } from "@ground/desktop";

/** From now on the chats of a project that is deleted here go with it. */
export function deleteChatsWithProjects(): void {
  onProjectDeleted((projectId) => {
    const request: AgentCall<"chats.deleteAll"> = { method: "chats.deleteAll", params: { projectId } };
    mainBridgeClient
      .call(MAIN_CHANNELS.AI_AGENT_CALL, request)
      .catch((error) => console.warn("[velk/chat] the chats of a deleted project stay", error));
  });
}
