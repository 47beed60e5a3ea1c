export type { BackgroundSpec, GradientSpec } from "./background-spec";
export { computeTemplateCameraTime, listTemplateCameraHoldRanges } from "./camera";
export * from "./sampling";
export * from "./services";
