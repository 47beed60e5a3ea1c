export type { GestureEvent, HitRegion, HitTarget } from "@document/world/core";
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
  isBeyondSlop,
  VELK_DRAG_SLOP_PX,
} from "./events";
export { findTopHitRegion, parseHudRegionId, registerPassThrough } from "./hit-regions";
