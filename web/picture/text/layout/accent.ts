import {
  type EditorWorld,
  giveBackMomentaryId,
  PaintKind,
  perWorld,
  takeMomentaryId,
} from "@document/world/core";

/** How a part of a text differs from the rest for a moment, such as a word while it is spoken. */
export interface TextAccent {
  start: number;
  end: number;
  fontWeight?: string;
  fontSize?: number;
  /** 0xRRGGBB */
  color?: number;
}

/** The style range that stands for the accent, and the fill of that range. */
interface AccentRange {
  range: number;
  fill: number;
}
const accents = perWorld(() => new Map<number, AccentRange>());

export const textAccentOf = (world: EditorWorld, text: number): number | null =>
  accents(world).get(text)?.range ?? null;

/** Accentuates a part of the shown text, or none, until it is told otherwise. The document doesn't change. */
export function setTextAccent(world: EditorWorld, text: number, accent: TextAccent | null): void {
  let known = accents(world).get(text);
  const { Cache, Color, Computed, Paint, TextRange, TextStyle } = world.components;
  if (!accent) {
    if (known) TextRange.start[known.range] = TextRange.end[known.range] = 0;
    return;
  }
  if (!known) {
    known = { range: takeMomentaryId(world), fill: takeMomentaryId(world) };
    accents(world).set(text, known);
  }
  const { range, fill } = known;
  TextRange.start[range] = accent.start;
  TextRange.end[range] = accent.end;
  if (accent.fontWeight) TextStyle.fontWeight[range] = accent.fontWeight;
  if (accent.fontSize) TextStyle.fontSize[range] = accent.fontSize;
  if (accent.color === undefined) return;
  Paint[fill] = PaintKind.SOLID;
  Color[fill] = Computed.color[fill] = accent.color;
  Cache.fills[range] = [fill];
}

/** For whoever is done with accentuating a text. */
export function forgetTextAccent(world: EditorWorld, text: number): void {
  const known = accents(world).get(text);
  if (!known) return;
  accents(world).delete(text);
  giveBackMomentaryId(world, known.fill);
  giveBackMomentaryId(world, known.range);
}
