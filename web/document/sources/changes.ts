import { type EditorWorld, notePictureChange, perWorld } from "@document/world/core";
import type { AssetRecord } from "@document/world/core/asset";
import { projectSignal } from "@ground/basics";
import { createSignal, type Signal, untrack } from "solid-js";

interface MediaState {
  list: Signal<number>;
  files: Signal<ReadonlyMap<string, number>>;
  selected: Signal<ReadonlyMap<string, AssetRecord>>;
}

const stateOf = perWorld(
  (): MediaState => ({
    list: createSignal(0),
    files: createSignal<ReadonlyMap<string, number>>(new Map()),
    selected: createSignal<ReadonlyMap<string, AssetRecord>>(new Map()),
  }),
);

/** Tells panels that `world.assets` changed. */
export function markAssetsChanged(world: EditorWorld): void {
  notePictureChange();
  stateOf(world).list[1]((n) => n + 1);
}

/** Reactive: changes whenever media comes, goes or gets other facts. */
export const assetsRevision = (world: EditorWorld): number => stateOf(world).list[0]();

/** Tells that the file of an asset is another one. */
export function markMediaFilesChanged(world: EditorWorld, assetId: string): void {
  notePictureChange();
  stateOf(world).files[1]((files) => new Map(files).set(assetId, (files.get(assetId) ?? 0) + 1));
}

/** Reactive: whoever shows an asset's file reads it again when this changes. Without an asset it counts all files. */
export function mediaRevision(world: EditorWorld, assetId?: string): number {
  const files = stateOf(world).files[0]();
  return assetId === undefined
    ? [...files.values()].reduce((sum, n) => sum + n, 0)
    : (files.get(assetId) ?? 0);
}

/** Reactive: the media selected in the panels, in the order of selection. */
export const selectedAssets = (world: EditorWorld): ReadonlyMap<string, AssetRecord> =>
  stateOf(world).selected[0]();

export function setMediaSelection(world: EditorWorld, selected: ReadonlyMap<string, AssetRecord>): void {
  stateOf(world).selected[1](() => selected);
  if (!selected.has(untrack(inspectedAsset) ?? "")) setInspectedAsset(null);
}

/** The file whose details the property panel shows, as long as it is selected. One for the page. */
export const [inspectedAsset, setInspectedAsset] = projectSignal<string | null>(null);
