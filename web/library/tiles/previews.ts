import { type AssetRecord, loadPrimaryVideoTrack } from "@document/sources";
import { perProject } from "@ground/basics";
import { dataAddress, readCanvas } from "@ground/page";
import { loadAssetPeaks, readPeaks } from "@picture/media/audio";
import { filmPictures } from "@picture/media/decode";
import { makeStillThumbnail } from "@picture/media/posters/still";

export interface PreviewSize {
  width: number;
  height: number;
}

/** The very first picture of many films is black. */
const SECONDS_INTO_FILM = 0.3;
const QUALITY = 0.7;
const BARS = 64;
/** Of longer sounds only a moment of each part is heard: all of it would take minutes. */
const LONG_SECONDS = 600;
const MOMENT_SECONDS = 0.5;

const previews = perProject(() => new Map<string, Promise<string | null>>());
const waveforms = perProject(() => new Map<string, Promise<number[] | null>>());

/** A small picture of an asset that covers the size, as an address; null when it has none. */
export function loadAssetPreview(
  asset: AssetRecord,
  size: PreviewSize,
  revision: number,
): Promise<string | null> {
  const key = `${asset.id}:${revision}:${size.width}x${size.height}`;
  const known = previews().get(key);
  if (known) return known;
  const loading = drawPreview(asset, size).catch(() => null);
  previews().set(key, loading);
  return loading;
}

async function drawPreview(asset: AssetRecord, size: PreviewSize): Promise<string | null> {
  if (asset.type !== "VIDEO") return dataAddress(await makeStillThumbnail(asset, size));
  const track = await loadPrimaryVideoTrack(asset);
  if (!track) return null;
  const time = (await track.getFirstTimestamp()) + SECONDS_INTO_FILM;
  for await (const { canvas } of filmPictures(track, size, [time]))
    return dataAddress(await readCanvas(canvas as OffscreenCanvas, "image/webp", QUALITY));
  return null;
}

const loudest = (peaks: Uint8Array, before = 0): number =>
  peaks.reduce((most, peak) => Math.max(most, peak), before);

async function buildAudioPeaks(asset: AssetRecord): Promise<number[] | null> {
  const { duration = 0 } = asset;
  const bars: number[] = [];
  if (duration <= LONG_SECONDS) {
    const peaks = await loadAssetPeaks(asset);
    if (!peaks) return null;
    const at = (bar: number) => Math.floor((bar * peaks.length) / BARS);
    for (let bar = 0; bar < BARS; bar++) bars.push(loudest(peaks.subarray(at(bar), at(bar + 1))));
    return bars;
  }
  for (let bar = 0; bar < BARS; bar++) {
    const middle = ((bar + 0.5) / BARS) * duration;
    let most = 0;
    for await (const { data } of readPeaks(asset, middle, middle + MOMENT_SECONDS))
      most = loudest(data, most);
    bars.push(most);
  }
  return bars;
}

/** The loudness of a sound in equal parts of its length, each from 0 to 255. */
export function loadAssetWaveform(asset: AssetRecord, revision: number): Promise<number[] | null> {
  const key = `${asset.id}:${revision}`;
  let loading = waveforms().get(key);
  if (!loading) {
    loading = buildAudioPeaks(asset).catch(() => null);
    waveforms().set(key, loading);
  }
  return loading;
}
