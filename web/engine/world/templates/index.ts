export { computeTemplateCameraTime, listTemplateCameraHoldRanges } from "./camera";
export * from "./sampling";
export * from "./services";
