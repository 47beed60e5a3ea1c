import { type AssetRecord, selectedAssets } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { renameProjectAsset } from "@library/assets";
import { removeMediaFromProject } from "@library/assets/removal";
import { importMediaFiles, type PendingImport } from "@picture/media/import";
import { tellFailure, toast } from "@ui/kit";
import { batch } from "solid-js";
import { placeAssetInView } from "../place";
import type { MediaList } from "./list";
import { revealAssetInMedia } from "./reveal";

/** What a person does to the files of the project. */
export function createFileActions(world: EditorWorld, list: MediaList) {
  return {
    async importFiles(
      files: readonly PendingImport[],
      folderId: string | null = list.tree.currentId(),
    ): Promise<void> {
      // A file that was missing here isn't there already: it has come back.
      const known = new Set([...world.assets.values()].flatMap(({ id, velkGap }) => (velkGap ? [] : id)));
      const assets = await importMediaFiles(world, files, { folderId });
      const before = assets.filter(({ id }) => known.has(id));
      const isHidden = ({ id }: AssetRecord) => !list.filtered().some((item) => item.id === id);
      // Nothing new appears for files that are in the project already: they may lie elsewhere.
      if (before.length > 0) {
        const what = before.length === 1 ? `${before[0]!.name} is` : `${before.length} files are`;
        toast.info(`${what} in this project already`);
      }
      if (before.length > 0 && before.length === assets.length) revealAssetInMedia(world, before[0]!.id);
      else if (folderId === list.tree.currentId() && assets.some(isHidden)) {
        batch(() => {
          list.setFilter("ALL");
          list.setQuery("");
        });
      }
    },
    place: (asset: AssetRecord) =>
      placeAssetInView(world, asset).catch(tellFailure("Couldn’t place the media")),
    renameAsset: (asset: AssetRecord, name: string) =>
      renameProjectAsset(world, asset, name).catch(tellFailure("Couldn’t rename")),
    /** The files that an action on one of them is for: all that are selected with it. */
    actionIds: (assetId: string): string[] =>
      selectedAssets(world).has(assetId) ? [...selectedAssets(world).keys()] : [assetId],
    removeAssets: (ids: readonly string[]) =>
      removeMediaFromProject(
        world,
        ids.flatMap((id) => world.assets.get(id) ?? []),
      ),
  };
}
