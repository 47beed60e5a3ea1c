import {
  clearTextRanges,
  type EditorWorld,
  FontStyle,
  isLive,
  listTextRanges,
  setComponent,
} from "@document/world/core";
import { toHundredths } from "@ground/basics";
import {
  keepTextInPlace,
  shiftTextRanges,
  styleAtPosition,
  styleTextRange,
  type TextStylePatch,
} from "@picture/text/style";
import { colorToHex, quoted, type Words } from "../protocol/arguments";
import { CASES, DECORATIONS } from "./fields";

/** Words that look other than the text around them. */
interface StyledWords {
  rid: number;
  words: string;
  style: TextStylePatch;
}

function listStyledWords(world: EditorWorld, text: number, chars: string): StyledWords[] {
  const base = styleAtPosition(world, text, -1);
  return listTextRanges(world, text).map(({ rid, start, end }) => {
    const style = Object.entries(styleAtPosition(world, text, start)).filter(
      ([key, value]) => base[key as keyof TextStylePatch] !== value,
    );
    return { rid, words: chars.slice(start, end).trim(), style: Object.fromEntries(style) };
  });
}

/** Shorter ones stand in any text. */
const LEAST_LETTERS = 3;

/** Where words stand in a text, if only once and not within others; else -1. */
function placeOf(words: string, chars: string): number {
  const at = chars.indexOf(words);
  const isWhole = !/[\p{L}\p{N}]/u.test(`${chars[at - 1] ?? ""}${chars[at + words.length] ?? ""}`);
  const isOnly = at === chars.lastIndexOf(words);
  return words.length >= LEAST_LETTERS && isWhole && isOnly ? at : -1;
}

const wordFor = (words: Words<unknown>, value: unknown) => words.find(([, known]) => known === value)?.[0];

/** A style as style_text_range takes it. */
const asArguments = ({ color, fontStyle, letterSpacing, ...style }: TextStylePatch) => ({
  color: color === undefined ? undefined : colorToHex(color),
  font_family: style.fontFamily,
  font_size: style.fontSize,
  font_weight: style.fontWeight,
  italic: fontStyle === undefined ? undefined : fontStyle === FontStyle.ITALIC,
  letter_spacing: letterSpacing === undefined ? undefined : toHundredths(letterSpacing * 100),
  case: wordFor(CASES, style.textCase),
  decoration: wordFor(DECORATIONS, style.textDecoration),
});

/**
 * Writes other words into a text. Styled words keep their style where they can still be told; answers what there is to say
 * of those that can't.
 */
export function writeText(world: EditorWorld, layer: number, chars: string): string | undefined {
  const { Chars } = world.components;
  const before = Chars[layer] ?? "";
  const styled = listStyledWords(world, layer, before);
  const isOther = before[0] !== chars[0] && before.at(-1) !== chars.at(-1);
  keepTextInPlace(world, layer, () => {
    if (isOther) clearTextRanges(world, layer);
    else shiftTextRanges(world, layer, before, chars);
    setComponent(world, layer, Chars, chars);
  });
  const lost = styled.filter(({ rid, words, style }) => {
    if (!words || isLive(world, rid)) return false;
    const at = placeOf(words, chars);
    if (at >= 0) styleTextRange(world, layer, at, at + words.length, style);
    return at < 0;
  });
  const told = lost.flatMap(({ words, style }) => {
    const args = JSON.stringify(asArguments(style));
    // The tool can't give the rest, such as the bullet of a paragraph.
    return args === "{}" ? [] : `${quoted(words)} ${args}`;
  });
  if (!told.length) return undefined;
  return `words with a style of their own are gone: ${told.join(", ")} — give it to the new ones with style_text_range`;
}
