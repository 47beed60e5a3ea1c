import { recordingCompanions } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { projectSignal } from "@ground/basics";
import { assetFolderOf } from "@picture/media/import";
import { batch, createEffect, on } from "solid-js";
import type { MediaList } from "./list";
import type { MediaSelection } from "./selection";

/** Set from outside to show one file in the panel. */
const [assetToShow, setAssetToShow] = projectSignal<string | null>(null);

/** Selects a file in the media panel and scrolls to it. */
export function revealAssetInMedia(world: EditorWorld, id: string): void {
  const companions = [...recordingCompanions(world.assets.values())];
  // A camera's film stands under that of its screen.
  const shown = companions.find(([, camera]) => camera.id === id)?.[0] ?? id;
  setAssetToShow(shown);
}

/** Has the panel do so, also where it opens only now. */
export function followRevealedAsset(world: EditorWorld, list: MediaList, selection: MediaSelection): void {
  createEffect(
    on(assetToShow, (id) => {
      const asset = world.assets.get(id ?? "");
      if (!asset) return;
      setAssetToShow(null);
      batch(() => {
        list.setFilter("ALL");
        list.showContentOf(assetFolderOf(world, asset));
        selection.selectOnly(asset.id);
      });
      requestAnimationFrame(() => requestAnimationFrame(() => selection.scrollTo(asset.id, "center")));
    }),
  );
}
