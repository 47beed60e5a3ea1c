import type { MediaUse } from "@canvas/edit/media-uses";
import { selectionTargetOf } from "@canvas/edit/selection";
import { getLiveEngine } from "@canvas/run/live-engine";
import { selectEntitiesOnly } from "@document/clips";
import { activateScene, type EditorWorld } from "@document/world/core";
import { timelineControllerOf } from "../timeline";

/** Opens the use's scene, selects its layer alone and brings it into view on the canvas and in the timeline. */
export function revealMediaUse(
  world: EditorWorld,
  use: Pick<MediaUse, "layer" | "scene">,
  fitToSelection: () => void,
): void {
  if (use.scene !== null) activateScene(world, use.scene);
  const target = selectionTargetOf(world, use.layer);
  selectEntitiesOnly(world, [target]);
  fitToSelection();
  // The timeline lists the scene's rows with the next frame.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      const engine = getLiveEngine();
      if (engine?.world === world) timelineControllerOf(engine).scrollTimelineToLayer(target);
    }),
  );
}
