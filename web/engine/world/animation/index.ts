export * from "./channels";
export * from "./clip-timing";
export * from "./easing";
export * from "./keyframes";
export * from "./playback-clock";
export { propertyLabel } from "./property-names";
export * from "./text-animators";
