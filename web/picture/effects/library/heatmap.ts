/*
 * Describes moving heat colors running through a logo. The picture is asked for in its "heatmap"
 * form and with mipmaps, and paint() adapts the shader's picture reads at the edge.
 */
import { color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Sepia changes colors, noise and speed alone; the black background, contour 0.5 and both glows at
 * 0.5 come from Thermal, the first preset.
 */
export const heatmap = paint({
  key: "heatmap",
  label: "Heatmap",
  group: "Logo effects",
  description: "Heat that runs through a logo",
  program: (shaders) => shaders.heatmapFragmentShader,
  image: "heatmap",
  mipmaps: true,
  moves: true,
  placement: { scale: 0.75 },
  params: [
    color("colorBack", "Background", "u_colorBack"),
    colors(10),
    number("contour", "Contour", [0, 1], "u_contour"),
    number("angle", "Angle", [0, 360], "u_angle", { step: 1, unit: "°" }),
    number("noise", "Noise", [0, 1], "u_noise"),
    number("innerGlow", "Inner glow", [0, 1], "u_innerGlow"),
    number("outerGlow", "Outer glow", [0, 1], "u_outerGlow"),
  ],
  presets: {
    Thermal: {
      colorBack: "#000000",
      colors: ["#112069", "#1f3ba2", "#3265e7", "#6bd8ff", "#ffe77a", "#ff9a1f", "#ff4d00"],
      contour: 0.5,
      angle: 0,
      noise: 0,
      innerGlow: 0.5,
      outerGlow: 0.5,
    },
    Sepia: { colors: ["#997f45", "#ffffff"], noise: 0.75, speed: 0.5 },
  },
});
