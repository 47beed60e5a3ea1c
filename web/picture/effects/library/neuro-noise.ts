/*
 * Describes a moving web of threads in three fixed color roles rather than a list of colors, with
 * brightness and contrast to tune it.
 */
import { color, number } from "../registry/params";
import { paint } from "./paint";

/**
 * All presets spell out the five own settings, so they differ from Synapse in the clock alone:
 * Bloodstream runs at 0.7. None names a placement key, so fit "none" and scale 0.6 hold for each.
 */
export const neuroNoise = paint({
  key: "neuro-noise",
  label: "Neuro noise",
  group: "Patterns",
  description: "A web of glowing threads",
  program: (shaders) => shaders.neuroNoiseFragmentShader,
  moves: true,
  placement: { fit: "none", scale: 0.6 },
  params: [
    color("colorFront", "Highlights", "u_colorFront"),
    color("colorMid", "Threads", "u_colorMid"),
    color("colorBack", "Background", "u_colorBack"),
    number("brightness", "Brightness", [0, 1], "u_brightness"),
    number("contrast", "Contrast", [0, 1], "u_contrast"),
  ],
  presets: {
    Synapse: {
      colorFront: "#ffffff",
      colorMid: "#47a6ff",
      colorBack: "#000000",
      brightness: 0.05,
      contrast: 0.3,
    },
    Sensation: {
      colorFront: "#00c8ff",
      colorMid: "#fbff00",
      colorBack: "#8b42ff",
      brightness: 0.19,
      contrast: 0.12,
    },
    Bloodstream: {
      colorFront: "#ff0000",
      colorMid: "#ff0000",
      colorBack: "#ffffff",
      brightness: 0.24,
      contrast: 0.17,
      speed: 0.7,
    },
  },
});
