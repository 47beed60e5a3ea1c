/** Feature tags with their state, in the order in which the text first names them. */
export type OpenTypeFeatures = Record<string, boolean>;

const SETTING = /["']?([A-Za-z0-9]{4})["']?(?:\s+(on|off|-?\d+))?/i;

/** The feature text that a style stores, or the same as a record of tags. */
export type FeatureSettings = string | Record<string, boolean | number> | null | undefined;

/** Reads a feature text such as `"tnum" 1, "liga" off`; a tag without a value is on. */
export function parseOpenTypeFeatures(text: FeatureSettings): OpenTypeFeatures {
  const features: OpenTypeFeatures = {};
  if (text && typeof text === "object") {
    for (const [tag, on] of Object.entries(text)) features[tag] = Boolean(on);
    return features;
  }
  for (const part of (text ?? "").split(",")) {
    const match = SETTING.exec(part.trim());
    if (!match) continue;
    const value = match[2]?.toLowerCase();
    features[match[1]] = value === undefined || (value !== "off" && value !== "0");
  }
  return features;
}

export function formatOpenTypeFeatures(features: OpenTypeFeatures): string {
  return Object.entries(features)
    .map(([tag, on]) => `"${tag}" ${on ? 1 : 0}`)
    .join(", ");
}

/** Merges feature texts into one; later settings win. */
export function mergeFeatureTexts(texts: readonly FeatureSettings[]): string {
  const named = texts.filter((text) => text);
  if (named.length === 0) return "";
  return formatOpenTypeFeatures(Object.assign({}, ...named.map(parseOpenTypeFeatures)));
}

/** The feature text with one tag switched over; a tag that it doesn't name is switched on. */
export function toggleOpenTypeFeature(text: FeatureSettings, tag: string): string {
  const features = parseOpenTypeFeatures(text);
  features[tag] = !features[tag];
  return formatOpenTypeFeatures(features);
}

/** The tags that the text asks for and that a face does not offer. */
export function unsupportedOpenTypeFeatures(text: FeatureSettings, available: readonly string[]): string[] {
  return Object.entries(parseOpenTypeFeatures(text))
    .filter(([tag, on]) => on && !available.includes(tag))
    .map(([tag]) => tag);
}
