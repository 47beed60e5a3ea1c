/*
 * Keeps one style in memory, shared by all worlds. Each call to `rememberTextStyle` replaces it
 * whole, so no field of an earlier text lingers; until the first call it is null.
 */
import type { EditorWorld } from "@engine/world/core";
import type { TextStylePatch } from "./keys";
import { colorFillOf } from "./ranges";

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
  const { TextStyle, Color } = world.components;
  const style: Record<string, unknown> = {};
  for (const key of REMEMBERED) {
    const value = TextStyle[key][text];
    // Unset fields are left out, while 0 is kept as a real value.
    if (value !== undefined) style[key] = value;
  }
  const fill = colorFillOf(world, text);
  // The colour is null when `colorFillOf` finds no fill for the text.
  preset = { style, color: fill === null ? null : Color[fill] };
}
