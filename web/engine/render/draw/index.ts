export { traceEntityOutline } from "@engine/render/paint";
export { drawEntity } from "./entity";
export {
  type DrawEntity,
  type DrawHooks,
  type DrawPass,
  type DrawPassName,
  hasDrawPass,
  type LayerWindow,
  type LiftedLayer,
  registerDrawHooks,
  registerDrawPass,
} from "./hooks";
export { followChanges } from "./siblings-in-view";
export { renderWorld } from "./world";
