/*
 * Importing this module hands the keyframe toggle to the world core, besides passing on the path
 * and scramble helpers.
 */
import { provideServices } from "@engine/world/core";
import { toggleKeyframeAtPlayhead } from "./path-keyframes";

provideServices({ toggleKeyframeAtPlayhead });

export {
  interpolatePathKeyframes,
  readCurrentPath,
  setPathKeyframe,
  toggleKeyframeAtPlayhead,
} from "./path-keyframes";
export { getScrambleCharset, hashText, pickScrambleGlyph } from "./scramble";
