/*
 * Turns the text arguments of a tool call into a TextStylePatch and gets the fonts for it. The
 * word tables feed both the schema that assistants read and the parsing, so the two can't drift
 * apart. Callers parse first, then pass the patch to loadFontsFor, and change layers only after
 * that. Family names are matched against the bundled fonts, the Google catalogue and the fonts
 * already used in the project.
 */
import { BUILT_IN_FONTS, googleFontCatalog, loadGoogleFontCatalog } from "@document/fonts";
import {
  type EditorWorld,
  FontStyle,
  noneOf,
  queryEntities,
  TextAlign,
  TextCase,
  TextDecoration,
} from "@document/world/core";
import type { TextStylePatch } from "@picture/text/style";
import {
  FONT_SIZE,
  type Limits,
  optionalNumberArg,
  optionalStringArg,
  quoted,
  taughtWords,
  type Words,
  wordArg,
} from "../protocol/arguments";
import type { ToolCall } from "../protocol/call";
import { type ArgumentSchema, number, type ToolArguments, text } from "../protocol/tool";

export const TEXT_ALIGNMENTS: Words<TextAlign> = [
  ["left", TextAlign.LEFT],
  ["center", TextAlign.CENTER],
  ["centre", TextAlign.CENTER],
  ["right", TextAlign.RIGHT],
  ["justify", TextAlign.JUSTIFY],
];
/**
 * Several words may stand for one value. write-text.ts goes the other way and takes the first
 * match, so UPPER is told as "upper": the order within a value matters.
 */
export const CASES: Words<TextCase> = [
  ["original", TextCase.ORIGINAL],
  ["none", TextCase.ORIGINAL],
  ["upper", TextCase.UPPER],
  ["uppercase", TextCase.UPPER],
  ["lower", TextCase.LOWER],
  ["lowercase", TextCase.LOWER],
  ["title", TextCase.TITLE],
  ["small-caps", TextCase.SMALL_CAPS],
];
/**
 * Here too the first word of a value is the one told back: STRIKETHROUGH becomes "strike".
 */
export const DECORATIONS: Words<TextDecoration> = [
  ["none", TextDecoration.NONE],
  ["underline", TextDecoration.UNDERLINE],
  ["strike", TextDecoration.STRIKETHROUGH],
  ["strikethrough", TextDecoration.STRIKETHROUGH],
];

/**
 * Spread into the schemas of style_text and style_text_range. The keys must stay the names that
 * parseTextStyleArgs reads.
 */
export const TEXT_STYLE_FIELDS: Readonly<Record<string, ArgumentSchema>> = {
  font_family: text('a family from list_fonts, such as "Inter"'),
  font_weight: text('"300", "400", "500", "700" …, only weights that the family has'),
  italic: { type: "boolean" },
  font_size: number("px"),
  letter_spacing: number("percent of the font size, like the panel (-2 = -2%)"),
  line_height: number("multiple of the font size (0.9 tight), 0 = auto"),
  align: { type: "string", enum: taughtWords(TEXT_ALIGNMENTS) },
  case: { type: "string", enum: taughtWords(CASES) },
  decoration: { type: "string", enum: taughtWords(DECORATIONS) },
  vertical_trim: {
    type: "boolean",
    description: "trim the box to the cap height; turn it on before centring letters in a shape",
  },
};

/** The families that the project's texts are set in. */
export function fontsUsedInProject(world: EditorWorld): Map<string, Set<string>> {
  const { Deleted, TextStyle } = world.components;
  const used = new Map<string, Set<string>>();
  for (const owner of queryEntities(world, [TextStyle, noneOf(Deleted)])) {
    const family = TextStyle.fontFamily[owner];
    if (!family) continue;
    const weights = used.get(family) ?? new Set();
    // A text without a weight counts as "400": one Inter text in "700" and one without give Inter
    // both weights.
    used.set(family, weights.add(TextStyle.fontWeight[owner] ?? "400"));
  }
  return used;
}

