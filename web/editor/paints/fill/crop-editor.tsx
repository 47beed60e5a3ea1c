/*
 * Lets the user crop the picture of a fill. The stored crop becomes the view's crop and quarter
 * turns through fillCropToView, and a change in the view goes back through viewCropToFill before
 * it is written. The buttons work on the stored form directly, without that detour. Nothing is
 * rendered until there is an asset, a box for it and a valid crop.
 */
import { useLiveField } from "@document/live";
import { cropBoxOf } from "@document/paints";
import { assetsRevision } from "@document/sources";
import { setComponent } from "@document/world/core";
import { CropGestures, MediaFillView } from "@editor/media-fill";
import {
  fillCropToView,
  isValidFillCrop,
  resetFillCrop,
  rotateFillCrop,
  viewCropToFill,
} from "@picture/paint";
import { useDocumentValue, useSliderTransaction, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createMemo, Show } from "solid-js";

/** Moves, scales and turns the picture of a fill inside its layer. */
export function FillCropEditor(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const { AssetId, Computed, ImageCrop } = world.components;
  const crop = useLiveField(ImageCrop, () => props.fillEid, undefined, true);
  const assetId = useLiveField(AssetId, () => props.fillEid, "");
  // Both sides in one string, so that a change of either gives a new value, as from "640x360" to
  // "640x480".
  const layerSize = useDocumentValue(
    () => `${Computed.width[props.nodeEid]}x${Computed.height[props.nodeEid]}`,
  );
  const asset = () => {
    // The result is dropped: the call makes this read depend on the assets' revision, so the
    // lookup below is repeated when it moves on.
    assetsRevision(world);
    return world.assets.get(assetId());
  };
  const shown = createMemo(() => {
    // Read for the dependency alone: the box is worked out from the node, so a resized layer has
    // to run this memo again.
    layerSize();
    const [media, stored] = [asset(), crop()];
    const box = cropBoxOf(world, props.nodeEid, media);
    if (!media || !box || !isValidFillCrop(stored)) return null;
    // A fixed tuple, so that it can be spread into four parameters. Both conversions need the same
    // sides in the same order, or a crop wouldn't come back as it was shown.
    const sides = [box.width, box.height, box.mediaWidth, box.mediaHeight] as const;
    return { media, sides, stored, view: fillCropToView(stored, ...sides) };
  });

  // Begins and ends with a gesture in the view, around the separate writes made during it.
  const gesture = useSliderTransaction("Crop");
  // Takes a crop in the stored form; one from the view must be converted first.
  const write = (next: number[]) =>
    world.history.transaction("Crop", () => setComponent(world, props.fillEid, ImageCrop, next));

  return (
    <Show when={shown()}>
      {(now) => (
        <>
          <CropGestures onBegin={gesture.begin} onEnd={gesture.end}>
            <MediaFillView
              asset={now().media}
              crop={now().view.crop}
              turns={now().view.turns}
              height={180}
              onChange={(next) =>
                write(viewCropToFill({ crop: next, turns: now().view.turns }, ...now().sides))
              }
            />
          </CropGestures>
          <div class="flex shrink-0 gap-2">
            <Button
              variant="secondary"
              class="flex-1 pl-1.5"
              aria-label="Rotate picture 90°"
              onClick={() => write(rotateFillCrop(now().stored))}
            >
              <Icon name="rotate-90" />
              Rotate
            </Button>
            <Button
              variant="secondary"
              class="flex-1"
              aria-label="Reset crop"
              onClick={() => write(resetFillCrop())}
            >
              Reset
            </Button>
          </div>
        </>
      )}
    </Show>
  );
}
