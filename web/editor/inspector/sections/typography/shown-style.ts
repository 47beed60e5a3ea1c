import type { EditorWorld } from "@document/world/core";
import {
  getCombinedTextStyle,
  isTextStylePreviewActive,
  summarizeListStyle,
  type TextStyleSummary,
} from "@picture/text/style";
import { pacedReader, useDocumentValue, useWorld } from "@ui/controls";
import type { Accessor } from "solid-js";

function readStyle(world: EditorWorld, texts: readonly number[]): TextStyleSummary {
  const style = getCombinedTextStyle(world, texts) ?? {};
  const [only] = texts;
  if (texts.length !== 1) return style;
  return summarizeListStyle(world, only!, style);
}

/** The style that the selected texts show; `mixed` names the fields in which they differ. */
export function useShownTextStyle(texts: readonly number[]): Accessor<TextStyleSummary> {
  const world = useWorld();
  const read = pacedReader(world, () => readStyle(world, texts));
  let shown: TextStyleSummary | undefined;
  let text = "";
  return useDocumentValue(() => {
    // What is only pointed at is no value of the texts yet.
    if (shown && isTextStylePreviewActive(world)) return shown;
    const now = read();
    if (now === shown) return shown;
    const nowText = JSON.stringify(now);
    if (shown && nowText === text) return shown;
    text = nowText;
    shown = now;
    return now;
  });
}
