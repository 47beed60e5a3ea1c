/*
 * Describes a moving two-color dither pattern as plain data and hands it to paint(), which adds
 * the clock and placement settings and puts off fetching the shader source until the fragment is
 * asked for.
 */
import { choice, color, number } from "../registry/params";
import { paint } from "./paint";

/**
 * Sphere comes first and so gives the defaults: Warp names no type and keeps 4x4, which the map
 * sends as 3. Both maps count from 1, so the position in the list is not the number sent.
 */
export const dithering = paint({
  key: "dithering",
  label: "Dithering",
  group: "Patterns",
  description: "Flowing shapes in two inks, set in coarse pixels",
  program: (shaders) => shaders.ditheringFragmentShader,
  moves: true,
  placement: { scale: 0.6 },
  params: [
    color("colorBack", "Background", "u_colorBack"),
    color("colorFront", "Ink", "u_colorFront"),
    choice("shape", "Shape", ["simplex", "warp", "dots", "wave", "ripple", "swirl", "sphere"], {
      uniform: "u_shape",
      map: { simplex: 1, warp: 2, dots: 3, wave: 4, ripple: 5, swirl: 6, sphere: 7 },
    }),
    choice("type", "Pattern", ["random", "2x2", "4x4", "8x8"], {
      uniform: "u_type",
      map: { random: 1, "2x2": 2, "4x4": 3, "8x8": 4 },
    }),
    number("size", "Pixel size", [0.5, 20], "u_pxSize", { step: 0.5 }),
  ],
  presets: {
    Sphere: { colorBack: "#000000", colorFront: "#00b2ff", shape: "sphere", type: "4x4", size: 2 },
    Fog: { colorBack: "#1b1f24", colorFront: "#c9d6df", shape: "simplex", type: "random", size: 2 },
    Ripple: { colorBack: "#603520", colorFront: "#c67953", shape: "ripple", type: "2x2", size: 3 },
    Warp: { colorBack: "#301c2a", colorFront: "#56ae6c", shape: "warp", size: 2.5 },
  },
});
