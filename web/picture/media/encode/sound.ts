import { AudioSample, type AudioSampleSource } from "mediabunny";

/** Samples as `OfflineSound` makes them: each channel whole, one after the other. */
export interface SoundPiece {
  samples: Float32Array<ArrayBuffer>;
  frames: number;
  start: number;
}

/** Hands a piece of sound to an encoder. */
export async function addSoundPiece(
  source: AudioSampleSource,
  { samples, frames, start }: SoundPiece,
  sampleRate: number,
  numberOfChannels: number,
): Promise<void> {
  // Its memory is let go when it is closed, not when the browser next cleans up.
  const data = new AudioData({
    data: samples,
    format: "f32-planar",
    numberOfChannels,
    numberOfFrames: frames,
    sampleRate,
    timestamp: Math.round((start / sampleRate) * 1e6),
  });
  const sample = new AudioSample(data);
  try {
    await source.add(sample);
  } finally {
    sample.close();
  }
}
