import { onCleanup } from "solid-js";
import { connectChatHost, isAssistantReady } from "../host/chat-host";
import { isSetupRunning } from "../setup/agents";
import { setConnectionError } from "./conversation";

const RETRY_MS = 5000;

/**
 * Brings the agents and a project's chats onto the page, and tries again until it has them or the calling component is
 * gone. Answers a function that looks for the agents anew.
 */
export function useChatConnection(projectId: string): (refresh?: boolean) => Promise<void> {
  let retry: ReturnType<typeof setTimeout> | undefined;
  let isGone = false;
  async function connect(refresh = false) {
    clearTimeout(retry);
    try {
      await connectChatHost(projectId, refresh);
      setConnectionError(null);
    } catch (error) {
      setConnectionError((error as Error).message);
      if (!isGone) retry = setTimeout(connect, RETRY_MS);
    }
  }
  /** Whoever comes back may have installed an agent in a terminal, or signed in there. */
  let isLooking = false;
  async function lookAgain() {
    if (isLooking || isAssistantReady() !== false || isSetupRunning()) return;
    isLooking = true;
    await connect(true);
    isLooking = false;
  }
  window.addEventListener("focus", lookAgain);
  onCleanup(() => {
    isGone = true;
    clearTimeout(retry);
    window.removeEventListener("focus", lookAgain);
  });
  void connect();
  return connect;
}
