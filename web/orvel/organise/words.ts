/*
 * Turns previews, questions, progress and results of the organiser into the English text that is
 * shown. The functions keep no state and share `counted` for numbers with their nouns and `joined`
 * for lists.
 */
import type { ConfirmState, OrganiserState } from "./organiser";
import type { OrganisePreviewRow } from "./preview";
import { STOPPED } from "./run/errors";

/** "1 save", "1,250 saves" */
export const counted = (count: number, word: string): string =>
  `${count.toLocaleString("en")} ${word}${count === 1 ? "" : "s"}`;
/**
 * British English puts no comma before the last “and”: “a, b and c”.
 */
const joined = new Intl.ListFormat("en-GB", { type: "conjunction" });

/** What a plan changes about a board. */
export const boardChangesText = ({ isNew, deleted, was, joining, leaving }: OrganisePreviewRow): string =>
  [
    isNew && "New",
    deleted && "Deleted",
    was !== undefined && `Renamed from ${was}`,
    joining.length > 0 && `${isNew ? "" : "+"}${counted(joining.length, "save")}`,
    leaving.length > 0 && `−${counted(leaving.length, "save")}`,
  ]
    .filter(Boolean)
    .join(" | ");

/**
 * Three names are spelled out; four become “4 boards”.
 */
const MOST_NAMES = 3;

/** Asks whether saves may leave the library. */
export function organiseLossText({
  lost,
  uncertain,
  deleting,
}: Omit<ConfirmState, "phase" | "source">): string {
  const saves = `${uncertain ? "At least " : ""}${counted(lost, "save")}`;
  const names = deleting.map((name) => `“${name}”`);
  const boards = names.length > MOST_NAMES ? counted(names.length, "board") : joined.format(names);
  // Goes by the number of boards, whereas the verb and “they” go by the saves.
  const them = names.length === 1 ? "it" : "them";
  const [are, they] = lost === 1 && !uncertain ? ["is", "it"] : ["are", "they"];
  // This wording needs at least one name in `deleting` and a check that was incomplete; callers
  // have to ask with 0 only then.
  if (lost === 0) {
    return `Delete ${boards}? Your library is too long to check in full, so some saves may be only on ${them} and would be gone from All saves.`;
  }
  const where = names.length > 0 ? `only on ${them}` : "on no other board";
  const question = names.length > 0 ? `Delete ${boards}? ` : "";
  return `${question}${saves} ${are} ${where}, so ${they}’ll be gone from All saves.`;
}

type RunState = Extract<OrganiserState, { phase: "applying" | "undoing" }>;
export const progressText = ({ phase, progress }: RunState): string => {
  const [done, total] = [progress.done, progress.total].map((count) => count.toLocaleString("en"));
  return `${phase === "applying" ? "Sorting your saves" : "Undoing"} | ${done} of ${total}`;
};

/** What has come of a plan, or of taking it back. */
export function resultText(state: Extract<OrganiserState, { phase: "applied" | "undone" }>): string {
  if (state.phase === "undone") {
    return state.notes.length > 0
      ? `Undone. ${state.notes.join(" ")}`
      : "Undone. Your boards are back as they were.";
  }
  const { record, error } = state;
  // Such a text stands alone, as the sentence below would add its own advice about Undo.
  if (error?.startsWith("Undo")) return error;
  if (error) {
    return `Stopped part-way.${error === STOPPED ? "" : ` ${error}`} Undo takes back what was done.`;
  }
  const parts = [
    record.created.length > 0 && `made ${counted(record.created.length, "board")}`,
    record.added.length > 0 && `sorted ${counted(record.added.length, "save")}`,
    record.deleted.length > 0 && `deleted ${counted(record.deleted.length, "board")}`,
  ].filter((part) => part !== false);
  // With 2 boards made and 1,250 saves sorted, this gives “Made 2 boards and sorted 1,250 saves.”
  // Renamed boards, saves taken off and a new order aren't listed, so a plan with nothing else
  // gets the general sentence.
  const text = joined.format(parts);
  return text ? `${text[0]!.toUpperCase()}${text.slice(1)}.` : "Your boards are sorted.";
}
