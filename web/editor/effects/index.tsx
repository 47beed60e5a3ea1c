import { onDemand } from "@ui/controls";

export type { CatalogueItem, EffectSubject } from "./catalogue";
export { closeShaderPanels, openShader, pickingFor, pickShaderFor, showShader } from "./open-shaders";
export { effectToInspect, requestEffectInspect } from "./timeline-rows";

export const EffectsPicker = onDemand(async () => (await import("./effects-picker")).EffectsPicker);
export const FilterEffectPanel = onDemand(async () => (await import("./filter-panel")).FilterEffectPanel);
export const EffectParamEditor = onDemand(
  async () => (await import("./params/param-editor")).EffectParamEditor,
);
export const ShaderPicker = onDemand(async () => (await import("./shader-picker")).ShaderPicker);
