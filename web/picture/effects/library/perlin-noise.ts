/*
 * Describes moving two-color clouds built from layered noise, where the number of layers, the
 * roughness and the detail are set apart from the proportion and softness of the two colors.
 */
import { color, number } from "../registry/params";
import { paint } from "./paint";

/**
 * Moss names no persistence and takes the 1 of Clouds, the top of its range; lowering it in Clouds
 * would change Moss too. Clouds has its lacunarity at the lower limit, 1.5, so widen or shift that
 * range with care. Only Smoke slows the clock, to 0.4.
 */
export const perlinNoise = paint({
  key: "perlin-noise",
  label: "Perlin noise",
  group: "Patterns",
  description: "Drifting clouds in two colors",
  program: (shaders) => shaders.perlinNoiseFragmentShader,
  moves: true,
  placement: { fit: "none" },
  params: [
    color("colorFront", "Front", "u_colorFront"),
    color("colorBack", "Background", "u_colorBack"),
    number("proportion", "Proportion", [0, 1], "u_proportion"),
    number("softness", "Softness", [0, 1], "u_softness"),
    number("octaveCount", "Layers", [1, 8], "u_octaveCount", { step: 1 }),
    number("persistence", "Roughness", [0.3, 1], "u_persistence"),
    number("lacunarity", "Detail", [1.5, 10], "u_lacunarity"),
  ],
  presets: {
    Clouds: {
      colorFront: "#fccff7",
      colorBack: "#632ad5",
      proportion: 0.35,
      softness: 0.1,
      octaveCount: 1,
      persistence: 1,
      lacunarity: 1.5,
    },
    Moss: {
      colorFront: "#262626",
      colorBack: "#05ff4a",
      proportion: 0.65,
      softness: 0.35,
      octaveCount: 6,
      lacunarity: 2.55,
    },
    Smoke: {
      colorFront: "#e9ecef",
      colorBack: "#1c2126",
      proportion: 0.5,
      softness: 1,
      octaveCount: 5,
      persistence: 0.6,
      lacunarity: 2,
      speed: 0.4,
    },
  },
});
