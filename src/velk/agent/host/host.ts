/*
 * Runs the chats between pages and coding agents. Pages come in through call, which finds the
 * method in a table; send starts a turn and gives back the chat's id without waiting for the
 * agent. What the agent says passes through an emitter into the stored chat and out through push,
 * while a timer saves the chat. The map of running turns is shared by nearly all of this: it
 * refuses a second turn in a chat, decides the status that pages see, and lets interrupting,
 * deleting and stopping reach the turn.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type {
  AgentMethod,
  AgentMethods,
  AgentPush,
  ChatRecord,
  ItemEvent,
  TurnRequest,
} from "@contracts/agent";
import { CHAT_CLIENT, type McpCommand } from "@contracts/ai-link";
import { isOrvelOrganiseProject } from "@contracts/orvel-organise";
import { ClaudeHarness } from "../claude/claude";
import { CodexHarness } from "../codex/codex";
import { agentEnv } from "../environment/environment";
import type { Harness } from "../protocol/harness";
import { newItemId, titleFor } from "../protocol/texts";
import {
  attachmentChips,
  attachmentReferences,
  checkAttachments,
  titleText,
  withAttachmentNote,
} from "../references/references";
import { Agents } from "./agents";
import { ChatFiles, type StoredChat } from "./chats";
import { withContext } from "./context";
import { emitterFor } from "./emitter";
import { CHAT_INSTRUCTIONS, ORVEL_CHAT_INSTRUCTIONS } from "./instructions";

/** A crash takes no more of an answer with it. */
const SAVING_MS = 3000;

export interface AgentHostOptions {
  /**
   * Holds the folder chats, which stays, and the folder workspace, which is removed at each start.
   */
  dataDir: string;
  /** Starts the program through which agents reach Velk's tools. */
  mcp(): McpCommand;
  push(message: AgentPush): void;
  harnesses?: readonly Harness[];
}

interface RunningTurn {
  projectId: string;
  /**
   * Handed to the tool program as VELK_CHAT_TURN; isAnswering finds the turn by it.
   */
  key: string;
  turn: AbortController;
  /** Null while it is being read. */
  stored: StoredChat | null;
}

/** Methods without an answer may return nothing. */
type Answer<Value> = Value extends undefined ? void | Promise<void> : Value | Promise<Value>;
/**
 * Ties each handler to the parameters and answer of its method, so a method in the contract
 * without a handler here doesn't compile.
 */
type Handlers = {
  [Method in AgentMethod]: (params: AgentMethods[Method][0]) => Answer<AgentMethods[Method][1]>;
};

/** Keeps the chats with the person's coding agents, and has the agents answer. */
export class AgentHost {
  private readonly agents: Agents;
  private readonly chats: ChatFiles;
  /**
   * By chat id. An entry is set before the chat is loaded and goes when the answer has ended or
   * the load has failed.
   */
  private readonly running = new Map<string, RunningTurn>();

  constructor(private readonly options: AgentHostOptions) {
    const { dataDir, harnesses = [ClaudeHarness, CodexHarness], push } = options;
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    // Pictures that lay there for an agent when the application was killed.
    rmSync(this.workspace, { recursive: true, force: true });
    this.chats = new ChatFiles(join(dataDir, "chats"));
    this.agents = new Agents(harnesses, push);
  }

  /** Where agents run. */
  private get workspace() {
    return join(this.options.dataDir, "workspace");
  }

