import { registerHudPass } from "@engine/canvas/hud";
import { watchClipPathTool } from "./clip-path";
import "./commands";

registerHudPass("selection", ({ world }) => watchClipPathTool(world));

export {
  addClipPath,
  ancestorsOf,
  clipPathTarget,
  finishClipPathPicking,
  mayBecomeClipPath,
  pickedClipShapes,
  releaseMask,
  startClipPathPicking,
} from "./clip-path";
export { MASK_MODE_ALPHA, MASK_MODE_CLIP, renderMaskedPass } from "./masked-pass";
