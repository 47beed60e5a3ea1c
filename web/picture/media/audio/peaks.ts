import { type AssetRecord, loadPrimaryAudioTrack, mediaStartOf } from "@document/sources";
import { notePictureChange } from "@document/world/core";
import { registerProjectCacheReset } from "@ground/basics";
import type { PeakPiece } from "./loudness";
import { readPeakPieces } from "./samples";

/**
 * The loudness of a file's sound, piece by piece, between two seconds of the clip. Ends at once for a file without
 * any.
 */
export async function* readPeaks(
  asset: AssetRecord,
  from = 0,
  to = Number.POSITIVE_INFINITY,
): AsyncGenerator<PeakPiece, void, unknown> {
  if (!(await loadPrimaryAudioTrack(asset))) return;
  const begin = await mediaStartOf(asset);
  for await (const { start, end, data } of readPeakPieces(asset, begin + from, begin + to)) {
    yield { start: start - begin, end: end - begin, data };
  }
}

export function joinBytes(parts: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}

const loaded = new Map<string, Promise<Uint8Array | null>>();
const ready = new Map<string, Uint8Array>();
registerProjectCacheReset(() => {
  loaded.clear();
  ready.clear();
});

/** The loudness of the whole file; null when it has no readable sound. */
export function loadAssetPeaks(asset: AssetRecord): Promise<Uint8Array | null> {
  let loading = loaded.get(asset.id);
  if (!loading) {
    loading = (async () => {
      const parts: Uint8Array[] = [];
      for await (const { data } of readPeaks(asset)) parts.push(data);
      if (parts.length === 0) return null;
      const peaks = joinBytes(parts);
      if (loaded.get(asset.id) === loading) ready.set(asset.id, peaks);
      notePictureChange();
      return peaks;
    })().catch(() => null);
    loaded.set(asset.id, loading);
  }
  return loading;
}

export function forgetLoadedPeaks(assetId: string): void {
  loaded.delete(assetId);
  ready.delete(assetId);
}

/** The same for drawing code: what is there by now. `loadAssetPeaks` has to have been asked. */
export const loadedAssetPeaks = (assetId: string): Uint8Array | null => ready.get(assetId) ?? null;
