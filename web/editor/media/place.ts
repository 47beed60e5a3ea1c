import { settleEdits } from "@canvas/gestures";
import { screenToCanvasPoint } from "@document/camera";
import { selectEntitiesOnly } from "@document/clips";
import { placeInFirstScene } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import { type AssetRecord, insertAssetIntoScene, placeAsset } from "@picture/media/import";

/** What `placeAssetInView` is going to do. */
export const placeActionLabel = (world: EditorWorld): string =>
  world.selection.scene === null ? "Add to canvas" : "Insert at playhead";

/** Puts an asset where the person works: at the playhead of the open scene, else in the middle of the canvas. */
export async function placeAssetInView(world: EditorWorld, asset: AssetRecord): Promise<void> {
  settleEdits(world);
  const { clientWidth = 0, clientHeight = 0 } = world.canvas ?? {};
  const layer = await placeInFirstScene(world, () =>
    world.selection.scene === null
      ? placeAsset(world, asset, screenToCanvasPoint(world, clientWidth / 2, clientHeight / 2))
      : insertAssetIntoScene(world, asset),
  );
  if (layer === null) return;
  selectEntitiesOnly(world, [layer]);
  // It is moved next, not the selection among the files.
  world.canvas?.focus({ preventScroll: true });
}
