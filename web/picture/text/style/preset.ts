/*
 * Keeps one text's own style and colour in memory as the preset for the next text. The preset is
 * shared by all worlds and is null until a text is first remembered.
 */
import type { EditorWorld } from "@document/world/core";
import type { TextStylePatch } from "./keys";
import { styleAtPosition } from "./ranges";

const REMEMBERED = [
  "leading",
  "fontSize",
  "fontFamily",
  "fontWeight",
  "fontStyle",
  "textAlign",
  "textBaseline",
  "textCase",
  "letterSpacing",
  "paragraphSpacing",
  "paragraphIndent",
  "verticalTrim",
  "listStyle",
  "textPosition",
  "lineHeightUnit",
] as const;

export interface TextStylePreset {
  style: TextStylePatch;
  color: number | null;
}

let preset: TextStylePreset | null = null;

/** The style in which the next new text is written: that of the text written last. */
export const rememberedTextStyle = (): TextStylePreset | null => preset;

export function rememberTextStyle(world: EditorWorld, text: number): void {
  // Position −1 lies in no range, so styles given to single characters stay out.
  const { color = null, ...written } = styleAtPosition(world, text, -1);
  // Unset fields are dropped, so the preset holds no undefined values.
  const style = Object.fromEntries(
    REMEMBERED.flatMap((key) => (written[key] === undefined ? [] : [[key, written[key]]])),
  );
  preset = { style, color };
}