  /**
   * Field initialisers run before the constructor's body, when agents and chats aren't set yet.
   * The arrows read them only when called, so they must stay arrows.
   */
  private readonly handlers: Handlers = {
    "harnesses.list": ({ refresh }) => this.agents.listHarnesses(refresh === true),
    "harnesses.latest": ({ refresh }) => this.agents.latestVersions(refresh === true),
    "chats.list": ({ projectId }) => this.listChats(String(projectId)),
    "chats.open": async ({ chatId }) => {
      const { chat, items } = await this.chats.load(String(chatId));
      return { chat: this.withStatus(chat), items };
    },
    "chats.delete": ({ chatId }) => this.deleteChat(String(chatId)),
    "chats.deleteAll": async ({ projectId }) => {
      // One that can't be read goes with the folder.
      for (const { id } of await this.chats.list(String(projectId)))
        await this.deleteChat(id).catch(() => {});
      // Comes last, because the loop loads each chat before it aborts its turn and tells the
      // pages.
      await this.chats.deleteAll(String(projectId));
    },
    "turn.send": (request) => this.send(request),
    "turn.interrupt": ({ chatId }) => void this.running.get(chatId)?.turn.abort(),
    "setup.install": ({ id }) => this.agents.runSetup(id, "install"),
    "setup.signIn": ({ id }) => this.agents.runSetup(id, "sign-in"),
    "setup.update": ({ id }) => this.agents.runSetup(id, "update"),
    "setup.code": ({ code }) => this.agents.setup.sendCode(String(code)),
    "setup.cancel": () => this.agents.setup.cancel(),
    "setup.state": () => this.agents.setup.state(),
  };

  /** Answers a page. */
  async call(method: string, params: object): Promise<unknown> {
    // Only the table's own names count: "toString", which every object inherits, is refused as
    // well.
    if (!Object.hasOwn(this.handlers, method)) throw new Error(`Unknown method ${method}`);
    return this.handlers[method as AgentMethod](params as never);
  }

  /** The application may end before the agents have. */
  stopAll(): void {
    // The try stands inside the loop, so that one chat which can't be saved doesn't keep the
    // others from being stopped.
    for (const { turn, stored } of this.running.values()) {
      turn.abort();
      try {
        if (stored) this.chats.saveNow(stored);
      } catch (error) {
        console.error("[velk/agent] a chat could not be saved", error);
      }
    }
  }

  /**
   * Whether an agent is wanted at work in the project, by the key of its turn. What comes from one later was on its way when
   * it was stopped, though another chat may be at work there.
   */
  isAnswering(projectId: unknown, turnKey: unknown): boolean {
    // An interrupted turn stays in the map until its agent has ended, so the signal is checked
    // too.
    return [...this.running.values()].some(
      (one) => one.projectId === projectId && one.key === turnKey && !one.turn.signal.aborted,
    );
  }

  /** A file may say that a turn runs which ended with the application. */
  private withStatus(chat: ChatRecord): ChatRecord {
    return { ...chat, status: this.running.has(chat.id) ? "running" : "idle" };
  }

  private async listChats(projectId: string) {
    const chats = await this.chats.list(projectId);
    return chats.map((chat) => this.withStatus(chat)).sort((a, b) => b.updatedAt - a.updatedAt);
  }

  private async deleteChat(chatId: string) {
    const stored = await this.chats.load(chatId);
    // The agent may still speak after this. Once the chat counts as deleted, the emitter and
    // update drop what comes.
    this.running.get(chatId)?.turn.abort();
    await this.chats.delete(stored);
    this.options.push({ type: "event", chatId, event: { type: "chat.deleted" } });
  }

