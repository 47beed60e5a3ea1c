/** The headings of the picker of effects, from top to bottom. Each effect names its own. */
export const EFFECT_GROUPS = [
  "Blur",
  "Lens",
  "Light",
  "3D",
  "Adjust",
  "Redraw",
  "Repeat",
  "Film",
  "Follow",
  "Path",
] as const;
export type EffectGroup = (typeof EFFECT_GROUPS)[number];
