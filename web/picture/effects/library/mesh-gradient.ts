/*
 * Describes a drifting mesh of up to ten colors with distortion, swirl and two kinds of grain;
 * there is no background color among its settings. With no placement given, it stands in the
 * middle at scale 1 and fit "contain".
 */
import { number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Dusk gives the defaults, so Linen swirls at 0.1 and Lagoon has no grain. Dusk and Lagoon run at
 * speed 1, Ember at 0.6.
 */
export const meshGradient = paint({
  key: "mesh-gradient",
  label: "Mesh gradient",
  group: "Gradients",
  description: "Spots of color that drift and melt into each other",
  program: (shaders) => shaders.meshGradientFragmentShader,
  moves: true,
  params: [
    colors(10),
    number("distortion", "Distortion", [0, 1], "u_distortion"),
    number("swirl", "Swirl", [0, 1], "u_swirl"),
    number("grainMixer", "Grain mix", [0, 1], "u_grainMixer"),
    number("grainOverlay", "Grain", [0, 1], "u_grainOverlay"),
  ],
  presets: {
    Dusk: {
      colors: ["#e0eaff", "#241d9a", "#f75092", "#9f50d3"],
      distortion: 0.8,
      swirl: 0.1,
      grainMixer: 0,
      grainOverlay: 0,
    },
    Lagoon: { colors: ["#02353c", "#2eaf7d", "#c1f6ed", "#449342", "#0e6ba8"], distortion: 0.6, swirl: 0.4 },
    Ember: { colors: ["#1b0b0b", "#ff5400", "#ffbd00", "#390099"], distortion: 1, swirl: 0.6, speed: 0.6 },
    Linen: {
      colors: ["#f7f3ea", "#e9dcc9", "#d5c2a5", "#ffffff"],
      distortion: 0.4,
      grainOverlay: 0.25,
      speed: 0.3,
    },
  },
});
