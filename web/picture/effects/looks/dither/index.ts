/*
 * Registers the dither effect and joins its settings, its shader and its drawing on the processor
 * into one definition.
 */
import type { EffectDefinition } from "../../registry/definition";
import { look } from "../kit/look";
import { renderDitherCpu } from "./draw";
import { ditherRunsOnCpu } from "./methods";
import { deriveDitherUniforms } from "./palettes";
import { DITHER_PARAMS, DITHER_PRESETS, type DitherParams } from "./params";
import { DITHER_FRAGMENT } from "./shader";

export const dither: EffectDefinition = {
  ...look("Redraw"),
  key: "dither",
  label: "Dither",
  description:
    "The picture as dots of a few inks — error diffusion, ordered matrices, halftone screens, retro palettes",
  fragment: DITHER_FRAGMENT,
  mipmaps: true,
  cpu: renderDitherCpu,
  // Error diffusion needs the dots before it, and blue noise reads a tile the shader does not
  // have, so both go to the processor.
  engine: ({ algo }) => (ditherRunsOnCpu(algo) ? "cpu" : "gpu"),
  readsTime: ({ animNoise }) => animNoise === true,
  derive: (params) => deriveDitherUniforms(params as unknown as DitherParams),
  params: DITHER_PARAMS,
  presets: DITHER_PRESETS,
};
