export {
  computeTemplateCameraTime,
  listTemplateCameraHoldRanges,
  registerTemplateCameraParams,
} from "./camera";
export { templateSourceProbes } from "./program-lines";
export * from "./sampling";
export * from "./services";
