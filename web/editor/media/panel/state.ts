import type { EditorEngine } from "@canvas/run";
import { createContext, useContext } from "solid-js";
import { createFileActions } from "./files";
import { createFolderActions } from "./folders";
import { createMediaList } from "./list";
import { followRevealedAsset } from "./reveal";
import { createMediaSelection } from "./selection";
import { createMediaUses } from "./uses";

const MediaPanelContext = createContext<MediaPanelState>();
export const MediaPanelProvider = MediaPanelContext.Provider;
export function useMediaPanel(): MediaPanelState {
  const state = useContext(MediaPanelContext);
  if (!state) throw new Error("useMediaPanel must be used within the media panel");
  return state;
}

export type MediaPanelState = ReturnType<typeof createMediaPanelState>;

/** What the media panel shows and does. `root` is its element, which holds the keyboard's focus. */
export function createMediaPanelState(engine: EditorEngine, root: () => HTMLElement | undefined) {
  const { world } = engine;
  const list = createMediaList(world, () => root()?.focus({ preventScroll: true }));
  const selection = createMediaSelection(world, list, root);
  const folders = createFolderActions(world, list, selection);
  const files = createFileActions(world, list);
  followRevealedAsset(world, list, selection);

  return {
    world,
    ...list,
    ...selection,
    ...folders,
    ...files,
    ...createMediaUses(engine),
    async removeSelected() {
      const assets = selection.selectedAssetIds();
      if (assets.size > 0) await files.removeAssets([...assets]);
      else if (selection.selectedFolders().size > 0) await folders.deleteSelectedFolders();
      else if (list.canGoBack()) list.goBack();
    },
  };
}
