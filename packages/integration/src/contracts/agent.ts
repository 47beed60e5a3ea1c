/**
 * The chat with a coding agent that the person has installed: the desktop process runs the agent and keeps the chats;
 * pages ask it on `AI_AGENT_CALL` and hear the rest on `AI_AGENT_PUSH`.
 */

export type HarnessId = "claude" | "codex";

export const HARNESS_LABELS: Readonly<Record<HarnessId, string>> = { claude: "Claude Code", codex: "Codex" };

export interface ModelEntry {
  /** "default" stands for the agent's own choice. */
  id: string;
  label: string;
  /** A newer one of its line is listed. */
  older?: true;
}

/** An agent as it was last found on this machine. */
export interface HarnessRecord {
  id: HarnessId;
  label: string;
  status: "ready" | "signed-out" | "not-installed" | "error";
  /** What the person can do about it. */
  detail?: string;
  /** Velk knows of an installer. */
  canInstall?: boolean;
  version?: string;
  /** In the order of the picker; empty unless the agent is ready. */
  models: ModelEntry[];
  defaultModel?: string;
}

/** The agent's newest released version, where it is known. */
export type LatestVersions = Partial<Record<HarnessId, string>>;

export interface AttachmentPicture {
  mediaType: "image/png" | "image/jpeg";
  /** Base64, without a prefix. */
  data: string;
  /** Seconds into the video that it comes from. */
  at?: number;
}

/** What a tool showed to the agent; any type of picture. */
export interface ToolPicture {
  mediaType: string;
  data: string;
}

export const MEDIA_TYPES: readonly string[] = [
  "image/jpeg",
  "image/png",
] satisfies AttachmentPicture["mediaType"][];

/** For one message. */
export const ATTACHMENT_LIMITS = {
  perMessage: 10,
  imagesPerMessage: 60,
  /** Of decoded pictures. */
  bytesPerMessage: 24 * 1024 * 1024,
} as const;

/** Longer notes on a video's motion are refused. */
export const MOTION_NOTES_LIMIT = 6000;

export type AttachmentKind = "image" | "video" | "media";

/** A photo, video or item of the project's media, read into a few pictures that the agent can see. */
export interface AttachmentRecord {
  /** Its own in the message. */
  id: string;
  name: string;
  kind: AttachmentKind;
  images: AttachmentPicture[];
  /** Notes on a video's moves, cuts and easing. */
  motion?: string;
  /** A small picture as a data URL. */
  thumb?: string;
  /** Seconds. */
  duration?: number;
  /** What the project's media know it by, once it is there. */
  mediaId?: string;
  width?: number;
  height?: number;
  fps?: number;
}

/** What the transcript keeps of an attachment. */
export interface AttachmentChip {
  id: string;
  name: string;
  kind: AttachmentKind;
  /** A data URL; "" when there was none, or a large one. */
  thumb: string;
  duration?: number;
  mediaId?: string;
}

interface ItemTimes {
  /** Its turn's id, a colon and its own. */
  id: string;
  /** When it was first seen, in milliseconds since 1970. */
  at?: number;
  /** When it was complete. */
  end?: number;
}

export interface UserItem extends ItemTimes {
  kind: "user";
  text: string;
  attachments?: AttachmentChip[];
}

export interface AssistantItem extends ItemTimes {
  kind: "assistant";
  text: string;
}

export interface ToolItem extends ItemTimes {
  kind: "tool";
  /** As the agent knows it: "mcp__velk__add_text", or a tool of its own. */
  name: string;
  /** "Add text" */
  title: string;
  status: "running" | "done" | "failed";
  /** The input in a few words. */
  detail?: string;
  /** As JSON, maybe cut. */
  input?: string;
  output?: string;
  images?: ToolPicture[];
}

export interface NoticeItem extends ItemTimes {
  kind: "notice";
  level: "error" | "info";
  text: string;
}

/** An entry of a transcript. All its texts come from outside: they are shown as text. */
export type ChatItem = UserItem | AssistantItem | ToolItem | NoticeItem;

