import { type AssetRecord, readAssetFile } from "@document/world/core/asset";
import { registerProjectCacheReset } from "@ground/basics";
import type { Input, InputAudioTrack, InputVideoTrack } from "mediabunny";

/**
 * Bytes of each file that are kept in memory. Browsers hand over up to 2 MB at a time: two readers at different places
 * must not push out what the other has still to read.
 */
const MAX_KEPT_BYTES = 4 * 2 ** 20;

/**
 * A media file of any container format. Whoever opens it disposes of it. The library that reads them is large, and
 * loaded with the first one.
 */
export async function openMediaInput(file: Blob): Promise<Input> {
  const { ALL_FORMATS, BlobSource, Input } = await import("mediabunny");
  return new Input({ source: new BlobSource(file, { maxCacheSize: MAX_KEPT_BYTES }), formats: ALL_FORMATS });
}

// Readers of one file are shared by every layer that shows it; the page forgets them with the project.
const videoTracks = new Map<string, Promise<InputVideoTrack | null>>();
const audioTracks = new Map<string, Promise<InputAudioTrack | null>>();

function remembered<T>(
  cache: Map<string, Promise<T | null>>,
  { id, hash, velkGap }: AssetRecord,
  load: () => Promise<T | null>,
): Promise<T | null> {
  // Whoever asks once the file has come must not be told what was in it before.
  if (velkGap) return load().catch(() => null);
  // A film that was begun before a file was replaced goes on with the old one.
  const key = `${id} ${hash}`;
  const known = cache.get(key);
  if (known) return known;
  const loading = load().catch(() => {
    if (cache.get(key) === loading) cache.delete(key);
    return null;
  });
  cache.set(key, loading);
  return loading;
}

/** The asset's primary video track, or null when there is none or the file can't be read. */
export function loadPrimaryVideoTrack(asset: AssetRecord): Promise<InputVideoTrack | null> {
  return remembered(videoTracks, asset, async () =>
    (await openMediaInput(await readAssetFile(asset))).getPrimaryVideoTrack(),
  );
}

export function loadPrimaryAudioTrack(asset: AssetRecord): Promise<InputAudioTrack | null> {
  return remembered(audioTracks, asset, async () =>
    (await openMediaInput(await readAssetFile(asset))).getPrimaryAudioTrack(),
  );
}

/**
 * The file time, in seconds, that a clip's beginning shows. Some containers start counting later than at 0,
 * and a film begins with its first picture: its sound must begin there too.
 */
export async function mediaStartOf(asset: AssetRecord): Promise<number> {
  if (asset.type !== "VIDEO") {
    const sound = asset.type === "AUDIO" ? await loadPrimaryAudioTrack(asset) : null;
    return sound ? soundStartOf(sound) : 0;
  }
  return Math.max(0, (await (await loadPrimaryVideoTrack(asset))?.getFirstTimestamp()) ?? 0);
}

/** Encoders pad the beginning of a sound with less. */
const PADDING_S = 0.1;

/** Where a sound begins in its file: what was taken from a running stream goes on with the stream's times. */
export async function soundStartOf(sound: InputAudioTrack): Promise<number> {
  const begin = await sound.getFirstTimestamp();
  return begin > PADDING_S ? begin : 0;
}

/** For an asset whose file was replaced: the next reader opens the new one. */
export function forgetMediaTracks(assetId: string): void {
  for (const tracks of [videoTracks, audioTracks])
    for (const key of tracks.keys()) if (key.startsWith(`${assetId} `)) tracks.delete(key);
}

registerProjectCacheReset(() => {
  videoTracks.clear();
  audioTracks.clear();
});
