/*
 * Joins guides and distance measuring to the editor: joinGuides registers both as HUD passes, and
 * the command flips the setting that the guide pass reads. The rest passes on what other modules
 * may use.
 */
import { registerHudPass, registerSelectionDisplay } from "@canvas/hud";
import type { Command } from "@document/commands";
import { drawLayoutGuides } from "./draw";
import { toggleLayoutGuidesVisible } from "./entries";
import { drawMeasurementOverlay, isMeasuring } from "./measure";

export const toggleGuides: Command = {
  name: "toggle-layout-guides",
  label: "Show or hide guides",
  keys: ["Mod+'"],
  perform: toggleLayoutGuidesVisible,
};

export function joinGuides(): void {
  registerHudPass("layoutGuides", drawLayoutGuides);
  registerHudPass("measurement", drawMeasurementOverlay);
  // While distances are shown the selection goes without its size chip; null leaves its display as
  // it is.
  registerSelectionDisplay((world) => (isMeasuring(world) ? { sizeChip: false } : null));
}

export {
  copyLayoutGuides,
  createLayoutGuide,
  type GuidePreset,
  type GuideType,
  getLayoutGuideHost,
  hasCopiedLayoutGuides,
  hasLayoutGuides,
  LAYOUT_GUIDE_DEFAULTS,
  LAYOUT_GUIDE_PRESETS,
  type LayoutGuide,
  layoutGuideLabel,
  layoutGuidesVisible,
  pasteLayoutGuides,
  toggleLayoutGuidesVisible,
} from "./entries";
export { layoutGuideSnapTargets } from "./snap";
