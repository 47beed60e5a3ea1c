/*
 * Describes moving water over a picture, which is taken in its "raw" form and covers the box. As
 * image is set, paint() also rewrites how the shader reads the picture near its edge.
 */
import { color, number } from "../registry/params";
import { paint } from "./paint";

/**
 * The other presets name no colors and take from Pool white highlights and a background whose
 * alpha is 00, fully transparent. Ripples keeps edges at 0 in the same way, and Slow stream alone
 * slows the clock, to 0.4.
 */
export const water = paint({
  key: "water",
  label: "Water",
  group: "Image effects",
  description: "The picture under moving water",
  program: (shaders) => shaders.waterFragmentShader,
  image: "raw",
  moves: true,
  placement: { fit: "cover" },
  params: [
    number("size", "Size", [0.01, 7], "u_size"),
    number("caustic", "Caustic", [0, 1], "u_caustic"),
    number("waves", "Waves", [0, 1], "u_waves"),
    number("layering", "Layering", [0, 1], "u_layering"),
    number("edges", "Edges", [0, 1], "u_edges"),
    number("highlights", "Highlights", [0, 1], "u_highlights"),
    color("colorHighlight", "Highlight color", "u_colorHighlight"),
    color("colorBack", "Background", "u_colorBack"),
  ],
  presets: {
    Pool: {
      size: 1.5,
      caustic: 0.03,
      waves: 0.08,
      layering: 0.3,
      edges: 0,
      highlights: 0.1,
      colorHighlight: "#ffffff",
      colorBack: "#00000000",
    },
    Ripples: { size: 0.6, caustic: 0.05, waves: 0.05, layering: 0.6, highlights: 0.05 },
    "Slow stream": { size: 0.8, caustic: 0.05, waves: 0, layering: 0, highlights: 0.4, speed: 0.4 },
  },
});