/** A family as its source writes it. */
function resolveFamily(world: EditorWorld, value: string): string {
  // An exact bundled name needs no search. Object.hasOwn keeps inherited keys such as
  // "constructor" from passing as a font.
  if (Object.hasOwn(BUILT_IN_FONTS, value)) return value;
  const asked = value.toLowerCase();
  const sources = [
    Object.keys(BUILT_IN_FONTS),
    googleFontCatalog()?.keys() ?? [],
    fontsUsedInProject(world).keys(),
  ];
  // The first source that knows the family decides its spelling, bundled fonts before Google's and
  // those before the project's. Letter case is ignored in the comparison only; the text gets the
  // name as the source has it.
  for (const source of sources)
    for (const family of source) if (family.toLowerCase() === asked) return family;
  throw new Error(
    `Font ${quoted(value)} is not bundled, not a Google Fonts family and not used in this project. Call list_fonts.`,
  );
}

/**
 * Checked in percent, before the division by 100 below: the patch holds -1 to 10.
 */
const PERCENT: Limits = [-100, 1000];
const LINES: Limits = [0, 12];

/** What the arguments say of a text's style. */
export async function parseTextStyleArgs(world: EditorWorld, args: ToolArguments): Promise<TextStylePatch> {
  // Without it the others are still known.
  await loadGoogleFontCatalog().catch(() => null);
  const family = optionalStringArg(args.font_family);
  // A number is taken as well as a string: 700 becomes "700". The pattern then refuses 450 or
  // 1000.
  const weight = args.font_weight === undefined ? undefined : String(args.font_weight);
  if (weight !== undefined && !/^[1-9]00$/.test(weight))
    throw new Error('"font_weight" is one of 100, 200, 300, 400, 500, 600, 700, 800, 900');
  const spacing = optionalNumberArg(args.letter_spacing, "letter_spacing", PERCENT);
  const patch: TextStylePatch = {
    fontFamily: family && resolveFamily(world, family),
    fontWeight: weight,
    fontStyle:
      typeof args.italic === "boolean" ? (args.italic ? FontStyle.ITALIC : FontStyle.NORMAL) : undefined,
    fontSize: optionalNumberArg(args.font_size, "font_size", FONT_SIZE),
    letterSpacing: spacing === undefined ? undefined : spacing / 100,
    leading: optionalNumberArg(args.line_height, "line_height", LINES),
    textAlign: wordArg(args.align, "align", TEXT_ALIGNMENTS),
    textCase: wordArg(args.case, "case", CASES),
    textDecoration: wordArg(args.decoration, "decoration", DECORATIONS),
    verticalTrim: typeof args.vertical_trim === "boolean" ? Number(args.vertical_trim) : undefined,
  };
  // Only undefined is dropped, so callers can count the keys to see if anything was asked. A
  // line_height of 0 or a vertical_trim of false, kept as 0, stays in the patch.
  return Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined));
}

/** Has the letters at hand that texts are about to be set in: with others they would be measured wrongly. */
export async function loadFontsFor(
  world: EditorWorld,
  call: ToolCall,
  layers: readonly number[],
  { fontFamily, fontWeight, fontStyle }: TextStylePatch,
): Promise<void> {
  // Size, spacing, case and the like need no other font file.
  if (fontFamily === undefined && fontWeight === undefined && fontStyle === undefined) return;
  const { TextStyle } = world.components;
  // What the patch leaves out comes from each layer: with only a weight of "700", every layer
  // loads 700 of its own family.
  await Promise.all(
    layers.map((layer) =>
      call.loadFont(
        fontFamily ?? TextStyle.fontFamily[layer] ?? "Inter",
        fontWeight ?? TextStyle.fontWeight[layer] ?? "400",
        (fontStyle ?? TextStyle.fontStyle[layer]) === FontStyle.ITALIC,
      ),
    ),
  );
}
