/*
 * Describes moving bands of up to ten colors, laid out as checks, stripes or an edge and then
 * folded by distortion and repeated swirls. No placement is given, so it starts centered at scale
 * 1 with fit "contain".
 */
import { choice, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Ink leaves out swirlIterations and gets the 10 of Violet, the first preset, so reordering the
 * presets would change it. A color may stand in the list more than once, as #121212 does in
 * Violet. Patterns count from 0, so checks is sent as 0.
 */
export const warp = paint({
  key: "warp",
  label: "Warp",
  group: "Gradients",
  description: "Bands of color, folded into each other like marble",
  program: (shaders) => shaders.warpFragmentShader,
  noise: true,
  moves: true,
  params: [
    colors(10),
    number("proportion", "Proportion", [0, 1], "u_proportion"),
    number("softness", "Softness", [0, 1], "u_softness"),
    number("distortion", "Distortion", [0, 1], "u_distortion"),
    number("swirl", "Swirl", [0, 1], "u_swirl"),
    number("swirlIterations", "Swirl layers", [0, 20], "u_swirlIterations", { step: 1 }),
    choice("shape", "Pattern", ["checks", "stripes", "edge"], {
      uniform: "u_shape",
      map: { checks: 0, stripes: 1, edge: 2 },
    }),
    number("shapeScale", "Pattern size", [0, 1], "u_shapeScale"),
  ],
  presets: {
    Violet: {
      colors: ["#121212", "#9470ff", "#121212", "#8838ff"],
      proportion: 0.45,
      softness: 1,
      distortion: 0.25,
      swirl: 0.8,
      swirlIterations: 10,
      shape: "checks",
      shapeScale: 0.1,
    },
    Cauldron: {
      colors: ["#a7e58b", "#324472", "#0a180d"],
      proportion: 0.64,
      softness: 1,
      distortion: 0.2,
      swirl: 0.86,
      swirlIterations: 7,
      shape: "edge",
      shapeScale: 0.6,
    },
    Ink: {
      colors: ["#ffffff", "#111314"],
      proportion: 0.5,
      softness: 0.1,
      distortion: 0.3,
      swirl: 0.6,
      shape: "stripes",
      shapeScale: 0.3,
    },
  },
});
