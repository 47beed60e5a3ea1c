/*
 * Describes a still effect that redraws a picture in few colors and coarse pixels. It reads the
 * picture in its "raw" form, covers the box with it, and has no clock, so speed and frame are not
 * among its settings.
 */
import { choice, color, number, toggle } from "../registry/params";
import { paint } from "./paint";

/**
 * Natural and Retro turn originalColors on and leave the ink colors out, yet still carry those of
 * Terminal, which show up as the set values in both. Natural also keeps the 8x8 pattern, sent as
 * 4. News names no originalColors and so stays at false.
 */
export const imageDithering = paint({
  key: "image-dithering",
  label: "Image dithering",
  group: "Image effects",
  description: "The picture in few colors and coarse pixels",
  program: (shaders) => shaders.imageDitheringFragmentShader,
  image: "raw",
  placement: { fit: "cover" },
  params: [
    choice("type", "Pattern", ["random", "2x2", "4x4", "8x8"], {
      uniform: "u_type",
      map: { random: 1, "2x2": 2, "4x4": 3, "8x8": 4 },
    }),
    number("size", "Pixel size", [0.5, 20], "u_pxSize", { step: 0.5 }),
    number("colorSteps", "Steps", [1, 7], "u_colorSteps", { step: 1 }),
    toggle("originalColors", "Original colors", "u_originalColors"),
    toggle("inverted", "Inverted", "u_inverted"),
    color("colorFront", "Ink", "u_colorFront"),
    color("colorHighlight", "Highlights", "u_colorHighlight"),
    color("colorBack", "Background", "u_colorBack"),
  ],
  presets: {
    Terminal: {
      type: "8x8",
      size: 2,
      colorSteps: 2,
      originalColors: false,
      inverted: false,
      colorFront: "#94ffaf",
      colorHighlight: "#eaff94",
      colorBack: "#000c38",
    },
    Natural: { size: 2, colorSteps: 5, originalColors: true },
    Retro: { type: "2x2", size: 3, colorSteps: 1, originalColors: true },
    News: {
      type: "4x4",
      size: 2,
      colorSteps: 1,
      colorFront: "#1a1a1a",
      colorHighlight: "#1a1a1a",
      colorBack: "#f2ede2",
      inverted: true,
    },
  },
});
