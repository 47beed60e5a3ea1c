import { type Component, lazy, Suspense } from "solid-js";

export type { CatalogueItem, EffectSubject } from "./catalogue";
export { closeShaderPanels, openShader, pickingFor, pickShaderFor, showShader } from "./open-shaders";
export { effectToInspect, requestEffectInspect } from "./timeline-rows";

/** Loads a panel when it is first opened. The panels that stand open meanwhile stay. */
function onDemand<Props extends object>(load: () => Promise<Component<Props>>): Component<Props> {
  const Loaded = lazy(async () => ({ default: await load() }));
  return (props) => (
    <Suspense>
      <Loaded {...props} />
    </Suspense>
  );
}

export const EffectsPicker = onDemand(async () => (await import("./effects-picker")).EffectsPicker);
export const FilterEffectPanel = onDemand(async () => (await import("./filter-panel")).FilterEffectPanel);
export const EffectParamEditor = onDemand(
  async () => (await import("./params/param-editor")).EffectParamEditor,
);
export const ShaderPicker = onDemand(async () => (await import("./shader-picker")).ShaderPicker);
