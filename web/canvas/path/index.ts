/*
 * Plugs outline editing into the canvas and re-exports the functions that other code calls for it.
 * The HUD passes, the selection display and the double-click handler are registered when joinPaths
 * is called, not on import.
 */
import { registerDoubleClick } from "@canvas/gestures";
import { registerHudPass, registerSelectionDisplay } from "@canvas/hud";
import { drawPathEditHud, enterPathEdit, isPathEditing } from "./edit";
import { hasVectorPath } from "./layer-path";
import { drawPenHud } from "./pen";
import { drawPathStartHud, getTrimEditTarget } from "./stroke-start";

export function joinPaths(): void {
  registerHudPass("pathStarts", drawPathStartHud);
  registerHudPass("pen", drawPenHud);
  registerHudPass("pathEdit", drawPathEditHud);

  // The outline's own vertices take the place of the box and its handles.
  registerSelectionDisplay((world) =>
    isPathEditing(world) || getTrimEditTarget() !== null
      ? { frame: false, handles: false, sizeChip: false }
      : null,
  );

  registerDoubleClick((world, eid) => {
    // A layer without a path of its own, such as a plain rectangle, gives false here and stays out
    // of path editing.
    if (!hasVectorPath(world, eid)) return false;
    enterPathEdit(world, eid);
    return true;
  });
}

export { pathCommands, penDraft } from "./commands";
export {
  deleteSelectedPathVertex,
  drawPathEditHud,
  enterPathEdit,
  exitPathEdit,
  isPathEditing,
  pathEditCandidate,
} from "./edit";
export { finishPenPath, isPenDrawing } from "./pen";
export { drawPathStartHud, getTrimEditTarget, reversePathDirection, setTrimEditTarget } from "./stroke-start";
