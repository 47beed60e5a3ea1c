import { settleEdits } from "@canvas/gestures";
import type { EditorEngine } from "@canvas/run";
import { createScene } from "@canvas/tools";
import { isReadOnlyHere } from "@cloud/live/state";
import { selectInStep } from "@document/clips";
import type { AssetRecord } from "@document/sources";
import { saveProjectNow } from "@document/store";
import { activateScene, type EditorWorld } from "@document/world/core";
import { DESTINATION_CHANGED } from "@ground/page";
import { addAssetLayer, createAssetLayer, importMediaAsset, whileImporting } from "@picture/media/import";

/** Throws where a teammate is at work, or the person has a Viewer seat: nobody else would get what is put there. */
export function refuseInReadOnly(): void {
  if (isReadOnlyHere()) throw new Error("You can only look at this project. Choose another one.");
}

/** The size of a frame for a picture that has none of its own, such as some drawings. */
const USUAL_SIZE = { width: 1920, height: 1080 };

/** The frame that handed-over media go into: the open one, else a new one of their size. */
export function ensureTargetScene(world: EditorWorld, size: { width: number; height: number }): number {
  const open = world.selection.scene;
  if (open !== null) return open;
  const scene = world.history.transaction("Add scene", () =>
    createScene(world, { x: -size.width / 2, y: -size.height / 2, ...size }),
  );
  activateScene(world, scene);
  return scene;
}

/** Puts a picture or film into the middle of the open frame, to begin at its playhead. */
export function placeInTargetScene(world: EditorWorld, asset: AssetRecord): void {
  const width = Math.round(asset.width ?? 0) || USUAL_SIZE.width;
  const height = Math.round(asset.height ?? 0) || USUAL_SIZE.height;
  world.history.transaction("Place asset", () => {
    const target = ensureTargetScene(world, { width, height });
    const layer = createAssetLayer(world, asset, null);
    addAssetLayer(world, layer, target);
    selectInStep(world, [layer]);
  });
}

/**
 * Puts a picture into the middle of the open frame, to begin at its playhead. `isStillValid` tells whether project and
 * person are still the same once the file has been read. Resolves when it is saved.
 */
export const placeHandedOffImage = (
  { camera, world }: EditorEngine,
  file: File,
  title: string,
  isStillValid: () => boolean = () => true,
): Promise<void> =>
  whileImporting(async () => {
    refuseInReadOnly();
    const asset = await importMediaAsset(world, file, { name: title, isStill: true });
    settleEdits(world);
    await world.history.whenFree();
    if (!isStillValid()) throw new Error(DESTINATION_CHANGED);
    if (asset.type !== "IMAGE") throw new Error("Could not add the image to the project");
    placeInTargetScene(world, asset);
    camera.fitToActiveScene();
    await saveProjectNow(world);
  });
