import { LOOK_EFFECTS } from "../looks";
import type { EffectDefinition } from "../registry/definition";
import { chromaticAberration } from "./chromatic-aberration";
import { edgeBlur } from "./edge-blur";
import { glow } from "./glow";
import { lensDistortion } from "./lens-distortion";
import { pathVisualizer } from "./path-visualizer";
import { perspective3d } from "./perspective-3d";
import { refraction } from "./refraction";
import { repeat } from "./repeat";
import { transform3d } from "./transform-3d";
import { vignette } from "./vignette";

/** The effects that layers take, in the order in which the picker offers those of a group. A new one is its file and a line here. */
export const LAYER_EFFECTS: readonly EffectDefinition[] = [
  edgeBlur,
  refraction,
  chromaticAberration,
  lensDistortion,
  glow,
  vignette,
  ...LOOK_EFFECTS,
  pathVisualizer,
  transform3d,
  perspective3d,
  repeat,
];
