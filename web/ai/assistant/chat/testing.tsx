/*
 * Plays the desktop process for tests of the chat panel, by putting a bridge on the window whose
 * requests are answered from memory. A request enters through the bridge's send, is answered by
 * channel and then by method, and its reply goes back under the same id to whoever listens for
 * responses. Changes to a chat take another path: they are first kept in the host's own record,
 * then pushed to the page as events. A turn starts when the page sends one; the test then moves it
 * along by starting, writing and completing items, and finishes it.
 */
import type { EditorEngine } from "@canvas/run";
import type {
  AgentCall,
  AgentEvent,
  AgentMethod,
  AgentMethods,
  AgentPush,
  ChatItem,
  ChatRecord,
  HarnessRecord,
  TurnRequest,
} from "@contracts/agent";
import { type DesktopBridge, MAIN_CHANNELS, MAIN_WIRE, type MainRequestEnvelope } from "@contracts/channels";
import type { EditorWorld } from "@document/world/core";
import { DocumentContext, EngineContext } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { ChatPanel } from "./panel/chat-panel";

/**
 * An answer set for a method replaces the built-in one. It may return a value or a promise, and
 * whatever it throws becomes a failed response.
 */
type Answers = {
  [Method in AgentMethod]?: (params: AgentMethods[Method][0]) => unknown;
};

export const readyAgent: HarnessRecord = {
  id: "claude",
  label: "Claude Code",
  status: "ready",
  version: "2.1.3",
  models: [
    { id: "opus", label: "Opus 4.1" },
    { id: "sonnet", label: "Sonnet 4.5" },
  ],
  defaultModel: "opus",
};
export const missingAgent: HarnessRecord = {
  id: "codex",
  label: "Codex",
  status: "not-installed",
  models: [],
};

/** The desktop process's end of the chat, as far as a page can tell. The page has one for its life. */
export class ScriptedHost {
  harnesses: HarnessRecord[] = [readyAgent, missingAgent];
  /**
   * Items stand in the order in which they first appeared. A test may put a chat here itself to
   * have one that exists before the first turn.
   */
  readonly chats = new Map<string, { chat: ChatRecord; items: ChatItem[] }>();
  readonly sent: TurnRequest[] = [];
  readonly calls: AgentCall[] = [];
  answers: Answers = {};
  /** What the desktop process answers besides, by channel. */
  others: Record<string, (data: never) => unknown> = {};
  /**
   * Holds one callback for each wire, so a later subscription replaces the earlier one. The
   * unsubscribe function handed out does nothing.
   */
  private readonly listeners = new Map<string, (payload: never) => void>();
  private turns = 0;

  constructor() {
    // Looks the listener up at the time of the message; what is sent on a wire without a listener
    // is dropped.
    const hear = (wire: string, payload: unknown) => this.listeners.get(wire)?.(payload as never);
    (window as { desktop?: DesktopBridge }).desktop = {
      platform: "linux",
      tabs: false,
      getPathForFile: () => "",
      on: (wire, callback) => {
        this.listeners.set(wire, callback);
        return () => {};
      },
      send: async (_, payload) => {
        const { id, channel, data } = payload as MainRequestEnvelope;
        const other = this.others[channel];
        // A channel with neither a script nor an agent call behind it gets no response at all, not
        // even an error. A script in others goes first, even for agent calls.
        if (channel !== MAIN_CHANNELS.AI_AGENT_CALL && !other) return;
        try {
          // The await stands inside the try so that a rejected promise is reported like a direct
          // throw.
          const answer = await (other ? other(data as never) : this.answer(data as AgentCall));
          hear(MAIN_WIRE.RESPONSE, { id, ok: true, data: answer });
        } catch (error) {
          hear(MAIN_WIRE.RESPONSE, { id, ok: false, error: (error as Error).message });
        }
      },
    };
  }

  /** Tells the page something. */
  emit(channel: string, data: object) {
    // The page gets a copy, so what it does with the data can't change the host's record, nor the
    // other way round.
    this.listeners.get(MAIN_WIRE.EVENT)?.({ channel, data: structuredClone(data) } as never);
  }
  push(message: AgentPush) {
    this.emit(MAIN_CHANNELS.AI_AGENT_PUSH, message);
  }

