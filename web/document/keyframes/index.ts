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
