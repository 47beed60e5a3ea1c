/*
 * Draws the small picture of a slot by looking up its image string as an asset first and as a
 * reference to a scene second, with a plain icon if neither is found. Assets get a tile, covered
 * by a silhouette for a tinted drawing and by a play mark for a film. These layers are placed
 * absolutely, so the container has to be positioned.
 */
import { findEntityByKey, referencedFrameKey } from "@document/commands";
import { type AssetRecord, assetsRevision } from "@document/sources";
import { imageMaskStyle, useFileAddress } from "@editor/media-fill";
import { MediaTile } from "@library/tiles";
import type { SlotState } from "@templates/slots/slots";
import { useDocumentValue, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Show } from "solid-js";
import { SceneThumbnail } from "./scene-thumbnail";

const SIZE = { width: 28, height: 28 };

/** The small picture of what a slot shows. It fills its container. */
export function SlotThumbnail(props: { slot: SlotState }) {
  const world = useWorld();
  const asset = () => {
    // The result isn't used. Reading the revision subscribes to it, so the lookup below runs again
    // when the assets change.
    assetsRevision(world);
    return world.assets.get(props.slot.image);
  };
  const scene = useDocumentValue(() => {
    const key = referencedFrameKey(props.slot.image);
    return key === null ? null : findEntityByKey(world, key);
  });
  // Only an SVG takes the colour. For other files a tint is ignored and no silhouette is laid over
  // the tile.
  const silhouette = () => (asset()?.mimeType === "image/svg+xml" ? props.slot.tint?.color : undefined);
  return (
    <Show
      when={asset()}
      fallback={
        <Show
          when={scene() !== null}
          fallback={<Icon name="media-image" class="absolute inset-0 m-auto text-muted-foreground" />}
        >
          <SceneThumbnail scene={scene()!} />
        </Show>
      }
    >
      {(found) => (
        <>
          <MediaTile asset={found()} size={SIZE} />
          <Show when={silhouette()}>{(colour) => <Silhouette asset={found()} colour={colour()} />}</Show>
          <Show when={found().type === "VIDEO"}>
            <span class="absolute inset-0 grid place-items-center bg-black/35 text-white">
              <Icon name="play" />
            </span>
          </Show>
        </>
      )}
    </Show>
  );
}

/** A drawing in one colour. Until it has been read, the drawing below shows as it is. */
function Silhouette(props: { asset: AssetRecord; colour: string }) {
  // Given as a function so that a change of asset is followed.
  const address = useFileAddress(() => props.asset);
  return (
    <Show when={address()}>
      {(url) => (
        <span class="absolute inset-0 bg-border-input">
          <span class="absolute inset-0" style={imageMaskStyle(url(), props.colour, "cover")} />
        </span>
      )}
    </Show>
  );
}
