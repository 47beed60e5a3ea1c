export { ExportMenu } from "./export-menu";
export { findSceneMotion, isMovingPaint, isSceneStatic } from "./scene-motion";
