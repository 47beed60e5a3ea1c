export { computeShaderPose, findTransform3dEffect } from "./entity-pose";
export { computeLayerPoseHomography, projectPoint } from "./homography";
