/*
 * Describes a still grid of small shapes: colors, shape, dot size, gaps and random variation, each
 * tied to a uniform of the shader. As moves is not set, paint() adds neither speed nor frame, and
 * only the placement settings follow the ones listed here.
 */
import { choice, color, number } from "../registry/params";
import { paint } from "./paint";

/**
 * Confetti leaves out the stroke and so takes width 0 and black from Notebook, the first preset.
 * Tiles likewise keeps both variations at 0. A change to Notebook therefore reaches the others
 * wherever they are silent. The shape map counts from 0 here, circle being 0.
 */
export const dotGrid = paint({
  key: "dot-grid",
  label: "Dot grid",
  group: "Patterns",
  description: "Small shapes on an even grid",
  program: (shaders) => shaders.dotGridFragmentShader,
  params: [
    color("colorBack", "Background", "u_colorBack"),
    color("colorFill", "Fill", "u_colorFill"),
    color("colorStroke", "Stroke", "u_colorStroke"),
    choice("shape", "Shape", ["circle", "diamond", "square", "triangle"], {
      uniform: "u_shape",
      map: { circle: 0, diamond: 1, square: 2, triangle: 3 },
    }),
    number("size", "Size", [1, 100], "u_dotSize", { step: 1 }),
    number("gapX", "Gap across", [2, 500], "u_gapX", { step: 1 }),
    number("gapY", "Gap down", [2, 500], "u_gapY", { step: 1 }),
    number("strokeWidth", "Stroke width", [0, 50], "u_strokeWidth", { step: 1 }),
    number("sizeRange", "Size variation", [0, 1], "u_sizeRange"),
    number("opacityRange", "Opacity variation", [0, 1], "u_opacityRange"),
  ],
  presets: {
    Notebook: {
      colorBack: "#ffffff",
      colorFill: "#b9c2cc",
      colorStroke: "#000000",
      shape: "circle",
      size: 2,
      gapX: 24,
      gapY: 24,
      strokeWidth: 0,
      sizeRange: 0,
      opacityRange: 0,
    },
    Confetti: {
      colorBack: "#101014",
      colorFill: "#ffd84d",
      shape: "triangle",
      size: 7,
      gapX: 40,
      gapY: 40,
      sizeRange: 0.9,
      opacityRange: 0.6,
    },
    Tiles: {
      colorBack: "#0c3b4a",
      colorFill: "#0f5063",
      colorStroke: "#8fd6e5",
      shape: "square",
      size: 14,
      gapX: 36,
      gapY: 36,
      strokeWidth: 1,
    },
  },
});
