import { type AssetRecord, mediaRevision } from "@document/sources";
import { mediaKindOf } from "@library/assets";
import { MediaPreviewLightbox } from "@library/preview";
import { placeActionLabel } from "../place";
import { useMediaPanel } from "./state";

/** One file of the project, large, with the way onto the canvas. */
export function MediaSpotlight(props: {
  asset: AssetRecord;
  /** The place in the panel's order, from 1, and the length of that order. */
  index: number;
  count: number;
  onClose: () => void;
  onStep: (by: "row" | "item", sign: 1 | -1) => void;
}) {
  const panel = useMediaPanel();
  return (
    <MediaPreviewLightbox
      tile={{
        id: props.asset.id,
        kind: mediaKindOf(props.asset.type),
        name: props.asset.name,
        row: null,
        asset: props.asset,
        revision: mediaRevision(panel.world, props.asset.id),
      }}
      index={props.index}
      count={props.count}
      onClose={props.onClose}
      onStep={({ sign, vertical }) => props.onStep(vertical ? "row" : "item", sign)}
      action={{
        label: placeActionLabel(panel.world),
        run: () => {
          panel.place(props.asset);
          props.onClose();
        },
      }}
    />
  );
}
