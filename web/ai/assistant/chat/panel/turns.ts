import type { ChatItem } from "@contracts/agent";
import { turnKeyOf } from "../host/chat-host";

/** What belongs to one message of the person. */
export interface ChatTurn {
  key: string;
  /** What the person sent. */
  head: ChatItem[];
  /** How the answer came about. */
  work: ChatItem[];
  /** The answer, and what went wrong. */
  tail: ChatItem[];
}

/** Neighbours with one key are a turn. While the last one runs, it has no answer yet: more may follow each text. */
export function groupTurns(items: readonly ChatItem[], isRunning: boolean): ChatTurn[] {
  const groups: { key: string; items: ChatItem[] }[] = [];
  for (const item of items) {
    const key = turnKeyOf(item);
    const last = groups.at(-1);
    if (last?.key === key) last.items.push(item);
    else groups.push({ key, items: [item] });
  }
  return groups.map(({ key, items: own }, at) => {
    const isOpen = isRunning && at === groups.length - 1;
    const answer = isOpen ? undefined : own.findLast(({ kind }) => kind === "assistant");
    const turn: ChatTurn = { key, head: [], work: [], tail: [] };
    for (const item of own) {
      if (item.kind === "user") turn.head.push(item);
      else if (item === answer || (item.kind === "notice" && item.level === "error")) turn.tail.push(item);
      else turn.work.push(item);
    }
    return turn;
  });
}
