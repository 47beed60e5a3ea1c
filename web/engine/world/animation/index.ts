export * from "./channels";
export * from "./clip-timing";
export * from "./easing";
export * from "./keyframes";
export * from "./playback-clock";
export * from "./properties";
export * from "./recording-camera";
export * from "./text-animators";
