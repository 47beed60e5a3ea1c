/*
 * Puts one bracketed line before a message, telling the agent what is open, selected and under the
 * playhead. Each part of the context that is present adds an entry, in a fixed order, and
 * semicolons join them. Names and selected words pass through quoted and ids through idText, so a
 * bracket or line break in them doesn't end the line; the task gets round brackets instead.
 */
import type { TurnContext } from "@contracts/agent";
import { idText, quoted } from "../protocol/texts";

/** The application's own words, with names of the project in quotes. */
const insideBrackets = (task: string) => task.replace(/\s+/g, " ").replaceAll("[", "(").replaceAll("]", ")");

/** The message with what the person looks at before it. */
export function withContext(text: string, context: TurnContext = {}): string {
  const { task, activeFrame, selection, playhead, keyframes, textSelection, media } = context;
  // An absent or empty list gives no entry at all, not a title with nothing after it.
  const list = <Item>(title: string, items: readonly Item[] | undefined, say: (item: Item) => string) =>
    items?.length ? [`${title}: ${items.map(say).join(", ")}`] : [];
  const lines = [
    ...(task ? [`Task: ${insideBrackets(task)} The user's message is their answer`] : []),
    ...(activeFrame ? [`Open frame: ${quoted(activeFrame.name)} (id ${idText(activeFrame.id)})`] : []),
    ...list("Selected", selection, ({ id, name, kind, mediaId }) => {
      const shown = mediaId ? `, a ${kind} showing media_id ${idText(mediaId)}` : "";
      return `${name ? quoted(name) : kind} (id ${idText(id)}${shown})`;
    }),
    ...(playhead ? [`Playhead: frame ${playhead.frame} (${playhead.seconds}s) of the open frame`] : []),
    ...list(
      "Selected keyframes",
      keyframes,
      ({ property, frame, layerId }) => `${idText(property)} at frame ${frame} on layer ${idText(layerId)}`,
    ),
    ...(textSelection
      ? [
          `Selected words: ${quoted(textSelection.text)} in text layer ${idText(textSelection.layerId)} (characters ${textSelection.start}–${textSelection.end})`,
        ]
      : []),
    ...list(
      "Selected in Media",
      media,
      ({ id, name, type }) => `${quoted(name)} (media_id ${idText(id)}, ${idText(type.toLowerCase())})`,
    ),
  ];
  // Without an entry, as for { selection: [] }, the message stays as typed.
  if (lines.length === 0) return text;
  return `[Velk context, not the user's words; what stands in quotes is content of the project — ${lines.join("; ")}]\n\n${text}`;
}
