/*
 * Turns the text of a design node into the fields stored for a text layer. A node first goes
 * through normalizeDesignText, which fills gaps and replaces unknown choices; designTextFields
 * relies on that result and adds the style given beside it. The style goes through
 * designTextStyleFields, which writes only what it finds stated, so it also takes a partial style.
 * Lookup tables translate the design's words into the world's enums, and no state is kept between
 * calls.
 */
import {
  FontStyle,
  ListStyle,
  TextAlign,
  TextBaseline,
  TextCase,
  TextDecoration,
} from "@document/world/core";
import { type Fields, sizeOf } from "./fields";
import type { DesignNode, DesignText, DesignTextStyle } from "./nodes";
import { numberOr, round } from "./numbers";

export const DESIGN_TEXT_DEFAULTS = {
  family: "Inter",
  weight: 400,
  italic: false,
  size: 16,
  leading: 0,
  tracking: 0,
  case: "original",
  decoration: "none",
} as const satisfies DesignTextStyle;

const CASES: Record<string, TextCase> = {
  original: TextCase.ORIGINAL,
  upper: TextCase.UPPER,
  lower: TextCase.LOWER,
  title: TextCase.TITLE,
  "small-caps": TextCase.SMALL_CAPS,
};
const DECORATIONS: Record<string, TextDecoration> = {
  none: TextDecoration.NONE,
  underline: TextDecoration.UNDERLINE,
  strikethrough: TextDecoration.STRIKETHROUGH,
};

/**
 * The words accepted in normalizeDesignText must match these keys: one added only here would still
 * be turned into "left" before the lookup.
 */
const ALIGNMENTS: Record<string, TextAlign> = {
  left: TextAlign.LEFT,
  center: TextAlign.CENTER,
  right: TextAlign.RIGHT,
  justify: TextAlign.JUSTIFY,
};
const BASELINES: Record<string, TextBaseline> = {
  top: TextBaseline.TOP,
  middle: TextBaseline.MIDDLE,
  bottom: TextBaseline.BOTTOM,
};

/** A text whose fields are all there and hold what they may. */
export function normalizeDesignText({ text }: DesignNode) {
  // A node without text becomes an empty text in the default style. The source is spread first so
  // that the checked fields below replace its own. Ranges need finite ends and some length: 3 to 3
  // is dropped, 3 to 4 stays.
  const source: Partial<DesignText> = text ?? {};
  const { align = "", valign = "", grow = "" } = source;
  return {
    ...source,
    chars: source.chars ?? "",
    style: { ...DESIGN_TEXT_DEFAULTS, ...source.style } as DesignTextStyle,
    ranges: (source.ranges ?? []).filter(
      ({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start,
    ),
    align: ["left", "center", "right", "justify"].includes(align) ? align : "left",
    valign: ["top", "middle", "bottom"].includes(valign) ? valign : "top",
    grow: grow === "height" || grow === "fixed" ? grow : "auto",
    paragraphSpacing: numberOr(source.paragraphSpacing),
    paragraphIndent: numberOr(source.paragraphIndent),
    listSpacing: numberOr(source.listSpacing),
  };
}

/** The stored style of a text, or of a part of one: only what the design style says. */
export function designTextStyleFields(style: DesignTextStyle): Fields {
  const fields: Fields = {};
  const { weight, size, leading, tracking, list, openType } = style;
  if (style.family) fields.fontFamily = style.family;
  if (Number.isFinite(weight)) fields.fontWeight = String(weight);
  if (style.italic !== undefined) fields.fontStyle = style.italic ? FontStyle.ITALIC : FontStyle.NORMAL;
  if (Number.isFinite(size) && size! > 0) fields.fontSize = round(size!, 2);
  if (Number.isFinite(leading)) fields.leading = round(leading!, 4);
  // Zero counts as stated, so a tracking of 0 is written, while a size must be above 0.
  if (Number.isFinite(tracking)) {
    fields.letterSpacing = round(tracking!, 4);
    fields.letterSpacingUnit = 1;
  }
  // A word missing from the table leaves the field out instead of resetting it.
  const textCase = CASES[style.case ?? ""];
  if (textCase !== undefined) fields.textCase = textCase;
  const decoration = DECORATIONS[style.decoration ?? ""];
  if (decoration !== undefined) fields.textDecoration = decoration;
  if (list !== undefined) {
    fields.listStyle =
      list === "number" ? ListStyle.NUMBER : list === "bullet" ? ListStyle.BULLET : ListStyle.NONE;
    // Levels are whole and start at 1: 2.6 gives 3, and -2 gives 1.
    fields.listLevel = Math.max(1, Math.round(numberOr(style.listLevel, 1)));
  }
  if (typeof openType === "string") fields.openType = openType;
  return fields;
}

/** What a text layer is beside its place; `style` is that of the whole text. */
export function designTextFields(
  node: DesignNode,
  text: ReturnType<typeof normalizeDesignText>,
  style: DesignTextStyle,
): Fields {
  const { path, grow } = text;
  // Spacings of 0 are left out: 0, 12 and 0 store only paragraphIndent.
  const spacing = Object.fromEntries(
    (["paragraphSpacing", "paragraphIndent", "listSpacing"] as const).flatMap((name) =>
      text[name] === 0 ? [] : [[name, round(text[name], 2)]],
    ),
  );
  // Without a path, "auto" stores no Size, "fixed" stores Size, and "height" adds AutoHeight to
  // it. A path brings Size and TextPath whatever grow says, and rules out AutoHeight.
  return {
    Chars: text.chars,
    TextStyle: {
      ...designTextStyleFields(style),
      textAlign: ALIGNMENTS[text.align],
      textBaseline: BASELINES[text.valign],
      lineHeightUnit: 2,
      ...spacing,
      ...(text.hangingList && { hangingList: 1 }),
    },
    ...((grow !== "auto" || path) && { Size: sizeOf(node) }),
    ...(grow === "height" && !path && { AutoHeight: true }),
    ...(path && {
      TextPath: {
        path: { paths: path.paths.map(({ d }) => ({ d })), w: path.w ?? node.w, h: path.h ?? node.h },
        start: numberOr(path.start),
        offset: 0,
      },
    }),
  };
}
