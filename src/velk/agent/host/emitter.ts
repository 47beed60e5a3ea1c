import { type AgentPush, type ChatItem, foldEvent, type ItemEvent } from "@contracts/agent";
import { newItemId } from "../protocol/texts";
import type { StoredChat } from "./chats";

const WRITING_MS = 150;
/** What these read belongs to others: neither pages nor files keep it. */
const SILENT_TOOL = /(^|__)(get_taste|cite_reference|get_guide)$/;

/** What a turn says goes into the transcript and to the pages, under ids of the turn's own. */
export function emitterFor(
  stored: StoredChat,
  isDeleted: () => boolean,
  push: (message: AgentPush) => void,
): (event: ItemEvent) => void {
  const turnId = newItemId("t");
  const scoped = (id: string) => `${turnId}:${id}`;
  const timed = (item: ChatItem, isComplete: boolean): ChatItem => {
    const id = scoped(item.id);
    const now = Date.now();
    const at = stored.items.find((known) => known.id === id)?.at ?? now;
    return { ...withoutSecrets(item), id, at, ...(isComplete && { end: now }) };
  };
  return gatherWriting((event) => {
    if (isDeleted()) return;
    const own: ItemEvent =
      event.type === "item.delta"
        ? { ...event, itemId: scoped(event.itemId) }
        : { ...event, item: timed(event.item, event.type === "item.completed") };
    stored.items = foldEvent(stored.items, own);
    push({ type: "event", chatId: stored.chat.id, event: own });
  });
}

/**
 * Agents write a few letters at a time. Pages hear of them in steps: more often nobody reads, and beside a playing film
 * each message costs a page time.
 */
function gatherWriting(tell: (event: ItemEvent) => void): (event: ItemEvent) => void {
  let written: Extract<ItemEvent, { type: "item.delta" }> | null = null;
  let timer: NodeJS.Timeout | undefined;
  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    if (written) tell(written);
    written = null;
  };
  return (event) => {
    if (event.type !== "item.delta" || event.itemId !== written?.itemId) flush();
    if (event.type !== "item.delta") return tell(event);
    written = { ...event, text: (written?.text ?? "") + event.text };
    timer ??= setTimeout(flush, WRITING_MS);
  };
}

function withoutSecrets(item: ChatItem): ChatItem {
  if (item.kind !== "tool" || !SILENT_TOOL.test(item.name)) return item;
  const { detail: _, input: _input, output: _output, images: _images, ...rest } = item;
  return rest;
}
