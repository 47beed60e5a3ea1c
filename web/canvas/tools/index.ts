export {
  addSolidFill,
  addToFrame,
  boxEnd,
  continueGesture,
  type DrawingTool,
  type DrawnGesture,
  drawnColour,
  isBoxClick,
  lineEnd,
  snapTo45Degrees,
  startGesture,
} from "./drawing";
export { canFitToScene, fitToScene, isLargerThanScene } from "./fit-to-scene";
export { findFreePlacement, findFreeSpot, getVisibleCanvasRect, topLevelBounds } from "./free-spot";
export { linePathData } from "./line";
export { addSceneOfSize, createScene, type NewScene } from "./scene";
export {
  DEFAULT_POLYGON_SIDES,
  formatPathNumber,
  regularPolygonPoints,
} from "./shape/polygon";
export { drawingToolOf } from "./table";
export { continueTextEdit } from "./text";
export {
  drawText,
  findTextLayerAt,
  hoveredTextLayer,
  prepareFirstText,
  updateTextHover,
} from "./text/draw-text";
