import { type EditorWorld, notePictureChange, perWorld } from "@document/world/core";

/** Small pictures that stand for files until those are here, by asset. */
const pictures = perWorld(() => new Map<string, ImageBitmap>());

export const awaitedPictureOf = (world: EditorWorld, assetId: string): ImageBitmap | undefined =>
  pictures(world).get(assetId);

/** Shows a picture wherever the file of an asset is awaited. */
export function showWhileAwaited(world: EditorWorld, assetId: string, picture: ImageBitmap): void {
  if (!world.assets.get(assetId)?.velkGap) {
    picture.close();
    return;
  }
  forgetAwaitedPicture(world, assetId);
  pictures(world).set(assetId, picture);
  notePictureChange();
}

export function forgetAwaitedPicture(world: EditorWorld, assetId: string): void {
  awaitedPictureOf(world, assetId)?.close();
  pictures(world).delete(assetId);
}
