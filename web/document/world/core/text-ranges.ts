import { deleteEntity, hasComponent } from "./entities";
import type { EditorWorld } from "./world";

/**
 * A span of characters with a style of its own. The ranges of one text never overlap. One without characters, at the
 * end of the text, holds the list style of an empty last paragraph.
 */
export interface TextRangeRef {
  rid: number;
  start: number;
  end: number;
}

/** The style ranges of a text, or of a text keyframe, in the order of their characters. */
export function listTextRanges(world: EditorWorld, owner: number): TextRangeRef[] {
  const { Cache, TextRange, Deleted, Chars } = world.components;
  const length = Chars[owner]?.length ?? 0;
  return (Cache.textRanges[owner] ?? [])
    .filter((rid) => !hasComponent(world, rid, Deleted))
    .map((rid) => ({ rid, start: TextRange.start[rid] ?? 0, end: TextRange.end[rid] ?? length }))
    .sort((a, b) => a.start - b.start);
}

/** Takes all styles of its own from what a text, or a text keyframe, says. */
export function clearTextRanges(world: EditorWorld, owner: number): void {
  for (const { rid } of listTextRanges(world, owner)) deleteEntity(world, rid);
}
