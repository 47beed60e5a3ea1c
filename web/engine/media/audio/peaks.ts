import { registerProjectCacheReset } from "@engine/basics";
import { type AssetRecord, loadPrimaryAudioTrack, mediaStartOf } from "@engine/media/source";
import { createTurns } from "@engine/page";
import { notePictureChange } from "@engine/world/core";
import type { AudioSample } from "mediabunny";

/** Loudness values a second of sound. Every decoded piece rounds up, so a whole file has a few more. */
export const PEAKS_PER_SECOND = 800;
/** Soft sounds are shown larger than they are. */
const EXPONENT = 0.8;

// Kept from piece to piece: a long file has tens of thousands.
let samples = new Float32Array(0);

/** The loudness of a decoded piece, one byte for each 1/800 second. The piece isn't closed. */
export function samplePeaks(piece: AudioSample): Uint8Array {
  const { numberOfChannels, numberOfFrames } = piece;
  const size = numberOfFrames * numberOfChannels;
  if (samples.length < size) samples = new Float32Array(size);
  piece.copyTo(samples, { planeIndex: 0, format: "f32" });
  const peaks = new Uint8Array(Math.ceil(piece.duration * PEAKS_PER_SECOND));
  const step = numberOfFrames / peaks.length;
  for (let i = 0; i < peaks.length; i++) {
    const end = Math.min(numberOfFrames, Math.floor((i + 1) * step)) * numberOfChannels;
    let loudest = 0;
    for (let at = Math.floor(i * step) * numberOfChannels; at < end; at++) {
      const value = Math.abs(samples[at]!);
      if (value > loudest) loudest = value;
    }
    peaks[i] = Math.min(255, Math.floor(255 * loudest ** EXPONENT));
  }
  return peaks;
}

export interface PeakPiece {
  /** Seconds of the clip. */
  start: number;
  end: number;
  data: Uint8Array;
}

/**
 * The loudness of a file's sound, piece by piece, between two seconds of the clip. Ends at once for a file without
 * any.
 */
export async function* readPeaks(
  asset: AssetRecord,
  from = 0,
  to = Number.POSITIVE_INFINITY,
): AsyncGenerator<PeakPiece, void, unknown> {
  const track = await loadPrimaryAudioTrack(asset);
  if (!track) return;
  const { AudioSampleSink } = await import("mediabunny");
  const begin = await mediaStartOf(asset);
  const giveTurn = createTurns();
  for await (const piece of new AudioSampleSink(track).samples(begin + from, begin + to)) {
    try {
      const { timestamp, duration } = piece;
      const start = timestamp - begin;
      yield { start, end: start + duration, data: samplePeaks(piece) };
    } finally {
      piece.close();
    }
    await giveTurn();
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
