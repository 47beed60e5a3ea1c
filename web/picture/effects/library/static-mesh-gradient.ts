/*
 * Describes a still field of up to ten colors bent by waves in two directions, with mixing and
 * grain on top. It is the counterpart without a clock to the moving mesh gradient: moves is left
 * out, so no speed or frame is offered, and a preset here has no use for them.
 */
import { number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Peach, being first, supplies the grain values of 0 that Tide leaves out. Stripes sets its own
 * overlay of 0.2 but still takes the mixer's 0 from Peach. Arrangement goes in whole steps from 0
 * to 100.
 */
export const staticMeshGradient = paint({
  key: "static-mesh-gradient",
  label: "Still mesh",
  group: "Gradients",
  description: "A soft field of colors, bent by waves",
  program: (shaders) => shaders.staticMeshGradientFragmentShader,
  params: [
    colors(10),
    number("positions", "Arrangement", [0, 100], "u_positions", { step: 1 }),
    number("waveX", "Wave across", [0, 1], "u_waveX"),
    number("waveXShift", "Shift across", [0, 1], "u_waveXShift"),
    number("waveY", "Wave down", [0, 1], "u_waveY"),
    number("waveYShift", "Shift down", [0, 1], "u_waveYShift"),
    number("mixing", "Mixing", [0, 1], "u_mixing"),
    number("grainMixer", "Grain mix", [0, 1], "u_grainMixer"),
    number("grainOverlay", "Grain", [0, 1], "u_grainOverlay"),
  ],
  presets: {
    Peach: {
      colors: ["#ffad0a", "#6200ff", "#e2a3ff", "#ff99fd"],
      positions: 2,
      waveX: 1,
      waveXShift: 0.6,
      waveY: 1,
      waveYShift: 0.21,
      mixing: 0.93,
      grainMixer: 0,
      grainOverlay: 0,
    },
    Tide: {
      colors: ["#013b65", "#03738c", "#a3d3ff", "#f2faef"],
      positions: 0,
      waveX: 0.53,
      waveXShift: 0,
      waveY: 0.95,
      waveYShift: 0.64,
      mixing: 0.5,
    },
    Stripes: {
      colors: ["#000000", "#082400", "#b1aa91", "#8e8c15"],
      positions: 42,
      waveX: 0.45,
      waveXShift: 0,
      waveY: 1,
      waveYShift: 0,
      mixing: 0,
      grainOverlay: 0.2,
    },
  },
});
