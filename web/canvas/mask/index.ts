/*
 * Ties masks to the canvas with a HUD pass and a pin rule, and gathers what other code may import.
 */
import { registerPin } from "@canvas/gestures";
import { registerHudPass } from "@canvas/hud";
import { hasComponent } from "@document/world/core";
import { watchClipPathTool } from "./clip-path";

export function joinMask(): void {
  // The tool is a plain field that can be set directly, so a change is noticed when this pass
  // runs.
  registerHudPass("selection", ({ world }) => watchClipPathTool(world));
  // Elsewhere a mask would mask nothing, and not be seen either.
  registerPin((world, eid) => hasComponent(world, eid, world.components.IsMask));
}

export {
  addClipPath,
  clipPathTarget,
  finishClipPathPicking,
  pickedClipShapes,
  releaseMask,
  startClipPathPicking,
} from "./clip-path";
export { maskCommands } from "./commands";
export { isDrawingAsMask, MASK_MODE_ALPHA, MASK_MODE_CLIP, maskPass, renderMaskedPass } from "./masked-pass";
