/*
 * Describes a tilt in space through parameters alone, with an empty shader and no image, so the
 * transform3d flag is what marks it. Angles, depth, perspective and origin have controls, while
 * the hidden reference size comes from measuring the layer.
 */
import type { EffectDefinition } from "../registry/definition";
import { number, toggle } from "../registry/params";

const turn = { step: 1, unit: "°" };
const share = { step: 1, unit: "%" };

/**
 * Default has all three angles and the depth at 0, so the layer starts out flat, with its origin
 * in the middle at 50, 50.
 */
export const transform3d: EffectDefinition = {
  key: "transform-3d",
  label: "3D transform",
  group: "3D",
  description: "Tilts the layer in space: rotate it on any axis, with perspective. The layer stays editable",
  fragment: "",
  image: null,
  transform3d: true,
  // Uses the longer side, so 200 by 500 gives 500; swapping width and height leaves it the same.
  measure: ({ width, height }) => ({ refSize: Math.max(width, height) }),
  params: [
    number("rotateX", "Rotate X", [-180, 180], null, turn),
    number("rotateY", "Rotate Y", [-180, 180], null, turn),
    number("rotateZ", "Rotate Z", [-180, 180], null, turn),
    number("depth", "Depth", [-2000, 2000], null, { step: 1, isLength: true }),
    number("perspective", "Perspective", [0, 100], null, share),
    number("originX", "Origin X", [0, 100], null, share),
    number("originY", "Origin Y", [0, 100], null, share),
    toggle("backface", "Show back"),
    number("refSize", "Reference size", [0, 100_000], null, { hidden: true, isLength: true }),
  ],
  presets: [
    {
      name: "Default",
      params: {
        rotateX: 0,
        rotateY: 0,
        rotateZ: 0,
        depth: 0,
        perspective: 40,
        originX: 50,
        originY: 50,
        backface: true,
        refSize: 0,
      },
    },
  ],
};
