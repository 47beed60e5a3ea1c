import { settleEdits } from "@canvas/gestures";
import { type EditorWorld, isLive } from "@document/world/core";
import { createSignal } from "solid-js";
import { enableLinkForChat } from "../../link";
import {
  hasReadingAttachments,
  hasReadyAttachments,
  restoreAttachments,
  takeReadyAttachments,
} from "../attachments/strip";
import { activeChatId, callChatHost, isChatRunning, openChat } from "../host/chat-host";
import { activeAgentChoice } from "../setup/agents";
import {
  blockingText,
  composerText,
  frameContext,
  offerText,
  pickedChoices,
  setComposerText,
  setFrameContext,
  setPickedChoices,
  setSendCount,
  showSendError,
} from "./conversation";
import { buildTurnContext } from "./turn-context";

/** A message is on its way, and nobody knows yet whether it arrives. */
const [isSending, setIsSending] = createSignal(false);

/** The ticked answers lead the message. */
function messageOf(typed: string): string {
  const picked = frameContext()?.choices ? pickedChoices().join(", ") : "";
  return [picked, typed].filter(Boolean).join(" — ");
}

/** Whether a message could go out now, with this text or what is typed. */
export function canSend(given?: string): boolean {
  const hasContent = messageOf(given ?? composerText().trim()) !== "" || hasReadyAttachments();
  const isBusy = isSending() || isChatRunning() || hasReadingAttachments();
  return hasContent && !isBusy && blockingText() === null && activeAgentChoice() !== null;
}

interface Message {
  /** With the ticked answers. */
  text: string;
  /** What goes back into the field when it can't be sent. */
  typed: string | null;
}

/** Sends a text, or else what is typed, with all that goes with it. */
export async function sendTurn(world: EditorWorld, given?: string): Promise<void> {
  if (!canSend(given)) return;
  const typed = composerText().trim();
  const message = { text: messageOf(given ?? typed), typed: given === undefined ? typed : null };
  if (given === undefined) setComposerText("");
  setIsSending(true);
  try {
    if (!(await answerHere(world, message))) await sendToAgent(world, message);
  } finally {
    setIsSending(false);
  }
}

/** Copies at other sizes need no agent. */
async function answerHere(world: EditorWorld, { text }: Message): Promise<boolean> {
  const about = frameContext();
  if (about?.local !== "resize" || about.sent || hasReadyAttachments()) return false;
  const { runLocalResize } = await import("../quick-actions/local-resize");
  settleEdits(world);
  return runLocalResize(world, about, text);
}

async function sendToAgent(world: EditorWorld, { text, typed }: Message): Promise<void> {
  const choice = activeAgentChoice()!;
  const about = frameContext();
  const chatId = activeChatId();
  const attachments = takeReadyAttachments();
  setSendCount((count) => count + 1);
  enableLinkForChat(world.projectId);
  const frame = about && isLive(world, about.frame.id) ? about.frame : undefined;
  const context = buildTurnContext(world, frame && { frame, task: about!.sent ? undefined : about!.task });
  // Whoever has selected words on the canvas to ask for something is done with them; the agent would wait for the end.
  settleEdits(world);
  let answer: { chatId: string };
  try {
    answer = await callChatHost("turn.send", {
      chatId: chatId ?? undefined,
      projectId: world.projectId,
      text,
      ...choice,
      context,
      attachments: attachments.length ? attachments : undefined,
    });
  } catch (error) {
    showSendError(error);
    if (typed !== null) offerText(typed);
    restoreAttachments(attachments, world.projectId);
    return;
  }
  if (about && frameContext() === about) {
    setFrameContext({ frame: about.frame, chatId: answer.chatId, sent: true });
    setPickedChoices([]);
  }
  // The person may have gone to another chat meanwhile.
  if (activeChatId() === chatId && answer.chatId !== chatId)
    await openChat(answer.chatId).catch(showSendError);
}
