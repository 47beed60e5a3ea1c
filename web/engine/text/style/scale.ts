/*
 * Scales the type of a text along with its box while the Scale tool is active. Each step works
 * from the sizes noted by captureTextScaleBase, not from those the step before wrote, so rounding
 * does not build up during a drag. The noted sizes are kept per world until the next capture
 * replaces them, so a capture has to come before the first step.
 */
import { EditorTool, type EditorWorld, hasComponent, setComponent } from "@engine/world/core";
import { listTextRanges } from "./ranges";

interface ScaleBase {
  width: number;
  sized: boolean;
  fontSize: number;
  paragraphSpacing: number;
  paragraphIndent: number;
  ranges: { rid: number; fontSize: number }[];
}

const bases = new WeakMap<EditorWorld, Map<number, ScaleBase>>();

/** Notes the sizes of texts as a resize with the Scale tool begins; an empty list forgets them. */
export function captureTextScaleBase(world: EditorWorld, texts: readonly number[]): void {
  const { TextStyle, Computed, Size, Caption } = world.components;
  // Captions get no base, so scaleTextWithBox returns false for them.
  const captured = texts
    .filter((text) => !hasComponent(world, text, Caption))
    .map((text): [number, ScaleBase] => [
      text,
      {
        width: Math.max(1, Computed.width[text] ?? 1),
        sized: hasComponent(world, text, Size),
        fontSize: TextStyle.fontSize[text] ?? 16,
        paragraphSpacing: TextStyle.paragraphSpacing[text] ?? 0,
        paragraphIndent: TextStyle.paragraphIndent[text] ?? 0,
        ranges: listTextRanges(world, text).flatMap(({ rid }) => {
          const fontSize = TextStyle.fontSize[rid];
          // A range without a font size of its own has nothing to scale and is left out.
          return fontSize === undefined ? [] : [{ rid, fontSize }];
        }),
      },
    ]);
  bases.set(world, new Map(captured));
}

/** Scales a text with its box; false when it isn't scaled, so that its box alone is resized. */
export function scaleTextWithBox(world: EditorWorld, text: number, width: number, height: number): boolean {
  const scaling = world.selection.tool === EditorTool.SCALE;
  const base = scaling ? bases.get(world)?.get(text) : undefined;
  if (!base) return false;
  const { TextStyle, Size, Deleted } = world.components;
  // Width alone sets the factor: from 200 to 300 it is 1.5, so a font size of 16 becomes 24. The
  // noted width is at least 1, which rules out a division by zero.
  const factor = Math.max(0.01, width / base.width);
  const sizeOf = (fontSize: number) => Math.max(1, Math.round(fontSize * factor));
  setComponent(world, text, TextStyle, {
    fontSize: sizeOf(base.fontSize),
    paragraphSpacing: Math.round(base.paragraphSpacing * factor),
    paragraphIndent: Math.round(base.paragraphIndent * factor),
  });
  for (const { rid, fontSize } of base.ranges) {
    // A range may have been deleted since the capture.
    if (!hasComponent(world, rid, Deleted)) {
      setComponent(world, rid, TextStyle, { fontSize: sizeOf(fontSize) });
    }
  }
  // A text that had no Size at the capture gets none here, so its box goes on following its words.
  if (base.sized) setComponent(world, text, Size, { width, height });
  return true;
}
