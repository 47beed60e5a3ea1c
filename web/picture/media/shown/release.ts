import {
  forgetAssetFile,
  forgetAwaitedPicture,
  forgetMediaTracks,
  markMediaFilesChanged,
} from "@document/sources";
import { refreshContainerTiming } from "@document/world/animation";
import { type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import { forgetAssetPeaks, forgetLoadedPeaks, getAudioDecoder } from "../audio";
import { forgetAssetThumbnails } from "../thumbnails";
import { getCaptionDecoder } from "./caption";
import { getImageDecoder } from "./image";
import { getSequenceDecoder } from "./sequence";
import { type DecoderSlot, dropDecoder, heldDecoder } from "./slots";
import { forgetSvgTint } from "./svg-tint";
import { ensureVideoDecoder } from "./video";

const SLOTS: Record<DecoderSlot, (world: EditorWorld, eid: number) => unknown> = {
  ImageDecoder: getImageDecoder,
  VideoDecoder: ensureVideoDecoder,
  SequenceDecoder: getSequenceDecoder,
  CaptionDecoder: getCaptionDecoder,
  AudioDecoder: getAudioDecoder,
};
const slots = Object.keys(SLOTS) as DecoderSlot[];

/** Closes the decoders of a layer and its fills; they open again when it is shown. */
export function releaseDecoders(world: EditorWorld, eid: number): void {
  const { Cache, Deleted, SurfaceHost } = world.components;
  for (const holder of [eid, ...(Cache.fills[eid] ?? [])]) {
    (SurfaceHost[holder] as { release?(): void } | undefined)?.release?.();
    for (const slot of slots) {
      // A sound clip is heard wherever the canvas is scrolled to.
      if (slot === "AudioDecoder" && holder === eid && !hasComponent(world, eid, Deleted)) continue;
      dropDecoder(world, holder, slot);
    }
  }
}

/** Closes all that a project holds of its media, for good. */
export function closeProjectMedia(world: EditorWorld): void {
  const { components } = world;
  // Templates hold films, and copies of the frames that they show.
  for (const host of components.SurfaceHost) (host as { release?(): void } | undefined)?.release?.();
  for (const slot of slots) {
    for (const eid of components[slot].keys()) dropDecoder(world, eid, slot);
  }
}

/** Gives the decoders an entity holds up when its media was exchanged or went away. */
export function refreshMediaBinding(world: EditorWorld, eid: number): void {
  for (const slot of slots) if (heldDecoder(world, eid, slot)) SLOTS[slot](world, eid);
}

/** Works out again how long the clips of an asset are. */
export function refreshAssetTiming(world: EditorWorld, assetId: string): void {
  const { AssetId, Deleted } = world.components;
  for (const eid of queryEntities(world, [AssetId, noneOf(Deleted)]))
    if (AssetId[eid] === assetId) refreshContainerTiming(world, eid);
}

/** Drops all that was decoded of an asset, for one whose file changed, and shows the new one in its own length. */
export function refreshAssetMedia(world: EditorWorld, assetId: string): void {
  forgetAssetFile(world.assets.get(assetId)?.handle);
  forgetAwaitedPicture(world, assetId);
  forgetMediaTracks(assetId);
  forgetAssetPeaks(assetId);
  forgetLoadedPeaks(assetId);
  forgetAssetThumbnails(assetId);
  forgetSvgTint(world.assets.get(assetId));
  const { AssetId } = world.components;
  for (const eid of queryEntities(world, [AssetId])) {
    if (AssetId[eid] !== assetId) continue;
    for (const slot of slots) dropDecoder(world, eid, slot);
  }
  refreshAssetTiming(world, assetId);
  markMediaFilesChanged(world, assetId);
}
