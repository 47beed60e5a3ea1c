export { CanvasToolbar } from "./canvas-toolbar";
export { DrawingOverlay } from "./drawing-overlay";
