import type { ComponentData, EditorWorld } from "@document/world/core";

type TextStyleFields = ComponentData<EditorWorld["components"]["TextStyle"]>;

/** Some style fields of a text, with its colour. */
export type TextStylePatch = TextStyleFields & { color?: number };
export type TextStyleKey = keyof TextStyleFields;

/** They belong to a paragraph and lie on ranges over its first character. */
export const PARAGRAPH_KEYS = ["listStyle", "listLevel"] as const satisfies readonly TextStyleKey[];

/** They hold for a text as a whole. */
export const WHOLE_TEXT_KEYS = [
  "leading",
  "textAlign",
  "textBaseline",
  "paragraphSpacing",
  "paragraphIndent",
  "verticalTrim",
  "listSpacing",
  "hangingList",
  "lineHeightUnit",
] as const satisfies readonly TextStyleKey[];

export const CHARACTER_KEYS = [
  "fontSize",
  "fontFamily",
  "fontWeight",
  "fontStyle",
  "textCase",
  "letterSpacing",
  "textDecoration",
  "openType",
  "textPosition",
] as const satisfies readonly TextStyleKey[];

export const TEXT_STYLE_KEYS = [...WHOLE_TEXT_KEYS, ...PARAGRAPH_KEYS, ...CHARACTER_KEYS] as const;

/** The given keys of a patch that have a value; null when there are none. */
export function pickStyle(patch: TextStylePatch, keys: readonly string[]): TextStylePatch | null {
  const picked = Object.entries(patch).filter(([key, value]) => value !== undefined && keys.includes(key));
  return picked.length > 0 ? Object.fromEntries(picked) : null;
}
