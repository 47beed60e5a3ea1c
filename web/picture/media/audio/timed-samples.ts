import type { AudioSample, EncodedPacket, InputAudioTrack } from "mediabunny";

/** Containers round the times of their packets; only longer holes are silence. */
export const GAP_SECONDS = 0.01;
/** Of other codecs each packet knows its time, or lasts as long as it likes. */
const COUNTED = ["aac", "opus", "mp3"];
/** Enough to tell how long one lasts. */
const LOOKED_AT = 8;

/**
 * The samples of a sound from one time of its file to another, each at its own time. Decoders look at the time of the first
 * packet alone and count on from there: where a file has no sound for a while, as recordings of calls and of busy machines
 * do, only the packets tell how long that is. And the clocks of some recorders run apart, by a second in an hour.
 */
export async function* readTimedSamples(
  track: InputAudioTrack,
  from = 0,
  to = Number.POSITIVE_INFINITY,
): AsyncGenerator<AudioSample, void, unknown> {
  const { AudioSampleSink, EncodedPacketSink } = await import("mediabunny");
  const sink = new AudioSampleSink(track);
  if (!COUNTED.includes((await track.getCodec()) ?? "")) {
    yield* sink.samples(from, to);
    return;
  }
  const options = { metadataOnly: true };
  const packets = new EncodedPacketSink(track);
  const next = (packet: EncodedPacket) => packets.getNextPacket(packet, options);
  let packet = (await packets.getPacket(from, options)) ?? (await packets.getFirstPacket(options));

  /** What the decoder, which begins earlier than asked, has counted past before the first sample. */
  async function missedBefore(first: EncodedPacket): Promise<number> {
    const lead = (await track.getPreRollDuration()) ?? 0;
    let at = await packets.getPacket(first.timestamp - lead, options);
    const steps: number[] = [];
    let skipped = 0;
    while (at && (at.timestamp < first.timestamp || steps.length < LOOKED_AT)) {
      const after = await next(at);
      if (!after) break;
      steps.push(after.timestamp - at.timestamp);
      if (at.timestamp < first.timestamp) skipped = steps.length;
      at = after;
    }
    const length = Math.min(...steps);
    const holes = steps.slice(0, skipped).filter((step) => step - length >= GAP_SECONDS);
    return holes.reduce((sum, step) => sum + step - length, 0);
  }

  let missed = packet ? await missedBefore(packet) : 0;
  // What the first packet gives may be cut short.
  let isFirst = true;
  for await (const sample of sink.samples(from - missed)) {
    const { duration } = sample;
    sample.setTimestamp(sample.timestamp + missed);
    if (sample.timestamp >= to) {
      sample.close();
      return;
    }
    yield sample;
    const after = packet && (await next(packet));
    const hole = packet && after ? after.timestamp - packet.timestamp - duration : 0;
    if (hole >= GAP_SECONDS || !isFirst) missed += hole;
    isFirst = false;
    packet = after;
  }
}
