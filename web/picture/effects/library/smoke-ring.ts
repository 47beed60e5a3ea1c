/*
 * Describes a moving ring of smoke in up to ten colors over a background, shaped by radius,
 * thickness and inner fill and broken up by layered noise.
 */
import { color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Solar takes its black background from Ring, and Mist its radius 0.25 and all noise settings.
 * Solar's last color ends in 66, an alpha of 102 out of 255, or 0.4. Thickness and noise size
 * start at 0.01, so neither can be set to 0.
 */
export const smokeRing = paint({
  key: "smoke-ring",
  label: "Smoke ring",
  group: "Patterns",
  description: "A ring of smoke that never settles",
  program: (shaders) => shaders.smokeRingFragmentShader,
  noise: true,
  moves: true,
  placement: { scale: 0.8 },
  params: [
    color("colorBack", "Background", "u_colorBack"),
    colors(10),
    number("radius", "Radius", [0, 1], "u_radius"),
    number("thickness", "Thickness", [0.01, 1], "u_thickness"),
    number("innerShape", "Inner fill", [0, 4], "u_innerShape"),
    number("noiseScale", "Noise size", [0.01, 5], "u_noiseScale"),
    number("noiseIterations", "Noise layers", [1, 8], "u_noiseIterations", { step: 1 }),
  ],
  presets: {
    Ring: {
      colorBack: "#000000",
      colors: ["#ffffff"],
      radius: 0.25,
      thickness: 0.65,
      innerShape: 0.7,
      noiseScale: 3,
      noiseIterations: 8,
    },
    Solar: {
      colors: ["#ffffff", "#ffca0a", "#fc6203", "#fc620366"],
      radius: 0.4,
      thickness: 0.8,
      innerShape: 4,
      noiseScale: 2,
      noiseIterations: 3,
    },
    Mist: { colorBack: "#dfe7ea", colors: ["#5d7280", "#93a7b3"], thickness: 0.4, speed: 0.5 },
  },
});
