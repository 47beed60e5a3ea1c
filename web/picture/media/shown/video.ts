import type { AssetRecord } from "@document/sources";
import { type EditorWorld, notePictureChange } from "@document/world/core";
import { VideoExportSource, VideoPreviewSource } from "../decode";
import { assetOf, dropDecoder, heldDecoder, holdDecoder } from "./slots";

export type VideoSource = VideoPreviewSource | VideoExportSource;

/** A light decoder in the editor, an exact one for films and stills. */
export const openVideo = (
  world: EditorWorld,
  asset: AssetRecord,
  noteChange?: (source: VideoSource) => void,
): VideoSource =>
  world.mode === "realtime" ? new VideoPreviewSource(asset, noteChange) : new VideoExportSource(asset);

/** The decoder of a video fill. */
export function ensureVideoDecoder(world: EditorWorld, eid: number): VideoSource | null {
  const asset = assetOf(world, eid);
  if (asset === undefined) return null;
  if (asset?.type !== "VIDEO") {
    dropDecoder(world, eid, "VideoDecoder");
    return null;
  }
  const current = heldDecoder<VideoSource>(world, eid, "VideoDecoder");
  if (current?.asset.id === asset.id) return current;
  dropDecoder(world, eid, "VideoDecoder");
  const source = openVideo(world, asset, (source) => {
    // A clip that was cut in two hands it on.
    if (heldDecoder(world, eid, "VideoDecoder") === source) world.ownChanges.renewed.add(eid);
    else notePictureChange();
  });
  holdDecoder(world, eid, "VideoDecoder", source);
  return source;
}
