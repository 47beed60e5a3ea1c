/*
 * Describes a shared vanishing point through parameters alone, with an empty shader and no image.
 * The perspective3d flag sets it apart, and measuring the layer supplies the one hidden value.
 */
import type { EffectDefinition } from "../registry/definition";
import { number, toggle } from "../registry/params";

const share = { step: 1, unit: "%" };

export const perspective3d: EffectDefinition = {
  key: "perspective-3d",
  label: "Perspective",
  group: "3D",
  description: "One vanishing point for every tilted layer inside, so they read as one space",
  fragment: "",
  image: null,
  perspective3d: true,
  // Uses the longer side, so 300 by 120 gives 300. The key must match the hidden refSize parameter
  // below.
  measure: ({ width, height }) => ({ refSize: Math.max(width, height) }),
  params: [
    number("perspective", "Perspective", [0, 100], null, share),
    number("originX", "Origin X", [0, 100], null, share),
    number("originY", "Origin Y", [0, 100], null, share),
    toggle("preserve3d", "Preserve 3D"),
    number("refSize", "Reference size", [0, 100_000], null, { hidden: true, isLength: true }),
  ],
  presets: [
    {
      name: "Default",
      params: { perspective: 80, originX: 50, originY: 50, preserve3d: false, refSize: 0 },
    },
  ],
};
