import { projectSignal } from "@ground/basics";

// Which animation panels stand open. The inspector makes its sections anew with every selection; the panels
// stay open and go on with the newly selected layer.

/** The layer whose animation panels are open. */
export const [animationEditorHost, setAnimationEditorHost] = projectSignal<number | null>(null);
/** The animation whose editor is open. */
export const [openAnimation, setOpenAnimation] = projectSignal<number | null>(null);
export const [presetsPickerOpen, setPresetsPickerOpen] = projectSignal(false);
/** The animation that the next picked preset changes; without one it adds an animation. */
export const [presetTarget, setPresetTarget] = projectSignal<number | null>(null);

export function showPresets(layer: number, target: number | null): void {
  setPresetTarget(target);
  setAnimationEditorHost(layer);
  setPresetsPickerOpen(true);
}

export function closePresets(): void {
  setPresetsPickerOpen(false);
  setPresetTarget(null);
}

export function showAnimation(layer: number, animation: number): void {
  closePresets();
  setOpenAnimation(animation);
  setAnimationEditorHost(layer);
}

export function closeAnimationPanels(): void {
  closePresets();
  setOpenAnimation(null);
  setAnimationEditorHost(null);
}
