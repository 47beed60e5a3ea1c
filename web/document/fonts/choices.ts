/*
 * Weights of a web family, or the installed faces of a local one, become menu options with upright
 * styles first and italic ones after. Each option's value packs weight and slope into one key,
 * which can be taken apart again once chosen. Web options are labelled by weight number, local
 * ones by the face's own style name.
 */
import type { GoogleFont } from "./google";
import type { InstalledFace } from "./installed";

/** What menus need to offer weights. */

export const FONT_WEIGHT_NAMES: Readonly<Record<string, string>> = {
  "100": "Thin",
  "200": "Extra light",
  "300": "Light",
  "400": "Regular",
  "500": "Medium",
  "600": "Semibold",
  "700": "Bold",
  "800": "Extra bold",
  "900": "Black",
};

export interface WeightOption {
  value: string;
  label: string;
  /** Marks the first option of a group. */
  groupStart?: boolean;
}

/**
 * Weight 700 gives "700" upright and "700i" italic; `parseFontStyleKey` relies on that trailing
 * "i".
 */
export const fontStyleKey = (weight: string | number, italic: boolean): string =>
  `${weight}${italic ? "i" : ""}`;

export const parseFontStyleKey = (key: string): { weight: string; italic: boolean } => ({
  weight: key.replace(/i$/, ""),
  italic: key.endsWith("i"),
});

const weightLabel = (weight: number, italic: boolean): string => {
  const name = FONT_WEIGHT_NAMES[weight] ?? String(weight);
  if (!italic) return name;
  // Weight 400 reads "Italic" rather than "Regular italic"; a weight without a name, such as 450,
  // reads "450 italic".
  return weight === 400 ? "Italic" : `${name} italic`;
};

const options = (weights: readonly number[], italics: readonly number[]): WeightOption[] => [
  ...weights.map((weight) => ({
    value: fontStyleKey(weight, false),
    label: weightLabel(weight, false),
  })),
  ...italics.map((weight, index) => ({
    value: fontStyleKey(weight, true),
    label: weightLabel(weight, true),
    ...(index === 0 && weights.length > 0 ? { groupStart: true } : {}),
  })),
];

export const googleFamilyWeightOptions = (font: GoogleFont): WeightOption[] =>
  options(font.weights, font.italics);

export function localFamilyWeightOptions(faces: readonly InstalledFace[]): WeightOption[] {
  const upright = faces.filter((face) => !face.italic);
  const italic = faces.filter((face) => face.italic);
  // The first italic lands at index `upright.length`. In a family of italics alone that is 0, and
  // no group is started.
  return [...upright, ...italic].map((face, index) => ({
    value: fontStyleKey(face.weight, face.italic),
    label: face.styleName,
    ...(index === upright.length && index > 0 ? { groupStart: true } : {}),
  }));
}
