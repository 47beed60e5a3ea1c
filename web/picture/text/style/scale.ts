import { valueAtRest } from "@document/world/animation";
import {
  EditorTool,
  type EditorWorld,
  hasComponent,
  listTextRanges,
  setComponent,
} from "@document/world/core";

interface ScaleBase {
  fontSize: number;
  paragraphSpacing: number;
  paragraphIndent: number;
  ranges: { rid: number; fontSize: number }[];
}

const bases = new WeakMap<EditorWorld, Map<number, ScaleBase>>();

/** Notes the sizes of texts as a resize with the Scale tool begins; an empty list forgets them. */
export function captureTextScaleBase(world: EditorWorld, texts: readonly number[]): void {
  const { TextStyle, Caption } = world.components;
  const captured = texts
    .filter((text) => !hasComponent(world, text, Caption))
    .map((text): [number, ScaleBase] => [
      text,
      {
        fontSize: valueAtRest(world, text, "textStyle.fontSize"),
        paragraphSpacing: TextStyle.paragraphSpacing[text] ?? 0,
        paragraphIndent: TextStyle.paragraphIndent[text] ?? 0,
        ranges: listTextRanges(world, text).flatMap(({ rid }) => {
          const fontSize = TextStyle.fontSize[rid];
          return fontSize === undefined ? [] : [{ rid, fontSize }];
        }),
      },
    ]);
  bases.set(world, new Map(captured));
}

/**
 * Scales a text's type by a factor of what it was when the resize began; false when the text isn't scaled, so that
 * its box alone is resized.
 */
export function scaleTextWithBox(world: EditorWorld, text: number, factor: number): boolean {
  const scaling = world.selection.tool === EditorTool.SCALE;
  const base = scaling ? bases.get(world)?.get(text) : undefined;
  if (!base) return false;
  const { TextStyle, Deleted } = world.components;
  const by = Math.max(0.01, factor);
  const sizeOf = (fontSize: number) => Math.max(1, Math.round(fontSize * by));
  setComponent(world, text, TextStyle, {
    fontSize: sizeOf(base.fontSize),
    paragraphSpacing: Math.round(base.paragraphSpacing * by),
    paragraphIndent: Math.round(base.paragraphIndent * by),
  });
  for (const { rid, fontSize } of base.ranges) {
    if (!hasComponent(world, rid, Deleted)) {
      setComponent(world, rid, TextStyle, { fontSize: sizeOf(fontSize) });
    }
  }
  return true;
}
