import { LAYER_PROGRAM } from "../../kinds/layer-program";
import { HASH_GLSL } from "./random";

/** What the shaders of looks begin with. Sizes in page pixels are for a layer of 1080 pixels. */
export const LOOK_SHADER_PRELUDE = `${LAYER_PROGRAM}
vec2 layerPixels() { return u_resolution * layerSpan(); }
float pagePx() { return max(layerPixels().x, layerPixels().y) / 1080.0; }
// Pixels from the top left corner of the picture.
vec2 pixel() { return v_imageUV * u_resolution; }
vec3 plain(vec4 c) { return c.a > 0.0 ? c.rgb / c.a : vec3(0.0); }
`;

/** A tile of 256 by 256 greys that is shifted as a whole from one step to the next. */
export const GRAIN_GLSL = `${HASH_GLSL}
float grain(ivec2 cell, int step) {
  ivec2 shift = ivec2(hash2(31 * step + 7, 1) * 256.0, hash2(31 * step + 7, 2) * 256.0);
  ivec2 at = (cell + shift) & 255;
  return hash2(at.x, at.y);
}
`;
