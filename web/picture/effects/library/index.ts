import type { EffectDefinition } from "../registry/definition";
import { colorPanels } from "./color-panels";
import { dithering } from "./dithering";
import { dotGrid } from "./dot-grid";
import { dotOrbit } from "./dot-orbit";
import { flutedGlass } from "./fluted-glass";
import { gemSmoke } from "./gem-smoke";
import { godRays } from "./god-rays";
import { grainGradient } from "./grain-gradient";
import { halftoneCmyk } from "./halftone-cmyk";
import { halftoneDots } from "./halftone-dots";
import { heatmap } from "./heatmap";
import { imageDithering } from "./image-dithering";
import { liquidMetal } from "./liquid-metal";
import { meshGradient } from "./mesh-gradient";
import { metaballs } from "./metaballs";
import { neuroNoise } from "./neuro-noise";
import { paperTexture } from "./paper-texture";
import { perlinNoise } from "./perlin-noise";
import { pulsingBorder } from "./pulsing-border";
import { simplexNoise } from "./simplex-noise";
import { smokeRing } from "./smoke-ring";
import { spectrumSplit } from "./spectrum-split";
import { spiral } from "./spiral";
import { staticMeshGradient } from "./static-mesh-gradient";
import { staticRadialGradient } from "./static-radial-gradient";
import { swirl } from "./swirl";
import { voronoi } from "./voronoi";
import { warp } from "./warp";
import { water } from "./water";
import { waves } from "./waves";

export { PAINT_GROUPS } from "./paint";

/** The paints of the shader library, in the order in which the picker offers them. */
export const SHADER_PAINTS: readonly EffectDefinition[] = [
  meshGradient,
  staticMeshGradient,
  staticRadialGradient,
  grainGradient,
  warp,
  swirl,
  colorPanels,
  godRays,
  pulsingBorder,
  dotGrid,
  dotOrbit,
  dithering,
  metaballs,
  neuroNoise,
  perlinNoise,
  simplexNoise,
  smokeRing,
  spiral,
  voronoi,
  waves,
  paperTexture,
  flutedGlass,
  water,
  imageDithering,
  halftoneDots,
  halftoneCmyk,
  spectrumSplit,
  heatmap,
  liquidMetal,
  gemSmoke,
];
