import { clamp } from "@ground/basics";
import { TimeStretcher } from "@picture/media/audio/stretcher";
import type { RecordingEdit } from "@templates/families/recording/edit";
import type { ShownStretch } from "@templates/families/recording/time-map";
import { AudioSample, type AudioSampleSource, EncodedPacketSink, type InputAudioTrack } from "mediabunny";
import { SOUND_LATE_S } from "../takes/film";

const PIECE_FRAMES = 4096;
/** Recorded times waver, but less than this on average; what goes beyond it is silence, or a clock that runs apart. */
const WAVER_S = 0.005;
const GAP_S = 0.06;
/** A decoder needs a little sound before that which counts. */
const RUN_UP_S = 0.2;
const MOST_WAITING = 16;

/**
 * Decodes sound, each piece with the time of its packet. The library counts its samples on from the first one, which is
 * up to a packet wrong after a pause, or when the microphone's clock runs apart.
 */
async function* decoded(track: InputAudioTrack, from: number, to: number): AsyncGenerator<AudioSample> {
  const config = await track.getDecoderConfig();
  if (!config) throw new Error("The recorded sound can't be decoded.");
  const ready: AudioData[] = [];
  const times: number[] = [];
  const decoder = new AudioDecoder({
    output: (data) => ready.push(data),
    // Whoever waits for it goes on, and fails with the next packet.
    error: () => decoder.dispatchEvent(new Event("dequeue")),
  });
  const next = () => {
    const sample = new AudioSample(ready.shift()!);
    sample.setTimestamp(times.shift()!);
    return sample;
  };
  try {
    decoder.configure(config);
    const packets = new EncodedPacketSink(track);
    const first = await packets.getPacket(from - RUN_UP_S);
    for await (const packet of packets.packets(first ?? undefined)) {
      if (packet.timestamp >= to) break;
      times.push(packet.timestamp);
      decoder.decode(packet.toEncodedAudioChunk());
      while (decoder.decodeQueueSize > MOST_WAITING) {
        await new Promise((done) => decoder.addEventListener("dequeue", done, { once: true }));
      }
      while (ready.length) yield next();
    }
    await decoder.flush();
    while (ready.length) yield next();
  } finally {
    for (const data of ready) data.close();
    if (decoder.state !== "closed") decoder.close();
  }
}

/** The samples of a stretch from its beginning on, with silence where none were recorded. */
async function* recordedSound(
  track: InputAudioTrack,
  { sourceStartMs, sourceEndMs }: ShownStretch,
  channels: number,
): AsyncGenerator<{ data: Float32Array<ArrayBuffer>[]; sampleRate: number }> {
  const from = sourceStartMs / 1000 + SOUND_LATE_S;
  const to = sourceEndMs / 1000 + SOUND_LATE_S;
  /** Samples given so far: times are counted in them, so that no rounding adds up. */
  let given = 0;
  /** How much later than that the last pieces should come, on average. */
  let apart = 0;
  for await (const sample of decoded(track, from, to)) {
    try {
      const { sampleRate, numberOfFrames } = sample;
      const timed = Math.round((sample.timestamp - from) * sampleRate);
      const off = timed - given;
      apart = given === 0 || Math.abs(off) > GAP_S * sampleRate ? off : apart + (off - apart) / 8;
      const begin = given > 0 && Math.abs(apart) < WAVER_S * sampleRate ? given : timed;
      if (begin === timed) apart = 0;
      const wanted = Math.round((to - from) * sampleRate);
      const skipped = Math.max(0, given - begin);
      const count = Math.min(numberOfFrames - skipped, wanted - begin - skipped);
      if (count <= 0) continue;
      const silence = Math.max(0, begin - given);
      const data = Array.from({ length: channels }, (_, channel) => {
        const samples = new Float32Array(silence + count);
        // A recording with fewer channels repeats its last one.
        const planeIndex = Math.min(channel, sample.numberOfChannels - 1);
        sample.copyTo(samples.subarray(silence), {
          planeIndex,
          format: "f32-planar",
          frameOffset: skipped,
          frameCount: count,
        });
        return samples;
      });
      given += silence + count;
      yield { data, sampleRate };
    } finally {
      sample.close();
    }
  }
}

/** Writes the sound of all that is left of a take, at its speeds and loudness. Answers whether there was any. */
export async function renderSound(
  track: InputAudioTrack,
  target: AudioSampleSource,
  { audio }: Pick<RecordingEdit, "audio">,
  stretches: readonly ShownStretch[],
  checkAbort: () => void,
): Promise<boolean> {
  const channels = Math.max(1, await track.getNumberOfChannels());
  const gain = clamp(audio.volume, 0, 2);
  let any = false;
  for (const stretch of stretches) {
    let stretcher: TimeStretcher | null = null;
    let written = 0;
    let rate = 0;
    const write = async (data: Float32Array[] | null) => {
      const most = Math.round(((stretch.outputEndMs - stretch.outputStartMs) / 1000) * rate);
      const length = Math.min(data?.[0]?.length ?? 0, most - written);
      for (let at = 0; at < length; at += PIECE_FRAMES) {
        checkAbort();
        const count = Math.min(PIECE_FRAMES, length - at);
        const planes = new Float32Array(count * channels);
        for (const [channel, samples] of data!.entries()) {
          planes.set(samples.subarray(at, at + count), channel * count);
        }
        if (gain !== 1) for (let index = 0; index < planes.length; index++) planes[index]! *= gain;
        const piece = new AudioSample({
          data: planes,
          format: "f32-planar",
          numberOfChannels: channels,
          sampleRate: rate,
          timestamp: stretch.outputStartMs / 1000 + written / rate,
        });
        written += count;
        any = true;
        try {
          await target.add(piece);
        } finally {
          piece.close();
        }
      }
    };
    for await (const { data, sampleRate } of recordedSound(track, stretch, channels)) {
      checkAbort();
      rate = sampleRate;
      stretcher ??= new TimeStretcher(channels, sampleRate, 1 / stretch.rate);
      await write(stretcher.append(data));
    }
    await write(stretcher?.finalize() ?? null);
  }
  return any;
}
