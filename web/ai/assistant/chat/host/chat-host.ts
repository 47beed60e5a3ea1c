import {
  type AgentCall,
  type AgentMethod,
  type AgentMethods,
  type AgentPush,
  type AgentSetupState,
  type ChatItem,
  type ChatRecord,
  foldEvent,
  type HarnessRecord,
} from "@contracts/agent";
import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@ground/desktop";
import { isDesktopApp } from "@ground/page";
import { batch, createSignal } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { beginTurnUndo, endTurnUndo } from "../../tools/turn-undo";

/**
 * What this page knows of the coding agents and of the project's chats, which the desktop process runs and keeps. It
 * belongs to the page, not to the panel: a closed panel misses nothing.
 */

/** Stores, so that a card or menu that shows them stays while they are told again. */
const [agents, setAgents] = createStore<{ list?: readonly HarnessRecord[] }>({});
/** Undefined until the desktop process has told of them. */
const assistantHarnesses = () => agents.list;
const setHarnesses = (list: readonly HarnessRecord[]) => setAgents("list", reconcile(list, { key: "id" }));
/** Those of the connected project, the newest first. */
const [projectChats, setProjectChats] = createSignal<readonly ChatRecord[]>([]);
const [agentSetupState, setAgentSetupState] = createSignal<AgentSetupState | null>(null);
/** Null for a new chat that hasn't been sent yet. */
const [activeChatId, setActiveChatId] = createSignal<string | null>(null);
const [activeChat, setActiveChat] = createSignal<ChatRecord | null>(null);
const [isChatLoading, setIsChatLoading] = createSignal(false);
/** With each event only the items that it is about are others. */
const [activeChatItems, setActiveChatItems] = createSignal<readonly ChatItem[]>([]);

export {
  activeChat,
  activeChatId,
  activeChatItems,
  agentSetupState,
  assistantHarnesses,
  isChatLoading,
  projectChats,
};

/** The open chat is being answered. */
export const isChatRunning = (): boolean => activeChat()?.status === "running";

let connectedProject: string | null = null;

/** The chat needs agents on this machine, which only the desktop application can run. */
export const isChatAvailable = isDesktopApp;

/** Null while nobody knows whether an agent is ready. */
export const isAssistantReady = (): boolean | null =>
  assistantHarnesses()?.some(({ status }) => status === "ready") ?? null;

let isListening = false;

export function callChatHost<Method extends AgentMethod>(
  method: Method,
  params: AgentMethods[Method][0],
): Promise<AgentMethods[Method][1]> {
  if (!isListening && isChatAvailable()) {
    isListening = true;
    mainBridgeClient.handle(MAIN_CHANNELS.AI_AGENT_PUSH, foldChatHostPush);
  }
  const call: AgentCall = { method, params };
  return mainBridgeClient.call(MAIN_CHANNELS.AI_AGENT_CALL, call) as Promise<AgentMethods[Method][1]>;
}

/** Finds out whether an agent is ready; `force` looks for them anew. */
export async function probeAssistantReadiness(force = false): Promise<void> {
  setHarnesses(await callChatHost("harnesses.list", { refresh: force }));
}

/** Shows the chats of this project from now on. */
export async function connectChatHost(projectId: string, refresh = false): Promise<void> {
  if (connectedProject !== projectId) {
    connectedProject = projectId;
    setProjectChats([]);
    void openChat(null);
  }
  const listChats = async () => {
    const chats = await callChatHost("chats.list", { projectId });
    if (connectedProject === projectId) setProjectChats(chats);
  };
  const loadSetup = async () => void setAgentSetupState(await callChatHost("setup.state", {}));
  await Promise.all([probeAssistantReadiness(refresh), listChats(), agentSetupState() ? null : loadSetup()]);
}

let openings = 0;

/** Shows a stored chat, or with null a new one. */
export async function openChat(chatId: string | null): Promise<void> {
  const opening = ++openings;
  batch(() => {
    setActiveChatId(chatId);
    setActiveChat(projectChats().find(({ id }) => id === chatId) ?? null);
    setIsChatLoading(chatId !== null);
    setActiveChatItems([]);
  });
  if (!chatId) return;
  try {
    const { chat, items } = await callChatHost("chats.open", { chatId });
    if (opening !== openings) return;
    batch(() => {
      setActiveChat(chat);
      setActiveChatItems(items);
      setIsChatLoading(false);
    });
  } catch (error) {
    if (opening === openings) void openChat(null);
    throw error;
  }
}

/** It leaves the page once the desktop process says that it is gone. */
export const deleteChat = (chatId: string): Promise<void> => callChatHost("chats.delete", { chatId });

/** The part of an item's id that all items of its turn share. */
export const turnKeyOf = ({ id }: Pick<ChatItem, "id">): string => id.split(":", 1)[0]!;

function updateChat(chat: ChatRecord) {
  const isOwn = chat.projectId === connectedProject;
  // Of a turn in another project, nothing here can be undone.
  if (!isOwn || chat.status !== "running") endTurnUndo(chat.id);
  setProjectChats((chats) => {
    const others = chats.filter(({ id }) => id !== chat.id);
    return isOwn ? [chat, ...others].sort((a, b) => b.updatedAt - a.updatedAt) : others;
  });
  if (chat.id === activeChatId()) setActiveChat(chat);
}

/** Takes in what the desktop process tells all pages. */
export function foldChatHostPush(push: AgentPush): void {
  if (push.type === "harnesses") setHarnesses(push.harnesses);
  if (push.type === "setup") setAgentSetupState(push.state);
  if (push.type !== "event") return;
  const { chatId, event } = push;
  batch(() => {
    if (event.type === "chat.updated") return updateChat(event.chat);
    if (event.type === "chat.deleted") {
      endTurnUndo(chatId);
      setProjectChats((chats) => chats.filter(({ id }) => id !== chatId));
      if (chatId === activeChatId()) void openChat(null);
      return;
    }
    if (event.type === "item.completed" && event.item.kind === "user")
      beginTurnUndo(chatId, turnKeyOf(event.item));
    // What is heard before a chat arrives is in it already: the desktop process tells everything in its order.
    if (chatId === activeChatId() && !isChatLoading()) setActiveChatItems((items) => foldEvent(items, event));
  });
}