  private answer(call: AgentCall): unknown {
    // Recorded before the answer is worked out, so calls that fail are listed too.
    this.calls.push(call);
    const { method, params } = call;
    const own = this.answers[method] as ((params: unknown) => unknown) | undefined;
    if (own) return own(params);
    if (method === "harnesses.list") return structuredClone(this.harnesses);
    if (method === "harnesses.latest") return {};
    if (method === "chats.list") return [...this.chats.values()].map(({ chat }) => ({ ...chat }));
    if (method === "chats.open")
      return structuredClone(this.chats.get((params as { chatId: string }).chatId));
    if (method === "turn.send") return this.begin(params as TurnRequest);
    return null;
  }

  /** Tells of something in a chat, and keeps it. */
  tell(chatId: string, event: AgentEvent) {
    // The chat has to be known already, through a sent turn or because the test stored it;
    // otherwise this throws further down.
    const stored = this.chats.get(chatId)!;
    if (event.type === "chat.updated") stored.chat = event.chat;
    if (event.type === "item.delta") {
      // Text is kept only for an assistant item that was started before. The event goes to the
      // page in any case.
      const item = stored.items.find(({ id }) => id === event.itemId);
      if (item?.kind === "assistant") item.text += event.text;
    }
    if (event.type === "item.started" || event.type === "item.completed") {
      const at = stored.items.findIndex(({ id }) => id === event.item.id);
      // Replaces an item in place, or appends an unknown one. With three items, a known one at
      // index 1 gives splice(1, 1, item); an unknown one gives splice(3, 1, item), which removes
      // nothing and adds at the end.
      stored.items.splice(at < 0 ? stored.items.length : at, 1, structuredClone(event.item));
    }
    this.push({ type: "event", chatId, event });
  }

  /**
   * Opens or continues a chat. The page hears of the user's item and of the running chat before
   * its own request is answered.
   */
  private begin(request: TurnRequest) {
    this.sent.push(request);
    // The request is already counted in sent, so a first one without an id gets chat-1. If the
    // first two name their chats and the third doesn't, that one gets chat-3.
    const { chatId = `chat-${this.sent.length}`, projectId, harness, model, text } = request;
    const times = { createdAt: Date.now(), updatedAt: Date.now() };
    const before = this.chats.get(chatId);
    const chat: ChatRecord = {
      id: chatId,
      projectId,
      title: text,
      harness,
      model,
      status: "running",
      ...times,
    };
    // A further turn keeps the earlier items, while the record is built anew from the request.
    // This has to come before the first tell, which looks the chat up.
    this.chats.set(chatId, { chat, items: before?.items ?? [] });
    // Raised before the user's item is added, so that item belongs to the new turn: t1:u, then
    // t2:u. The count runs across all chats, and the methods below address whichever turn began
    // last.
    this.turns++;
    this.complete(chatId, { id: "u", kind: "user", text });
    this.tell(chatId, { type: "chat.updated", chat });
    return { chatId };
  }

  /** Adds a finished item to the turn that runs. */
  complete(chatId: string, item: ChatItem) {
    this.tell(chatId, { type: "item.completed", item: { ...item, id: `t${this.turns}:${item.id}` } });
  }
  start(chatId: string, item: ChatItem) {
    this.tell(chatId, { type: "item.started", item: { ...item, id: `t${this.turns}:${item.id}` } });
  }
  /**
   * Takes the same short id that was given to start, and adds the turn's prefix itself.
   */
  write(chatId: string, id: string, text: string) {
    this.tell(chatId, { type: "item.delta", itemId: `t${this.turns}:${id}`, text });
  }
  /**
   * Leaves the turn count alone, so a write after this still reaches an item of the finished turn.
   */
  finish(chatId: string) {
    const { chat } = this.chats.get(chatId)!;
    this.tell(chatId, { type: "chat.updated", chat: { ...chat, status: "idle", updatedAt: Date.now() } });
  }
}

/** The chat beside nothing, as wide as in the editor. */
export function showChatPanel(world: EditorWorld) {
  // Only these two fields exist on the engine here; anything else read from it is undefined.
  const engine = { world, initialized: true } as unknown as EditorEngine;
  const panel = show(() => (
    <EngineContext.Provider value={engine}>
      <DocumentContext.Provider value={() => world}>
        <ChatPanel tabs={<span>Chat</span>} />
      </DocumentContext.Provider>
    </EngineContext.Provider>
  ));
  panel.style.cssText = "position:fixed;inset:0 auto 0 0;width:264px;display:flex;flex-direction:column";
  return panel;
}
