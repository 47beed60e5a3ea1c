/*
 * Describes still lines in one color over a background, whose form, spacing and thickness are
 * plain numbers. Without moves there is no clock, and the placement starts at fit "none" and scale
 * 0.6.
 */
import { color, number } from "../registry/params";
import { paint } from "./paint";

/**
 * Shape is a number from 0 to 3 here, not a named choice with a map as in other paints, so presets
 * must give the number itself: Sea has 0, Groovy 3. Groovy and Rings name no softness and keep the
 * 0 of Sea.
 */
export const waves = paint({
  key: "waves",
  label: "Waves",
  group: "Patterns",
  description: "Lines from sharp zigzags to a calm sea",
  program: (shaders) => shaders.wavesFragmentShader,
  placement: { fit: "none", scale: 0.6 },
  params: [
    color("colorFront", "Line", "u_colorFront"),
    color("colorBack", "Background", "u_colorBack"),
    number("shape", "Shape", [0, 3], "u_shape"),
    number("frequency", "Frequency", [0, 2], "u_frequency"),
    number("amplitude", "Amplitude", [0, 1], "u_amplitude"),
    number("spacing", "Spacing", [0, 2], "u_spacing"),
    number("proportion", "Proportion", [0, 1], "u_proportion"),
    number("softness", "Softness", [0, 1], "u_softness"),
  ],
  presets: {
    Sea: {
      colorFront: "#ffbb00",
      colorBack: "#000000",
      shape: 0,
      frequency: 0.5,
      amplitude: 0.5,
      spacing: 1.2,
      proportion: 0.1,
      softness: 0,
    },
    Groovy: {
      colorFront: "#fcfcee",
      colorBack: "#ff896b",
      shape: 3,
      frequency: 0.2,
      amplitude: 0.25,
      spacing: 1.17,
      proportion: 0.57,
    },
    Rings: {
      colorFront: "#6a85b8",
      colorBack: "#f6f8fc",
      shape: 1,
      frequency: 0.1,
      amplitude: 1,
      spacing: 0.37,
      proportion: 0.3,
    },
  },
});
