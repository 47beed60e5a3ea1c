/*
 * Offers the project's assets for one fill and marks the one it holds; a pick goes straight to
 * fillWithAsset, and a scene gets the image filter as its only one.
 */
import { isScene } from "@canvas/edit/kinds";
import { useLiveField } from "@document/live";
import { fillWithAsset } from "@document/paints";
import { useWorld } from "@ui/controls";
import { ASSET_KIND_FILTERS, ProjectAssetPicker } from "../assets/asset-picker";

/**
 * The types that acceptsAsset lets through; narrowing the filters for a scene leaves this test as
 * it is.
 */
const FILLING_TYPES = new Set(["IMAGE", "VIDEO", "SEQUENCE"]);

/** Fills with a picture or a film of the project. */
export function AssetFillTab(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const assetId = useLiveField(world.components.AssetId, () => props.fillEid, "");
  return (
    <ProjectAssetPicker
      selectedAssetId={assetId()}
      acceptsAsset={(asset) => FILLING_TYPES.has(asset.type)}
      filterOptions={
        isScene(world, props.nodeEid)
          ? ASSET_KIND_FILTERS.filter(({ value }) => value === "IMAGE")
          : ASSET_KIND_FILTERS
      }
      onSelect={(asset) => fillWithAsset(world, props.nodeEid, props.fillEid, asset)}
    />
  );
}
