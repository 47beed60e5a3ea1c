/*
 * Describes a moving field of circling dots with a background and up to ten dot colors, and leaves
 * the clock, the placement and the loading of the shader to paint().
 */
import { color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Presets may also set clock and placement keys, since all values lie in one flat record. Stars
 * puts scale 0.3 over the usual 1 and speed 0.3 over 1, while fit stays "none". Bubbles names no
 * spreading and keeps the 1 of Marbles.
 */
export const dotOrbit = paint({
  key: "dot-orbit",
  label: "Dot orbit",
  group: "Patterns",
  description: "Dots that circle, each in a cell of its own",
  program: (shaders) => shaders.dotOrbitFragmentShader,
  noise: true,
  moves: true,
  placement: { fit: "none" },
  params: [
    color("colorBack", "Background", "u_colorBack"),
    colors(10),
    number("size", "Size", [0, 1], "u_size"),
    number("sizeRange", "Size variation", [0, 1], "u_sizeRange"),
    number("spreading", "Spreading", [0, 1], "u_spreading"),
    number("stepsPerColor", "Steps per color", [1, 4], "u_stepsPerColor", { step: 1 }),
  ],
  presets: {
    Marbles: {
      colorBack: "#000000",
      colors: ["#ffc96b", "#ff6200", "#ff2f00", "#421100", "#1a0000"],
      size: 1,
      sizeRange: 0,
      spreading: 1,
      stepsPerColor: 4,
    },
    Bubbles: {
      colorBack: "#989ca4",
      colors: ["#d0d2d5"],
      size: 0.9,
      sizeRange: 0.7,
      stepsPerColor: 1,
      speed: 0.4,
    },
    Stars: {
      colorBack: "#050814",
      colors: ["#ffffff", "#9db4ff"],
      size: 0.3,
      sizeRange: 0.7,
      stepsPerColor: 2,
      speed: 0.3,
      scale: 0.3,
    },
  },
});
