import type { EditorWorld } from "@engine/world/core";
import type { GoogleFont } from "./google";
import type { InstalledFace } from "./installed";

/** What menus need to offer weights and to keep a slow font load from undoing a newer choice. */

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

export const fontStyleKey = (weight: string | number, italic: boolean): string =>
  `${weight}${italic ? "i" : ""}`;

export const parseFontStyleKey = (key: string): { weight: string; italic: boolean } => ({
  weight: key.replace(/i$/, ""),
  italic: key.endsWith("i"),
});

const weightLabel = (weight: number, italic: boolean): string => {
  const name = FONT_WEIGHT_NAMES[weight] ?? String(weight);
  if (!italic) return name;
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
  return [...upright, ...italic].map((face, index) => ({
    value: fontStyleKey(face.weight, face.italic),
    label: face.styleName,
    ...(index === upright.length && index > 0 ? { groupStart: true } : {}),
  }));
}

const requests = new WeakMap<EditorWorld, Map<string, object>>();

const requestsOf = (world: EditorWorld): Map<string, object> => {
  let map = requests.get(world);
  if (!map) {
    map = new Map();
    requests.set(world, map);
  }
  return map;
};

/** Marks a request of one kind for some layers; the result tells which of them no newer one has taken over. */
export function takeFontRequestToken(
  world: EditorWorld,
  kind: string,
  entities: readonly number[],
): () => number[] {
  const current = requestsOf(world);
  const token = {};
  for (const eid of entities) current.set(`${kind}:${eid}`, token);
  return () => entities.filter((eid) => current.get(`${kind}:${eid}`) === token);
}

/** Notes the newest style request of some layers; the result tells whether a layer has had another since. */
export function snapshotFontStyleTokens(
  world: EditorWorld,
  entities: readonly number[],
): (eid: number) => boolean {
  const current = requestsOf(world);
  const noted = new Map(entities.map((eid) => [eid, current.get(`style:${eid}`)]));
  return (eid) => current.get(`style:${eid}`) !== noted.get(eid);
}
