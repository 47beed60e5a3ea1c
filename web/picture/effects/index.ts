export {
  adjustmentsFor,
  adjustmentTargetCandidates,
  adjustmentTargets,
  representativeLayer,
  setAdjustmentTargets,
  toggleAdjustmentTarget,
} from "./document/adjustments";
export {
  addShaderEffect,
  effectSiblings,
  findVisibleEffect,
  isLayerShaderEffect,
  isMovingShader,
  isShaderEffect,
  isSpecialEffect,
  listLayerEffects,
  moveShaderEffect,
  remeasureEffect,
  removeShaderEffect,
  shaderEffectDefinition,
  withoutPaintEffects,
} from "./document/layer-effects";
export * from "./document/shader-channels";
export * from "./document/shader-paints";
export * from "./document/shader-params";
export { LAYER_EFFECTS } from "./kinds";
export { PAINT_GROUPS, SHADER_PAINTS } from "./library";
export { readStoredParams } from "./painters/params-memo";
export { admitShaderProgram, checkShaderProgram } from "./painters/program-host";
export { captureNodeToCanvas } from "./pass/capture";
export { previewPathVisualizer } from "./path-visualizer/draw";
export * from "./registry/codec";
export { colorVector } from "./registry/colour";
export type * from "./registry/cpu-renderer";
export type * from "./registry/definition";
export { EFFECT_GROUPS, type EffectGroup } from "./registry/groups";
export * from "./registry/registry";
export { listRepeatTiles } from "./repeat/tiles";
export { type PreparedImage, prepareEffectImage } from "./webgl/image-preparation";
export { getEffectRenderer, type RenderRequest, type WebGlEffectRenderer } from "./webgl/renderer";
export { EffectTextureSlot } from "./webgl/texture-slot";
