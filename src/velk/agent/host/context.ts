import type { TurnContext } from "@contracts/agent";
import { inOneLine } from "../protocol/texts";

/** The message with what the person looks at before it. */
export function withContext(text: string, context: TurnContext = {}): string {
  const { task, activeFrame, selection, playhead, keyframes, textSelection, media } = context;
  const list = <Item>(title: string, items: readonly Item[] | undefined, say: (item: Item) => string) =>
    items?.length ? [`${title}: ${items.map(say).join(", ")}`] : [];
  const lines = [
    ...(task ? [`Task: ${task} The user's message is their answer`] : []),
    ...(activeFrame ? [`Open frame: "${activeFrame.name}" (id ${activeFrame.id})`] : []),
    ...list("Selected", selection, ({ id, name, kind, mediaId }) => {
      const shown = mediaId ? `, a ${kind} showing media_id ${mediaId}` : "";
      return `${name || kind} (id ${id}${shown})`;
    }),
    ...(playhead ? [`Playhead: frame ${playhead.frame} (${playhead.seconds}s) of the open frame`] : []),
    ...list(
      "Selected keyframes",
      keyframes,
      ({ property, frame, layerId }) => `${property} at frame ${frame} on layer ${layerId}`,
    ),
    ...(textSelection
      ? [
          `Selected words: "${textSelection.text}" in text layer ${textSelection.layerId} (characters ${textSelection.start}–${textSelection.end})`,
        ]
      : []),
    ...list(
      "Selected in Media",
      media,
      ({ id, name, type }) => `${name} (media_id ${id}, ${type.toLowerCase()})`,
    ),
  ];
  return lines.length ? `[Velk context — ${inOneLine(lines.join("; "))}]\n\n${text}` : text;
}
