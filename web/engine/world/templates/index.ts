export {
  computeTemplateCameraTime,
  listTemplateCameraHoldRanges,
  registerTemplateCameraParams,
} from "./camera";
export * from "./sampling";
export * from "./services";