  /**
   * Rejects for an empty message, a chat at work or one that can't be loaded. What fails after
   * that is told as a notice in the chat, since the page has its answer by then.
   */
  private async send(request: TurnRequest): Promise<{ chatId: string }> {
    const { projectId, harness: id, model, text } = request;
    const harness = this.agents.find(id);
    const attachments = checkAttachments(request.attachments);
    if (!text.trim() && !attachments.length) throw new Error("Type a message first");
    const chatId = request.chatId ?? randomUUID();
    if (this.running.has(chatId)) throw new Error("This chat is still working — stop it or wait");
    // Before the first wait: of two messages sent at once only one may pass.
    const turn = new AbortController();
    // An interrupt during the load finds this entry and aborts the signal, which the harness is
    // given later.
    const own: RunningTurn = { projectId, key: randomUUID(), turn, stored: null };
    this.running.set(chatId, own);
    let stored: StoredChat;
    try {
      stored = request.chatId ? await this.chats.load(chatId) : this.begin(chatId, request);
      own.stored = stored;
    } catch (error) {
      // The answer that would clear the entry hasn't begun; left in, it would refuse every later
      // message to this chat.
      this.running.delete(chatId);
      throw error;
    }
    // Another agent knows nothing of what was said; the transcript stays.
    if (stored.chat.harness !== id) stored.session = null;

    const emit = emitterFor(stored, () => this.chats.isDeleted(stored), this.options.push);
    const chips = attachmentChips(attachments);
    emit({
      type: "item.completed",
      item: { id: newItemId("u"), kind: "user", text, ...(chips.length && { attachments: chips }) },
    });
    // The record changes and pages hear of it at once. Only the write is waited for, inside the
    // work below, where a failure becomes an error notice and the agent isn't started.
    const saved = this.update(stored, { status: "running", harness: id, model });
    void this.answer(stored, emit, async () => {
      await saved;
      const cwd = this.workspace;
      // The constructor removes this folder, so a turn makes it again if need be.
      await mkdir(cwd, { recursive: true, mode: 0o700 });
      const mcp = this.options.mcp();
      // The context line goes into the prompt alone; the transcript has the text as typed. The
      // three variables set last win over the same names from mcp().
      return harness.run({
        env: await agentEnv(),
        resume: stored.session,
        newSessionId: randomUUID(),
        model,
        prompt: withAttachmentNote(withContext(text, request.context), attachments),
        references: attachmentReferences(attachments),
        mcp: {
          ...mcp,
          env: {
            ...mcp.env,
            VELK_EXPECT_PROJECT: projectId,
            VELK_MCP_CLIENT: CHAT_CLIENT,
            VELK_CHAT_TURN: own.key,
          },
        },
        instructions: isOrvelOrganiseProject(projectId) ? ORVEL_CHAT_INSTRUCTIONS : CHAT_INSTRUCTIONS,
        cwd,
        emit,
        keepSession: (session) => {
          stored.session = session;
          void this.chats.save(stored).catch(() => {});
        },
        signal: turn.signal,
      });
    });
    return { chatId };
  }

  private begin(id: string, { projectId, harness, model, text, attachments = [] }: TurnRequest): StoredChat {
    const now = Date.now();
    const title = titleFor(titleText(text, attachments));
    const times = { createdAt: now, updatedAt: now };
    // Idle only until send calls update, which sets it to running.
    const stored: StoredChat = {
      chat: { id, projectId, title, harness, model, status: "idle", ...times },
      items: [],
      session: null,
    };
    this.chats.add(stored);
    return stored;
  }

  /** Sees a turn through to its end. */
  private async answer(
    stored: StoredChat,
    emit: (event: ItemEvent) => void,
    work: () => ReturnType<Harness["run"]>,
  ) {
    // Notices take the same way as the agent's events, so they are in the transcript and a deleted
    // chat gets none.
    const say = (level: "error" | "info", text: string) =>
      emit({ type: "item.completed", item: { id: newItemId("n"), kind: "notice", level, text } });
    // Compared by reference: a save is due only when the emitter has put another array in items.
    let written = stored.items;
    const saving = setInterval(() => {
      if (stored.items === written) return;
      written = stored.items;
      // Whether it can be saved is told at the end.
      void this.chats.save(stored).catch(() => {});
    }, SAVING_MS);
    try {
      const { status, session } = await work();
      // Replaces what keepSession stored, also with null. If the work throws, the session stays as
      // it was.
      stored.session = session;
      if (status === "interrupted") say("info", "Stopped.");
    } catch (error) {
      say("error", (error as Error).message);
    }
    clearInterval(saving);
    // Goes before update tells pages that the chat is idle, or a message sent on that news could
    // be refused as still working.
    this.running.delete(stored.chat.id);
    await this.update(stored, { status: "idle" }).catch((error: Error) => say("error", error.message));
  }

  /** Resolves once the chat is on disk. */
  private async update(stored: StoredChat, change: Partial<ChatRecord>): Promise<void> {
    if (this.chats.isDeleted(stored)) return;
    // A new object each time, so a record already pushed doesn't change afterwards.
    stored.chat = { ...stored.chat, ...change, updatedAt: Date.now() };
    const { chat } = stored;
    // Pushed before the save, so pages have the new status even if the disk fails.
    this.options.push({ type: "event", chatId: chat.id, event: { type: "chat.updated", chat } });
    await this.chats.save(stored).catch((error: Error) => {
      throw new Error(`This chat could not be saved: ${error.message}`);
    });
  }
}
