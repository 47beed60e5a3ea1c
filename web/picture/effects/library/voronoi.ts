/*
 * Describes moving cells in up to five colors, with a gap between them and a glow inside, each of
 * these two having a color of its own.
 */
import { color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Lights and Stone name no stepsPerColor and so run at the 3 of Cells, the upper limit. Stone also
 * inherits distortion 0.4. Distortion ends at 0.5 and gap at 0.1, so new presets must stay well
 * below 1 there.
 */
export const voronoi = paint({
  key: "voronoi",
  label: "Voronoi",
  group: "Patterns",
  description: "Cells that grow against each other",
  program: (shaders) => shaders.voronoiFragmentShader,
  noise: true,
  moves: true,
  placement: { fit: "none" },
  params: [
    colors(5),
    number("stepsPerColor", "Steps per color", [1, 3], "u_stepsPerColor", { step: 1 }),
    color("colorGlow", "Shadow", "u_colorGlow"),
    color("colorGap", "Gap color", "u_colorGap"),
    number("distortion", "Distortion", [0, 0.5], "u_distortion"),
    number("gap", "Gap", [0, 0.1], "u_gap"),
    number("glow", "Inner shadow", [0, 1], "u_glow"),
  ],
  presets: {
    Cells: {
      colors: ["#ff8247", "#ffe53d"],
      stepsPerColor: 3,
      colorGlow: "#ffffff",
      colorGap: "#2e0000",
      distortion: 0.4,
      gap: 0.04,
      glow: 0,
    },
    Lights: {
      colors: ["#fffffffc", "#bbff00", "#00ffff"],
      colorGlow: "#ff00d0",
      colorGap: "#ff00d0",
      distortion: 0.38,
      gap: 0,
      glow: 1,
    },
    Stone: {
      colors: ["#b8b2a7", "#8d867a", "#d9d4ca"],
      colorGlow: "#4c473f",
      colorGap: "#2c2925",
      gap: 0.025,
      glow: 0.5,
      speed: 0.2,
    },
  },
});
