import type { ChatItem } from "@contracts/agent";
import { turnKeyOf } from "../host/chat-host";

/** What belongs to one message of the person, by the places of its items in the transcript. */
export interface ChatTurn {
  key: string;
  /** What the person sent. */
  head: number[];
  /** How the answer came about. */
  work: number[];
  /** The answer, what went wrong, and why it ended without an answer. */
  tail: number[];
}

/** Neighbours with one key are a turn. While the last one runs, it has no answer yet: more may follow each text. */
export function groupTurns(items: readonly ChatItem[], isRunning: boolean): ChatTurn[] {
  const groups: { key: string; places: number[] }[] = [];
  for (const [place, item] of items.entries()) {
    const key = turnKeyOf(item);
    const last = groups.at(-1);
    if (last?.key === key) last.places.push(place);
    else groups.push({ key, places: [place] });
  }
  return groups.map(({ key, places }, at) => {
    const isOpen = isRunning && at === groups.length - 1;
    const answer = isOpen ? undefined : places.findLast((place) => items[place]!.kind === "assistant");
    const isEnd = (place: number) => !isOpen && place === places.at(-1);
    const turn: ChatTurn = { key, head: [], work: [], tail: [] };
    for (const place of places) {
      const item = items[place]!;
      if (item.kind === "user") turn.head.push(place);
      else if (place === answer || (item.kind === "notice" && (item.level === "error" || isEnd(place))))
        turn.tail.push(place);
      else turn.work.push(place);
    }
    return turn;
  });
}
