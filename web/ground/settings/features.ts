/**
 * Features that this build leaves out. A key in the set switches its feature off; places that offer a feature
 * ask here first.
 */
const switchedOff = new Set<string>([
  // Nobody adds sound to films yet.
  "genai.add-audio",
]);

export const isFeatureOff = (key: string): boolean => switchedOff.has(key);
