export interface AudioBus {
  readonly context: BaseAudioContext;
  readonly input: AudioNode;
}

/** Films have a mixer of their own in the place of the browser's. */
export const isOffline = (context: BaseAudioContext): boolean => !(context instanceof AudioContext);

export const channelsOf = (buffer: AudioBuffer): Float32Array[] =>
  Array.from({ length: buffer.numberOfChannels }, (_, channel) => buffer.getChannelData(channel));

/** Of sound with other numbers of channels browsers play the first two alone, and leave out the voices in the middle. */
const PLAYED_CHANNELS = [1, 2, 4, 6];

/** Sound as browsers can play it: left, right, middle, bass, and what comes from behind on either side. */
function inPlayedChannels(channels: readonly Float32Array[]): readonly Float32Array[] {
  if (PLAYED_CHANNELS.includes(channels.length)) return channels;
  const [left, right, middle, ...others] = channels as [Float32Array, Float32Array, Float32Array];
  const behind: readonly Float32Array[] = channels.length > 6 ? others.slice(1) : others;
  // Of an odd number, the first stands in the middle behind, and is heard from both sides.
  const isOdd = behind.length % 2;
  const add = (side: number) => {
    const sum = new Float32Array(left.length);
    for (const [place, channel] of behind.entries()) {
      if (place >= isOdd && (place - isOdd) % 2 !== side) continue;
      for (const [at, sample] of channel.entries()) sum[at]! += sample;
    }
    return sum;
  };
  return [left, right, middle, new Float32Array(left.length), add(0), add(1)];
}

/** What of a clip's sound waits for its time on an audio context. */
export class ScheduledSound {
  /** With the context's sample at which each begins. */
  readonly audioNodes = new Map<AudioBufferSourceNode, number>();

  /**
   * Plays those of the samples that lie in a range; what should have begun already is left out. All places are
   * samples of the context, counted from its time 0: between them, browsers would blur the sound.
   */
  schedule(bus: AudioBus, samples: readonly Float32Array[], at: number, from: number, to: number): void {
    const { context } = bus;
    const { sampleRate } = context;
    const start = Math.max(from, Math.ceil(context.currentTime * sampleRate));
    if (start >= to) return;
    const channels = inPlayedChannels(samples.map((whole) => whole.subarray(start - at, to - at)));
    const buffer = context.createBuffer(channels.length, to - start, sampleRate);
    for (const [channel, part] of channels.entries())
      buffer.copyToChannel(part as Float32Array<ArrayBuffer>, channel);
    const node = context.createBufferSource();
    node.buffer = buffer;
    node.connect(bus.input);
    node.onended = () => {
      this.audioNodes.delete(node);
      node.disconnect();
    };
    this.audioNodes.set(node, start);
    node.start(start / sampleRate);
  }

  /** Plays all by so many samples later. To decode it again would take longer than it plays on a busy machine. */
  move(bus: AudioBus, shift: number): void {
    const scheduled = [...this.audioNodes];
    this.stopNodes();
    for (const [{ buffer }, start] of scheduled) {
      const at = start + shift;
      this.schedule(bus, channelsOf(buffer!), at, at, at + buffer!.length);
    }
  }

  stopNodes(): void {
    for (const node of this.audioNodes.keys()) {
      // A film's sound is scheduled first and plays afterwards: stopping would erase what was heard.
      if (isOffline(node.context)) continue;
      node.onended = null;
      node.stop();
      node.disconnect();
    }
    this.audioNodes.clear();
  }
}
