/*
 * Describes a moving gradient of up to seven colors over a background, with grain along the edges
 * of a chosen shape. The box is covered rather than fitted inside, because the placement here
 * replaces the "contain" that paint() starts from.
 */
import { choice, color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Each preset names all of the paint's own settings, so a change to Corners does not alter the
 * look of the others. Ripple also sets scale to 0.5, where the rest stay at 1. Shapes count from
 * 1, corners being sent as 4.
 */
export const grainGradient = paint({
  key: "grain-gradient",
  label: "Grain gradient",
  group: "Gradients",
  description: "Colors that break up into grain along their edges",
  // The noise flag below belongs to the definition and is not the setting with the key "noise",
  // which is a strength from 0 to 1 sent as u_noise.
  program: (shaders) => shaders.grainGradientFragmentShader,
  noise: true,
  moves: true,
  placement: { fit: "cover" },
  params: [
    color("colorBack", "Background", "u_colorBack"),
    colors(7),
    number("softness", "Softness", [0, 1], "u_softness"),
    number("intensity", "Intensity", [0, 1], "u_intensity"),
    number("noise", "Noise", [0, 1], "u_noise"),
    choice("shape", "Shape", ["wave", "dots", "truchet", "corners", "ripple", "blob", "sphere"], {
      uniform: "u_shape",
      map: { wave: 1, dots: 2, truchet: 3, corners: 4, ripple: 5, blob: 6, sphere: 7 },
    }),
  ],
  presets: {
    Corners: {
      colorBack: "#000000",
      colors: ["#7300ff", "#eba8ff", "#00bfff", "#2a00ff"],
      softness: 0.5,
      intensity: 0.5,
      noise: 0.25,
      shape: "corners",
    },
    Wave: {
      colorBack: "#000a0f",
      colors: ["#c4730b", "#bdad5f", "#d8ccc7"],
      softness: 0.7,
      intensity: 0.15,
      noise: 0.5,
      shape: "wave",
    },
    Planet: {
      colorBack: "#0a0000",
      colors: ["#6f0000", "#0080ff", "#f2ebc9", "#33cc33"],
      softness: 1,
      intensity: 0.3,
      noise: 0.3,
      shape: "sphere",
    },
    Ripple: {
      colorBack: "#140a00",
      colors: ["#6f0000", "#0080ff", "#f2ebc9"],
      softness: 0.4,
      intensity: 0.3,
      noise: 0.15,
      shape: "ripple",
      scale: 0.5,
    },
  },
});
