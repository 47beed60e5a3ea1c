import type { ChatItem } from "@contracts/agent";
import { projectSignal } from "@ground/basics";
import { currentUser, onAuthEvent } from "@service/session";
import { userFacingErrorMessage } from "@ui/kit";
import { createSignal, type Setter } from "solid-js";
import { assistantHarnesses, isAssistantReady } from "../host/chat-host";
import { chatPlaces } from "../places";

/**
 * What the person is about to say, and about which frame. The panel may be closed meanwhile: the words stay with the
 * page, all that is about the project ends with it.
 */

export interface ChatFrame {
  id: number;
  name: string;
}

/** Brings a frame into the chat. */
export interface FrameRequest {
  frame: ChatFrame;
  /** Begins a new chat for it. */
  fresh: boolean;
  /** What the assistant says first. */
  greeting?: string;
  /** Answers that can be ticked. */
  choices?: readonly string[];
  /** The first message may be one that needs no agent. */
  local?: "resize";
  /** What the agent is to do; the person's message is the answer. */
  task?: string;
  /** Said for the person at once. */
  sendNow?: string;
}

/** The frame that the chat is about. */
export interface ChatFrameContext extends Omit<FrameRequest, "fresh" | "sendNow"> {
  /** Null until the first message is sent. */
  chatId: string | null;
  /** The agent knows the task. */
  sent: boolean;
}

const UNSENT = "velk-unsent-message";

/** What the same person was writing in this tab before it was loaded anew. */
function readUnsent(): string {
  try {
    const { owner, text } = JSON.parse(sessionStorage.getItem(UNSENT) ?? "{}");
    return typeof text === "string" && owner === (currentUser()?.id ?? null) ? text : "";
  } catch {
    return "";
  }
}

const [composerText, setText] = createSignal(readUnsent());

export { composerText };
export const setComposerText: Setter<string> = ((next: string | ((now: string) => string)) => {
  const text = setText(next as string);
  try {
    sessionStorage.setItem(UNSENT, JSON.stringify({ owner: currentUser()?.id ?? null, text }));
  } catch {
    // Then it lives as long as the page.
  }
  return text;
}) as Setter<string>;

/** Has the person send a text themselves, in front of what they were writing. */
export const offerText = (text: string): void =>
  void setComposerText((now) => [text, now].filter(Boolean).join("\n"));

/** Whose words these are. Somebody else may sign in without loading the page anew. */
let writer = currentUser()?.id;
onAuthEvent((_, session) => {
  const id = session?.user.id ?? writer;
  if (writer && id !== writer) setComposerText("");
  writer = id;
});

export const [frameRequest, setFrameRequest] = projectSignal<FrameRequest | null>(null);
export const [frameContext, setFrameContext] = projectSignal<ChatFrameContext | null>(null);
/** In the order in which they were ticked. */
export const [pickedChoices, setPickedChoices] = projectSignal<readonly string[]>([]);
/** What the panel did by itself, before there is a chat. */
export const [localSteps, setLocalSteps] = projectSignal<readonly ChatItem[]>([]);
export const [localTurnKey, setLocalTurnKey] = projectSignal<string | null>(null);
/** Grows each time the field is to take the keyboard. */
export const [focusCount, setFocusCount] = createSignal(0);
export const [sendCount, setSendCount] = createSignal(0);
/** Why there is no connection to the agents, in a sentence. */
export const [connectionError, setConnectionError] = createSignal<string | null>(null);
const [sendError, setSendError] = createSignal<string | null>(null);

export { sendError };

export const focusComposer = (): void => void setFocusCount((count) => count + 1);

/** Opens the chat about a frame. */
export function openChatForFrame(request: FrameRequest): void {
  chatPlaces.showChat();
  setFrameRequest(request);
}

const ERROR_MS = 6000;
let errorTimer: ReturnType<typeof setTimeout> | undefined;

export function showSendError(error: unknown): void {
  clearTimeout(errorTimer);
  setSendError(userFacingErrorMessage(error, "The message couldn’t be sent"));
  errorTimer = setTimeout(() => setSendError(null), ERROR_MS);
}

/** Why nothing can be sent now; null when it can. */
export function blockingText(): string | null {
  if (assistantHarnesses()) return isAssistantReady() ? null : "Set up Claude or ChatGPT above to chat";
  return connectionError() === null ? "Connecting…" : "The chat host is not running";
}
