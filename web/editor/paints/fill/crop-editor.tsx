import { MediaFillView } from "@editor/media-fill";
import { useLiveField } from "@engine/live";
import { assetsRevision } from "@engine/media/source";
import { cropBoxOf } from "@engine/paints";
import {
  fillCropToView,
  isValidFillCrop,
  resetFillCrop,
  rotateFillCrop,
  viewCropToFill,
} from "@engine/render/paint";
import { setComponent } from "@engine/world/core";
import { useDocumentValue, useSliderTransaction, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createMemo, onCleanup, Show } from "solid-js";

/** The wheel has no release: a zoom ends when it has been still for so long. */
const WHEEL_PAUSE_MS = 400;

/** Moves, scales and turns the picture of a fill inside its layer. */
export function FillCropEditor(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const { AssetId, Computed, ImageCrop } = world.components;
  const crop = useLiveField(ImageCrop, () => props.fillEid, undefined, true);
  const assetId = useLiveField(AssetId, () => props.fillEid, "");
  const layerSize = useDocumentValue(
    () => `${Computed.width[props.nodeEid]}x${Computed.height[props.nodeEid]}`,
  );
  const asset = () => {
    assetsRevision(world);
    return world.assets.get(assetId());
  };
  const shown = createMemo(() => {
    layerSize();
    const [media, stored] = [asset(), crop()];
    const box = cropBoxOf(world, props.nodeEid, media);
    if (!media || !box || !isValidFillCrop(stored)) return null;
    const sides = [box.width, box.height, box.mediaWidth, box.mediaHeight] as const;
    return { media, sides, stored, view: fillCropToView(stored, ...sides) };
  });

  const gesture = useSliderTransaction("Crop");
  let wheelTimer: ReturnType<typeof setTimeout> | undefined;
  let release: AbortController | undefined;
  const endGesture = () => {
    clearTimeout(wheelTimer);
    wheelTimer = undefined;
    release?.abort();
    release = undefined;
    gesture.end();
  };
  onCleanup(endGesture);
  const beginDrag = () => {
    endGesture();
    gesture.begin();
    release = new AbortController();
    // After the view has written the last place.
    const end = () => queueMicrotask(endGesture);
    window.addEventListener("pointerup", end, { signal: release.signal });
    window.addEventListener("pointercancel", end, { signal: release.signal });
  };
  const continueWheel = () => {
    gesture.begin();
    clearTimeout(wheelTimer);
    wheelTimer = setTimeout(endGesture, WHEEL_PAUSE_MS);
  };
  const write = (next: number[]) =>
    world.history.transaction("Crop", () => setComponent(world, props.fillEid, ImageCrop, next));

  return (
    <Show when={shown()}>
      {(now) => (
        <>
          <div
            class="shrink-0"
            on:pointerdown={{ capture: true, handleEvent: beginDrag }}
            on:wheel={{
              capture: true,
              passive: true,
              handleEvent: (event: WheelEvent) => event.ctrlKey && continueWheel(),
            }}
          >
            <MediaFillView
              asset={now().media}
              crop={now().view.crop}
              turns={now().view.turns}
              height={180}
              onChange={(next) =>
                write(viewCropToFill({ crop: next, turns: now().view.turns }, ...now().sides))
              }
            />
          </div>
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
