/*
 * Gathers the keyframe and easing modules behind one import. Loading it also has a side effect: it
 * hands the two keyframe toggles to the document slots of the world's core.
 */
import { provide } from "@engine/basics";
import { documentSlots } from "@engine/world/core";
import { toggleKeyframeAtPlayhead } from "./path-keyframes";
import { toggleTextKeyframe } from "./text-keyframes";

provide(documentSlots, { toggleKeyframeAtPlayhead, toggleTextKeyframe });

export * from "./custom-easings";
export * from "./easing";
export * from "./easing-clipboard";
export * from "./easing-presets";
export * from "./keyframes";
export {
  interpolatePathKeyframes,
  readCurrentPath,
  setPathKeyframe,
  toggleKeyframeAtPlayhead,
} from "./path-keyframes";
export * from "./scramble";
export * from "./text-keyframes";
