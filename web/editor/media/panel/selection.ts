import { isMac } from "@document/commands";
import { selectedAssets, setMediaSelection } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import {
  clickSelect,
  contextSelect,
  gridColumnCount,
  isToggleClick,
  NO_TILES,
  pruneSelection,
  stepSelection,
  type TileSelection,
} from "@library/tiles";
import { batch, createEffect, createMemo, createSignal, on } from "solid-js";
import type { MediaList } from "./list";
import { folderIdFromSelectionKey, folderSelectionKey, keyOfElement } from "./selection-keys";

export type MediaSelection = ReturnType<typeof createMediaSelection>;

/** Which files and folders of the list are selected, and the one that is shown large or renamed. */
export function createMediaSelection(
  world: EditorWorld,
  list: MediaList,
  root: () => HTMLElement | undefined,
) {
  const mac = isMac();
  const { visibleOrder, focus } = list;
  const [selectedFolders, setSelectedFolders] = createSignal<ReadonlySet<string>>(new Set());
  const [marks, setMarks] = createSignal<Pick<TileSelection, "anchor" | "focus">>(NO_TILES);
  /** The file that is shown large. */
  const [spotlight, setSpotlight] = createSignal<string | null>(null);
  /** The selection key of what is being renamed. */
  const [renaming, setRenaming] = createSignal<string | null>(null);

  const selection = createMemo<TileSelection>(() => ({
    ids: new Set([...selectedAssets(world).keys(), ...[...selectedFolders()].map(folderSelectionKey)]),
    ...marks(),
  }));
  const select = ({ ids, anchor, focus }: TileSelection) =>
    batch(() => {
      const keys = [...ids];
      setMarks({ anchor, focus });
      setSelectedFolders(new Set(keys.flatMap((key) => folderIdFromSelectionKey(key) ?? [])));
      setMediaSelection(
        world,
        new Map(keys.flatMap((key) => world.assets.get(key) ?? []).map((asset) => [asset.id, asset])),
      );
    });
  const selectOnly = (key: string) => select({ ids: new Set([key]), anchor: key, focus: key });
  // What no longer shows is no longer selected, or it would be deleted unseen.
  createEffect(
    on(visibleOrder, (order) => {
      const visible = new Set(order);
      if (!visible.has(spotlight() ?? "")) setSpotlight(null);
      const kept = pruneSelection(selection(), (key) => visible.has(key));
      if (kept !== selection()) select(kept);
    }),
  );

  const scrollTo = (key: string, block: ScrollLogicalPosition) => {
    list.mountTo(visibleOrder().indexOf(key));
    [...(root()?.querySelectorAll<HTMLElement>("[data-asset-id], [data-folder-id]") ?? [])]
      .find((element) => keyOfElement(element) === key)
      ?.scrollIntoView({ block });
  };
  const step = (by: "row" | "item", sign: 1 | -1, extend: boolean) => {
    const isGrid = by === "row" && list.viewMode() === "grid";
    const grid = isGrid ? root()?.querySelector("[data-media-grid]") : null;
    const size = gridColumnCount(grid, 1);
    select(stepSelection(selection(), visibleOrder(), sign * size, extend));
    const { focus: reached } = selection();
    if (reached) scrollTo(reached, "nearest");
  };
  const closeSpotlight = () => {
    setSpotlight(null);
    focus();
  };

  return {
    mac,
    selection,
    selectedFolders,
    select,
    selectOnly,
    clearSelection: () => select(NO_TILES),
    selectedAssetIds: (): ReadonlySet<string> => new Set(selectedAssets(world).keys()),
    isSelected: (key: string) => selection().ids.has(key),
    pick(key: string, event: MouseEvent) {
      const keys = { range: event.shiftKey, toggle: isToggleClick(event, mac) };
      select(clickSelect(selection(), visibleOrder(), key, keys));
      focus();
    },
    pickForMenu: (key: string) => select(contextSelect(selection(), key)),
    step,
    scrollTo,

    renaming,
    setRenaming,
    startRenaming(key: string) {
      selectOnly(key);
      setRenaming(key);
    },
    endRenaming(byKey: boolean) {
      setRenaming(null);
      if (byKey) focus();
    },

    spotlight: () => list.assetOf(spotlight() ?? ""),
    /** Shows the file on which the keyboard stands, or the first that is selected. */
    openSpotlight() {
      const ids = selectedAssets(world);
      const { focus: reached } = selection();
      setSpotlight(reached !== null && ids.has(reached) ? reached : (ids.keys().next().value ?? null));
    },
    closeSpotlight,
    stepSpotlight(by: "row" | "item", sign: 1 | -1) {
      step(by, sign, false);
      const { focus: reached } = selection();
      // A folder has nothing to show.
      if (reached !== null && world.assets.has(reached)) setSpotlight(reached);
      else closeSpotlight();
    },
  };
}
