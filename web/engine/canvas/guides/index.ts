import { provide } from "@engine/basics";
import { registerHudPass, registerSelectionDisplay } from "@engine/canvas/hud";
import { guideSnapping } from "@engine/canvas/snap";
import { registerCommands } from "@engine/world/commands";
import { drawLayoutGuides } from "./draw";
import { toggleLayoutGuidesVisible } from "./entries";
import { drawMeasurementOverlay, isMeasuring } from "./measure";
import { layoutGuideSnapTargets } from "./snap";

registerHudPass("layoutGuides", drawLayoutGuides);
registerHudPass("measurement", drawMeasurementOverlay);
registerSelectionDisplay((world) => (isMeasuring(world) ? { sizeChip: false } : null));
provide(guideSnapping, { targetsOf: layoutGuideSnapTargets });
registerCommands([
  {
    name: "toggle-layout-guides",
    label: "Show or hide guides",
    keys: ["Mod+'"],
    perform: toggleLayoutGuidesVisible,
  },
]);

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
