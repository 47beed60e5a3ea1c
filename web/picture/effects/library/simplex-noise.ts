/*
 * Describes moving contour bands in up to ten colors, with a step count per color and a softness
 * between bands.
 */
import { number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Contours sets softness to 0, and Atlas, which names none, inherits it; Bubblegum goes to the
 * other end with 1. Scale 0.6 applies to all three.
 */
export const simplexNoise = paint({
  key: "simplex-noise",
  label: "Simplex noise",
  group: "Patterns",
  description: "Soft contours that flow like a map",
  program: (shaders) => shaders.simplexNoiseFragmentShader,
  moves: true,
  placement: { fit: "none", scale: 0.6 },
  params: [
    colors(10),
    number("stepsPerColor", "Steps per color", [1, 10], "u_stepsPerColor", { step: 1 }),
    number("softness", "Softness", [0, 1], "u_softness"),
  ],
  presets: {
    Contours: {
      colors: ["#4449cf", "#ffd1e0", "#f94346", "#ffd36b", "#ffffff"],
      stepsPerColor: 2,
      softness: 0,
    },
    Bubblegum: { colors: ["#ffffff", "#ff9e9e", "#5f57ff", "#00f7ff"], stepsPerColor: 1, softness: 1 },
    Atlas: { colors: ["#1d3d2f", "#4f7a54", "#b9c98a", "#efe5c0"], stepsPerColor: 4, speed: 0.3 },
  },
});
