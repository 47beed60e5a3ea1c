export { traceEntityOutline } from "@picture/paint";
export { drawEntity, hasUnseenBox } from "./entity";
export {
  type DrawEntity,
  type DrawHooks,
  type DrawPass,
  type DrawPassName,
  drawHooks,
  drawPasses,
  hasDrawPass,
  type LayerWindow,
  type LiftedLayer,
} from "./hooks";
export { followChanges } from "./siblings-in-view";
export { layersSeenIn } from "./traces";
export { drawView } from "./view";
export { type KnownPart, renderPart, renderWorld } from "./world";
