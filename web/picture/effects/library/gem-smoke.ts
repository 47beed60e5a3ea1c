/*
 * Describes a moving smoke effect that works on a logo picture, with separate distortion and glow
 * settings for the inside and the outside. Because image is set, paint() passes the shader source
 * through goOnBeyondEdge before handing it out.
 */
import { choice, color, number } from "../registry/params";
import { colors, paint } from "./paint";

/**
 * Ember names only what differs from Opal, so it keeps the diamond shape, sent as 3, and the inner
 * color #00000000, whose last two digits make it fully transparent. Scale is 0.6 in both, as
 * neither preset names one.
 */
export const gemSmoke = paint({
  key: "gem-smoke",
  label: "Gem smoke",
  group: "Logo effects",
  description: "Colored smoke behind a glassy logo",
  // The rewrite turns the program's texture() calls into pictureAt(), except those that read
  // u_noiseTexture.
  program: (shaders) => shaders.gemSmokeFragmentShader,
  image: "gemSmoke",
  isImageUniform: true,
  moves: true,
  placement: { scale: 0.6 },
  params: [
    color("colorBack", "Background", "u_colorBack"),
    color("colorInner", "Inside", "u_colorInner"),
    colors(6),
    number("innerDistortion", "Inner distortion", [0, 1], "u_innerDistortion"),
    number("outerDistortion", "Outer distortion", [0, 1], "u_outerDistortion"),
    number("innerGlow", "Inner glow", [0, 1], "u_innerGlow"),
    number("outerGlow", "Outer glow", [0, 1], "u_outerGlow"),
    number("offset", "Offset", [-1, 1], "u_offset"),
    number("angle", "Angle", [0, 360], "u_angle", { step: 1, unit: "°" }),
    number("size", "Size", [0, 1], "u_size"),
    choice("shape", "Shape without a picture", ["none", "circle", "daisy", "diamond", "metaballs"], {
      uniform: "u_shape",
      map: { none: 0, circle: 1, daisy: 2, diamond: 3, metaballs: 4 },
    }),
  ],
  presets: {
    Opal: {
      colorBack: "#0b0b12",
      colorInner: "#00000000",
      colors: ["#ff7ac6", "#7a8bff", "#7affd1"],
      innerDistortion: 0.7,
      outerDistortion: 0.5,
      innerGlow: 1,
      outerGlow: 0.4,
      offset: 0,
      angle: 0,
      size: 0.8,
      shape: "diamond",
    },
    Ember: { colorBack: "#140502", colors: ["#ff4d00", "#ffb347"], outerGlow: 0.6, offset: 0.2 },
  },
});
