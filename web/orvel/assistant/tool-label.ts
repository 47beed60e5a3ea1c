import type { ChatItem, ToolItem } from "@contracts/agent";

type Labels = Record<ToolItem["status"], string>;

const CHANGE: Labels = {
  running: "Changing your boards",
  done: "Changed your boards",
  failed: "Could not change your boards",
};
const LABELS: Record<string, Labels> = {
  orvel_library: { running: "Reading your saves", done: "Read your saves", failed: "Read your saves" },
  orvel_search: { running: "Searching Orvel", done: "Searched Orvel", failed: "Searched Orvel" },
  orvel_suggest: {
    running: "Suggesting boards",
    done: "Suggested boards",
    failed: "Could not suggest boards",
  },
  orvel_apply: CHANGE,
  orvel_propose: CHANGE,
};

/** What a step of the assistant did, in the member's words. */
function organiseToolLabel({ name, title, status, output }: ToolItem): string {
  const labels = Object.entries(LABELS).find(([tool]) => name.endsWith(tool))?.[1];
  if (!labels) return title || name;
  const isRefused = labels === CHANGE && status === "done" && output?.includes("Nothing changed");
  return isRefused ? "Left your boards as they were" : labels[status];
}

const labelled = new WeakMap<ToolItem, ToolItem>();

/** The entry as the chat shows it: the same one each time, so that nothing is drawn anew. */
export function withLabel(item: ChatItem): ChatItem {
  if (item.kind !== "tool") return item;
  const known = labelled.get(item) ?? { ...item, title: organiseToolLabel(item) };
  labelled.set(item, known);
  return known;
}
