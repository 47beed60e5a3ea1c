export type { GestureEvent, HitRegion, HitTarget } from "@engine/world/core";
export {
  bindCanvasInput,
  dispatchCanvasInput,
  registerPickRules,
  releaseCanvasInput,
  settleCanvasInput,
} from "./dispatch";
export {
  type CanvasInputEvent,
  type GestureType,
  VELK_DRAG_SLOP_PX,
  VELK_DRAG_SLOP_SQ,
} from "./events";
export { findTopHitRegion, type PassThroughTest, parseHudRegionId, registerPassThrough } from "./hit-regions";
