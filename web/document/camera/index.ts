export { type CameraController, createCameraController, forwardWheelToCanvas } from "./controller";
export {
  canvasToScreen,
  cardToScreenQuad,
  entityScreenQuad,
  entityScreenTransform,
  isTilted,
  makePoseChainMapper,
  parentToLocalPoint,
  projectPoint,
  type SpaceProjection,
  screenToCanvasPoint,
  screenToViewCanvasPoint,
  spaceProjection,
  type TemplateCard,
  type ViewFit,
} from "./coordinates";
export { boundsOfEntities, sceneInView, sceneRect } from "./framing";
export { createViewKeeper, isSceneInView } from "./keep-view";
export { isMiddlePanning, MIDDLE_BUTTON, startMiddlePan } from "./middle-pan";
export { zoomToFitFrame, zoomToFitRect } from "./moves";
export { isPanMode } from "./pan-mode";
export { isHeldByFingers } from "./touch-view";
export {
  clampCamera,
  registerAltWheelTaker,
  registerCameraClamp,
} from "./view-rules";
