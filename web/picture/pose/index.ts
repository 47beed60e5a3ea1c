export { computeShaderPose, findTransform3dEffect } from "./entity-pose";
export {
  computeLayerPoseHomography,
  type LayerPose,
  type PerspectiveEye,
  projectPoint,
} from "./homography";
