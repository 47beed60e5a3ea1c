/*
 * Describes moving drops that merge, in up to eight colors over a background, and has paint() add
 * the clock and a centered placement.
 */
import { color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Each preset names all four own settings. Only Mint touches the clock: it runs at speed 0.5, the
 * others at 1.
 */
export const metaballs = paint({
  key: "metaballs",
  label: "Metaballs",
  group: "Patterns",
  description: "Drops that meet, merge and part",
  program: (shaders) => shaders.metaballsFragmentShader,
  noise: true,
  moves: true,
  params: [
    color("colorBack", "Background", "u_colorBack"),
    colors(8),
    number("count", "Count", [1, 20], "u_count", { step: 1 }),
    number("size", "Size", [0, 1], "u_size"),
  ],
  presets: {
    Lava: {
      colorBack: "#000000",
      colors: ["#6e33cc", "#ff5500", "#ffc105", "#ffc800", "#f585ff"],
      count: 10,
      size: 0.83,
    },
    "Ink drops": { colorBack: "#ffffff", colors: ["#000000"], count: 18, size: 0.1 },
    Mint: { colorBack: "#0f3d3e", colors: ["#9ff2d0", "#5cc8a7"], count: 7, size: 0.7, speed: 0.5 },
  },
});
