import { type AssetRecord, mediaDurationOf, mediaRevision, readAssetFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { createMediaPlayer } from "@library/preview";
import { createEffect, createResource, on, onCleanup } from "solid-js";

/**
 * Shows and plays one file of a project. `address` is null while the file is read, and when it can't be; the handlers go
 * to the audio or video element that plays it.
 */
export function createFilePlayer(world: EditorWorld, asset: () => AssetRecord) {
  const player = createMediaPlayer((element) => mediaDurationOf(asset(), element));
  const [address] = createResource(
    () => `${asset().id}:${mediaRevision(world, asset().id)}`,
    async (): Promise<string | null> => {
      const file = await readAssetFile(asset()).catch(() => null);
      return file && URL.createObjectURL(file);
    },
    { initialValue: null },
  );
  createEffect(
    on(address, (_, before) => {
      if (before) URL.revokeObjectURL(before);
    }),
  );
  onCleanup(() => {
    if (address.latest) URL.revokeObjectURL(address.latest);
  });
  return { ...player, address: () => address.latest, handlers: { ref: player.attach } };
}
