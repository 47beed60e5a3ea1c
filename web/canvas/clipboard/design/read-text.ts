/*
 * Reads a text node into its characters, one base style and ranges that hold what parts of it have
 * of their own. Styles of parts are looked up by the id that each character carries, while list
 * marks come from the line it stands on, so ranges are cut wherever either may change. Line
 * heights and letter spacing become shares of the font size, which is why the base size must be
 * known before the parts are read.
 */
import { isItalicStyleName, weightNumberFromStyleName } from "@document/fonts";
import type { DesignText, DesignTextStyle } from "./nodes";
import { colourNumber } from "./paints";
import type { RawNode, RawTextStyle } from "./raw";

const DEFAULT_SIZE = 12;
/** What fonts take for a line by themselves, roughly: a share of it can't be told without the font. */
const NATURAL_LINE = 1.2;
const CASES: Record<string, string> = { SMALL_CAPS_FORCED: "small-caps" };
const LISTS: Record<string, string> = { ORDERED_LIST: "number", UNORDERED_LIST: "bullet" };

function leadingOf({ value, units }: NonNullable<RawTextStyle["lineHeight"]>, size: number): number {
  if (units === "PIXELS") return value / size;
  if (units === "RAW") return value;
  // At 100 percent this gives 0, which stands for the font's own line height; 150 percent becomes
  // 1.5 times 1.2, or 1.8.
  return value === 100 ? 0 : (value / 100) * NATURAL_LINE;
}

function featuresOf({ toggledOnOTFFeatures: on = [], toggledOffOTFFeatures: off = [] }: RawTextStyle) {
  // Names that aren't four word characters are dropped. SS01 on and LIGA off give "ss01" 1, "liga"
  // 0.
  const tags = (names: readonly string[], state: number) =>
    names.filter((name) => /^\w{4}$/.test(name)).map((name) => `"${name.toLowerCase()}" ${state}`);
  return [...tags(on, 1), ...tags(off, 0)].join(", ");
}

/** The style of a text, or with `base` what a part of it has of its own. */
function readStyle(raw: RawTextStyle, baseSize = DEFAULT_SIZE): DesignTextStyle {
  const style: DesignTextStyle = {};
  const { fontName, fontSize, lineHeight, letterSpacing, textCase, textDecoration } = raw;
  // A part without a size of its own still needs a divisor: 24 pixels of line height in a text of
  // size 16 make 1.5. The size itself is set further down only if the part has one, so it isn't
  // taken for an override.
  const size = fontSize && fontSize > 0 ? fontSize : baseSize;
  if (fontName) {
    style.family = fontName.family;
    style.weight = Math.round(weightNumberFromStyleName(fontName.style ?? "") / 100) * 100;
    style.italic = isItalicStyleName(fontName.style ?? "");
  }
  if (fontSize) style.size = size;
  if (lineHeight) style.leading = leadingOf(lineHeight, size);
  if (letterSpacing) {
    const { value, units } = letterSpacing;
    style.tracking = units === "PIXELS" ? value / size : units === "PERCENT" ? value / 100 : value;
  }
  if (textCase) style.case = CASES[textCase] ?? textCase.toLowerCase().replaceAll("_", "-");
  if (textDecoration) style.decoration = textDecoration.toLowerCase();
  const openType = featuresOf(raw);
  if (openType) style.openType = openType;
  return style;
}

export function readText(node: RawNode): DesignText {
  const { textData } = node;
  const chars = textData?.characters ?? "";
  const base = readStyle({ ...node, fillPaints: undefined });
  const size = base.size ?? DEFAULT_SIZE;
  const styles = new Map(
    (textData?.styleOverrideTable ?? []).map((raw) => {
      const style = readStyle(raw, size);
      // The first visible solid fill with a colour decides; other fills don't reach the style.
      const own = raw.fillPaints?.find(
        ({ type, visible, color }) => type === "SOLID" && visible !== false && color,
      );
      return [raw.styleID ?? 0, own ? { ...style, color: colourNumber(own.color!) } : style] as const;
    }),
  );
  const ids = textData?.characterStyleIDs ?? [];
  const ranges: { start: number; end: number; style: DesignTextStyle }[] = [];
  let start = 0;
  for (const [index, paragraph] of chars.split("\n").entries()) {
    // The break belongs to the line that it ends.
    const end = Math.min(chars.length, start + paragraph.length + 1);
    // In "ab\ncd" the first line covers 0 to 3 and the second 3 to 5, where the minimum makes up
    // for the missing last break.
    const { lineType = "", indentationLevel } = textData?.lines?.[index] ?? {};
    const list = LISTS[lineType] && { list: LISTS[lineType], listLevel: indentationLevel ?? 1 };
    for (let at = start; at < end; ) {
      // Characters past the end of the ids count as style 0, which adds nothing unless the table
      // has an entry for it.
      const id = ids[at] ?? 0;
      let next = at + 1;
      while (next < end && (ids[next] ?? 0) === id) next++;
      const style = { ...styles.get(id), ...list };
      if (Object.keys(style).length > 0) ranges.push({ start: at, end: next, style });
      at = next;
    }
    start = end;
  }
  const align = node.textAlignHorizontal?.toLowerCase();
  // The size comes before the spread so that the node's own wins and 12 is left where it has none.
  return {
    chars,
    style: { size, ...base },
    ranges,
    align: align === "justified" ? "justify" : align,
    valign: node.textAlignVertical === "CENTER" ? "middle" : node.textAlignVertical?.toLowerCase(),
    grow: { WIDTH_AND_HEIGHT: "auto", HEIGHT: "height" }[node.textAutoResize ?? ""] ?? "fixed",
    paragraphSpacing: node.paragraphSpacing,
    paragraphIndent: node.paragraphIndent,
    listSpacing: node.listSpacing,
    hangingList: node.hangingList,
  };
}
