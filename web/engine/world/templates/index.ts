export {
  CAMERA_KEY,
  computeTemplateCameraTime,
  listTemplateCameraHoldRanges,
  registerTemplateCameraParams,
} from "./camera";
export * from "./sampling";
export * from "./services";
