import type { InputVideoTrack } from "mediabunny";

const PACKETS_PER_TURN = 512;

/** The times of a track's key frames, read in the background; lookups work on what is known so far. */
export class KeyframeIndex {
  /** Seconds, ascending. */
  readonly timestamps: number[] = [];
  complete = false;

  constructor(track: InputVideoTrack) {
    void this.build(track);
  }

  private async build(track: InputVideoTrack) {
    try {
      const { EncodedPacketSink } = await import("mediabunny");
      const sink = new EncodedPacketSink(track);
      const options = { metadataOnly: true };
      let packet = await sink.getFirstKeyPacket(options);
      while (packet) {
        this.timestamps.push(packet.timestamp);
        if (this.timestamps.length % PACKETS_PER_TURN === 0) {
          await new Promise((done) => setTimeout(done));
        }
        packet = await sink.getNextKeyPacket(packet, options);
      }
      this.complete = true;
    } catch (error) {
      console.error("Error building keyframe index", error);
    }
  }

  /** The last key frame at or before a time; null when it isn't known yet. */
  floor(seconds: number): number | null {
    const { timestamps } = this;
    const last = timestamps.at(-1);
    if (last === undefined || seconds < timestamps[0]! || (!this.complete && seconds > last)) return null;
    let low = 0;
    let high = timestamps.length - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (timestamps[middle]! <= seconds) low = middle;
      else high = middle - 1;
    }
    return timestamps[low]!;
  }
}

const indexes = new WeakMap<InputVideoTrack, KeyframeIndex>();

/** Begun with the first layer that shows the film, for all of them. */
export function keyframeIndexOf(track: InputVideoTrack): KeyframeIndex {
  const index = indexes.get(track) ?? new KeyframeIndex(track);
  indexes.set(track, index);
  return index;
}
