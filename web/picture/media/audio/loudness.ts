import type { AudioSample } from "mediabunny";

/** Loudness values a second of sound. Every decoded piece rounds up, so a whole file has a few more. */
const PEAKS_PER_SECOND = 800;
/** Soft sounds are shown larger than they are. */
const EXPONENT = 0.8;

/** The largest sample, 0 to 1, that a loudness value stands for. */
export const amplitudeOf = (peak: number): number => (peak / 255) ** (1 / EXPONENT);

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

/** −46 dB of the loudest that there can be: below it nobody speaks. */
export const SILENT_PEAK = 18;

export interface PeakPiece {
  /** In seconds. */
  start: number;
  end: number;
  data: Uint8Array;
}
