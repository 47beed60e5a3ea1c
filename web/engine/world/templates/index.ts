export {
  computeTemplateCameraTime,
  listTemplateCameraHoldRanges,
  registerTemplateCameraParams,
} from "./camera";
export {
  createMountCulledCheck,
  createMountOutsideClipCheck,
  frameUsesOf,
  getMountRoots,
  type MountRootCache,
  type PaintState,
  waitForPaintedTime,
} from "./mounts";
export { templateSourceProbes } from "./program-lines";
export * from "./sampling";
export * from "./services";
