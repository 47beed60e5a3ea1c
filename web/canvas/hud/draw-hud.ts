import type { EditorWorld } from "@document/world/core";
import { drawLabels } from "./labels";
import {
  drawAdjustmentTargets,
  drawHoverOutlines,
  drawMarquee,
  drawSceneEdges,
  drawSnapLines,
} from "./outlines";
import { registerHudPass, runHudPasses } from "./passes";
import { drawSelection, drawSizeChip } from "./selection";

/** What the display itself shows. */
export function joinHud(): void {
  registerHudPass("sceneEdges", drawSceneEdges);
  registerHudPass("snapLines", drawSnapLines);
  registerHudPass("hoverOutlines", drawHoverOutlines);
  registerHudPass("adjustmentTargets", drawAdjustmentTargets);
  registerHudPass("labels", drawLabels);
  registerHudPass("selection", drawSelection);
  registerHudPass("sizeChip", drawSizeChip);
  registerHudPass("marquee", drawMarquee);
}

/** Draws what the editor shows over the picture, and leaves the regions of its handles and chips. */
export function drawHud(world: EditorWorld): void {
  if (!world.ctx) return;
  runHudPasses({
    world,
    context: world.ctx as CanvasRenderingContext2D,
    resolution: world.resolution,
  });
}
