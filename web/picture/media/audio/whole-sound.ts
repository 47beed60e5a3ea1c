import { type AssetRecord, loadPrimaryAudioTrack, mediaStartOf } from "@document/sources";
import { Resampler } from "./resampler";
import { channelsOf } from "./scheduled-sound";
import { GAP_SECONDS, readTimedSamples } from "./timed-samples";

interface WholeSound {
  sampleRate: number;
  sound: WeakRef<Promise<AudioBuffer | null>>;
}
const wholeSounds = new WeakMap<AssetRecord, WholeSound>();

/** Decoded once for all clips of a file, as long as one of them is there: an effect may be used a hundred times. */
export function wholeSound(asset: AssetRecord, context: BaseAudioContext): Promise<AudioBuffer | null> {
  const { sampleRate } = context;
  const known = wholeSounds.get(asset);
  const decoded = known?.sampleRate === sampleRate ? known.sound.deref() : undefined;
  if (decoded) return decoded;
  const decoding = decodeWhole(asset, context);
  wholeSounds.set(asset, { sampleRate, sound: new WeakRef(decoding) });
  // The next clip may have more luck.
  decoding.catch(() => wholeSounds.delete(asset));
  return decoding;
}

/** The file's sound in one buffer at the context's rate, each part at its own time. */
async function decodeWhole(asset: AssetRecord, context: BaseAudioContext): Promise<AudioBuffer | null> {
  const track = await loadPrimaryAudioTrack(asset);
  if (!track) return null;
  const begin = await mediaStartOf(asset);
  const parts: { buffer: AudioBuffer; timestamp: number }[] = [];
  for await (const sample of readTimedSamples(track)) {
    parts.push({ buffer: sample.toAudioBuffer(), timestamp: sample.timestamp - begin });
    sample.close();
  }
  const last = parts.at(-1);
  if (!last) return null;
  const { sampleRate, numberOfChannels } = last.buffer;
  const length = Math.round(last.timestamp * sampleRate) + last.buffer.length;
  const whole = new AudioBuffer({ length, sampleRate, numberOfChannels });
  // Neighbours join without a hole even where the container rounded their times.
  let end = 0;
  let due = 0;
  for (const { buffer, timestamp } of parts) {
    const hole = Math.round(timestamp * sampleRate) - due;
    const at = Math.abs(hole) < GAP_SECONDS * sampleRate ? end : end + hole;
    due = Math.round(timestamp * sampleRate) + buffer.length;
    const skipped = Math.max(0, -at);
    for (let channel = 0; channel < Math.min(numberOfChannels, buffer.numberOfChannels); channel++) {
      const samples = buffer.getChannelData(channel);
      const room = length - Math.max(0, at);
      if (skipped < samples.length && room > 0) {
        whole.copyToChannel(samples.subarray(skipped, skipped + room), channel, Math.max(0, at));
      }
    }
    end = at + buffer.length;
  }
  return sampleRate === context.sampleRate ? whole : resample(whole, context.sampleRate);
}

/** The same sound at another rate. It takes turns with the page, second by second. */
async function resample(sound: AudioBuffer, sampleRate: number): Promise<AudioBuffer> {
  const { numberOfChannels } = sound;
  const resampler = new Resampler(numberOfChannels, sound.sampleRate, sampleRate);
  const pieces: Float32Array<ArrayBuffer>[][] = [];
  for (let from = 0; from < sound.length; from += sound.sampleRate) {
    pieces.push(resampler.push(channelsOf(sound).map((all) => all.subarray(from, from + sound.sampleRate))));
    await new Promise((turn) => setTimeout(turn));
  }
  pieces.push(resampler.flush());
  const length = pieces.reduce((sum, [first]) => sum + first!.length, 0);
  const result = new AudioBuffer({ length, sampleRate, numberOfChannels });
  let at = 0;
  for (const piece of pieces) {
    for (const [channel, samples] of piece.entries()) result.copyToChannel(samples, channel, at);
    at += piece[0]!.length;
  }
  return result;
}
