import { projectSignal } from "@ground/basics";
import { batch } from "solid-js";

// Which shader panel stands open. The inspector makes its sections anew with every selection; a panel hides with its
// layer and is there again when the layer is selected again.

/** The layer that a shader is being picked for. */
const [pickingFor, setPickingFor] = projectSignal<number | null>(null);
/** The shader whose editor is open. */
const [openShader, setOpenShader] = projectSignal<number | null>(null);

export { openShader, pickingFor };

export const pickShaderFor = (layer: number): void =>
  batch(() => {
    setOpenShader(null);
    setPickingFor(layer);
  });

export const showShader = (shader: number): void =>
  batch(() => {
    setPickingFor(null);
    setOpenShader(shader);
  });

export const closeShaderPanels = (): void =>
  batch(() => {
    setPickingFor(null);
    setOpenShader(null);
  });