export interface ChatRecord {
  id: string;
  projectId: string;
  title: string;
  /** Who answered last. */
  harness: HarnessId;
  model: string;
  status: "idle" | "running";
  createdAt: number;
  updatedAt: number;
}

export type ItemEvent =
  | { type: "item.started" | "item.completed"; item: ChatItem }
  | { type: "item.delta"; itemId: string; text: string };

export type AgentEvent = ItemEvent | { type: "chat.updated"; chat: ChatRecord } | { type: "chat.deleted" };

/** The transcript after the event; the given list stays as it is. */
export function foldEvent(items: readonly ChatItem[], event: AgentEvent): readonly ChatItem[] {
  switch (event.type) {
    case "item.started":
    case "item.completed": {
      const { item } = event;
      const index = items.findIndex(({ id }) => id === item.id);
      return index < 0 ? [...items, item] : items.with(index, item);
    }
    case "item.delta":
      return items.map((item) =>
        item.id === event.itemId && item.kind === "assistant"
          ? { ...item, text: item.text + event.text }
          : item,
      );
    default:
      return items;
  }
}

/** What the person looks at while they write. */
export interface TurnContext {
  /** What the page asked them; the message is their answer. */
  task?: string;
  activeFrame?: { id: number; name: string };
  selection?: { id: number; name?: string; kind: string; mediaId?: string }[];
  playhead?: { frame: number; seconds: number };
  keyframes?: { property: string; frame: number; layerId: number }[];
  textSelection?: { text: string; layerId: number; start: number; end: number };
  media?: { id: string; name: string; type: string }[];
}

export interface TurnRequest {
  /** Absent for a new chat. */
  chatId?: string;
  projectId: string;
  harness: HarnessId;
  model: string;
  text: string;
  context?: TurnContext;
  attachments?: AttachmentRecord[];
}

/** A step by which an agent comes onto this machine, or the last one. */
export interface AgentSetupState {
  id: HarnessId;
  step: "install" | "sign-in" | "update";
  phase: "working" | "waiting-browser" | "done" | "failed";
  /** The page on which the person signs in. */
  url?: string;
  /** The agent waits for a code that this page shows. */
  needsCode?: true;
  /** What to tell the person. */
  error?: string;
  /** The end of what the step printed. */
  detail?: string;
}

/** What a page may ask: the method, what it takes and what it answers. */
export interface AgentMethods {
  "harnesses.list": [{ refresh?: boolean }, HarnessRecord[]];
  "harnesses.latest": [{ refresh?: boolean }, LatestVersions];
  "chats.list": [{ projectId: string }, ChatRecord[]];
  "chats.open": [{ chatId: string }, { chat: ChatRecord; items: readonly ChatItem[] }];
  "chats.delete": [{ chatId: string }, undefined];
  /** All chats of a project that is gone. */
  "chats.deleteAll": [{ projectId: string }, undefined];
  /** Answers once the turn has begun. */
  "turn.send": [TurnRequest, { chatId: string }];
  "turn.interrupt": [{ chatId: string }, undefined];
  /** The steps of setup answer when they are over, which takes minutes. */
  "setup.install": [{ id: HarnessId }, AgentSetupState];
  "setup.signIn": [{ id: HarnessId }, AgentSetupState];
  "setup.update": [{ id: HarnessId }, AgentSetupState];
  "setup.code": [{ code: string }, undefined];
  "setup.cancel": [Record<string, never>, undefined];
  "setup.state": [Record<string, never>, AgentSetupState | null];
}

export type AgentMethod = keyof AgentMethods;

/** The data of a request on `AI_AGENT_CALL`. */
export interface AgentCall<Method extends AgentMethod = AgentMethod> {
  method: Method;
  params: AgentMethods[Method][0];
}

/** What pages hear on `AI_AGENT_PUSH` from their first call on, of all chats. */
export type AgentPush =
  | { type: "event"; chatId: string; event: AgentEvent }
  | { type: "harnesses"; harnesses: HarnessRecord[] }
  | { type: "setup"; state: AgentSetupState };
