import type { AssetRecord } from "@document/sources";
import { createTurns } from "@ground/page";
import { amplitudeOf, readPeaks } from "../audio";

const AMPLITUDES = Float64Array.from({ length: 256 }, (_, peak) => amplitudeOf(peak));

/** A stretch of a file's sound, in its seconds, and how finely to read it. */
export interface LoudnessRange {
  start: number;
  end: number;
  perSecond: number;
}

/** Reads a sound once from end to end; `add` gets the largest sample, 0 to 1, of each short moment and its place. */
async function readMoments(
  asset: AssetRecord,
  { start, end, perSecond }: LoudnessRange,
  add: (place: number, amplitude: number) => void,
): Promise<void> {
  const turn = createTurns();
  for await (const piece of readPeaks(asset, start, end)) {
    const each = (piece.end - piece.start) / piece.data.length;
    for (const [at, peak] of piece.data.entries()) {
      const place = Math.floor((piece.start + (at + 0.5) * each - start) * perSecond);
      if (place >= 0) add(place, AMPLITUDES[peak]!);
    }
    await turn();
  }
}

/** How strong the sound of a file is, moment by moment, whatever its length. */
export async function readAudioEnvelope(
  asset: AssetRecord,
  perSecond: number,
  start = 0,
  end = Number.POSITIVE_INFINITY,
): Promise<Float64Array> {
  const energies: number[] = [];
  const counts: number[] = [];
  await readMoments(asset, { start, end, perSecond }, (place, amplitude) => {
    while (energies.length <= place) {
      energies.push(0);
      counts.push(0);
    }
    energies[place]! += amplitude * amplitude;
    counts[place]!++;
  });
  return Float64Array.from(energies, (energy, at) => (counts[at] ? Math.sqrt(energy / counts[at]!) : 0));
}

/** The loudness as waveforms show it: one byte a moment, soft sounds larger than they are. */
export async function readAudioPeaks(asset: AssetRecord, range: LoudnessRange): Promise<Uint8Array> {
  const peaks = new Uint8Array(Math.ceil((range.end - range.start) * range.perSecond));
  let last = -1;
  await readMoments(asset, range, (place, amplitude) => {
    if (place >= peaks.length) return;
    const peak = Math.floor(255 * Math.sqrt(amplitude));
    // Of a short sound there are more places than moments.
    if (place > last + 1 && last >= 0 && place - last < range.perSecond / 10)
      peaks.fill(peak, last + 1, place);
    peaks[place] = Math.max(peaks[place]!, peak);
    last = place;
  });
  return peaks;
}
