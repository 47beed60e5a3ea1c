/** A gain that changes in steps and feeds another, or nothing. Stands in for a `GainNode`. */
class MixerGain {
  output: MixerGain | null = null;
  /** From which sample on each value counts, in order. */
  steps: { from: number; value: number }[] = [{ from: 0, value: 1 }];
  readonly gain: { setValueAtTime(value: number, seconds: number): void };

  constructor(sampleRate: number) {
    this.gain = {
      setValueAtTime: (value, seconds) => {
        const from = Math.round(seconds * sampleRate);
        this.steps = [...this.steps.filter((step) => step.from < from), { from, value }];
      },
    };
  }

  connect(output: MixerGain): void {
    this.output = output;
  }

  disconnect(): void {
    this.output = null;
  }

  /** Forgets what was before a sample. */
  forget(before: number): void {
    const current = this.steps.findLastIndex(({ from }) => from <= before);
    if (current > 0) this.steps.splice(0, current);
  }
}

/**
 * Stands in for an `AudioBuffer`. The browser takes those back from memory late, and a film plays a hundred of them
 * a second.
 */
class MixerBuffer {
  private readonly channels: Float32Array[];

  constructor(
    readonly numberOfChannels: number,
    readonly length: number,
    readonly sampleRate: number,
  ) {
    this.channels = Array.from({ length: numberOfChannels }, () => new Float32Array(length));
  }

  getChannelData(channel: number): Float32Array {
    return this.channels[channel]!;
  }

  copyToChannel(samples: Float32Array, channel: number): void {
    this.channels[channel]!.set(samples);
  }
}

/** Stands in for an `AudioBufferSourceNode`. */
class MixerSource {
  buffer: MixerBuffer | null = null;
  onended: (() => void) | null = null;
  output: MixerGain | null = null;
  from = 0;

  constructor(readonly context: SoundMixer) {}

  connect(output: MixerGain): void {
    this.output = output;
  }

  disconnect(): void {
    this.output = null;
  }

  start(seconds: number): void {
    this.from = Math.round(seconds * this.context.sampleRate);
    this.context.sources.add(this);
  }
}

const HALF_POWER = Math.SQRT1_2;
/** How much of each channel of a sound goes to left and right, by how many it has; the order is that of browsers. */
const TO_STEREO: Record<number, [left: number[], right: number[]]> = {
  1: [[1], [1]],
  4: [
    [0.5, 0, 0.5, 0],
    [0, 0.5, 0, 0.5],
  ],
  6: [
    [1, 0, HALF_POWER, 0, HALF_POWER, 0],
    [0, 1, HALF_POWER, 0, 0, HALF_POWER],
  ],
};
const TO_MONO: Record<number, number[][]> = {
  2: [[0.5, 0.5]],
  4: [[0.25, 0.25, 0.25, 0.25]],
  6: [[HALF_POWER, HALF_POWER, 1, 0, 0.5, 0.5]],
};

/** By output channel, the share of each input channel. Numbers without a rule go channel by channel. */
const sharesOf = (inputs: number, outputs: number): number[][] =>
  (outputs === 2 ? TO_STEREO : outputs === 1 ? TO_MONO : {})[inputs] ??
  Array.from({ length: outputs }, (_, output) =>
    Array.from({ length: inputs }, (_, input) => (input === output ? 1 : 0)),
  );

/**
 * Mixes a film's sound as far as it is asked to. Clips play through it as through the browser's offline audio
 * context, which would keep all sound until the end: eleven megabytes a minute.
 */
export class SoundMixer {
  readonly destination: MixerGain;
  readonly sources = new Set<MixerSource>();
  private readonly gains: MixerGain[] = [];
  private position = 0;
  private mixed = new Float32Array(0);

  constructor(
    readonly sampleRate: number,
    readonly channels: number,
  ) {
    this.destination = this.createGain();
  }

  /** Half a sample early: rounded up to samples, it must not come out one too late. */
  get currentTime(): number {
    return Math.max(0, this.position - 0.5) / this.sampleRate;
  }

  createGain(): MixerGain {
    const gain = new MixerGain(this.sampleRate);
    this.gains.push(gain);
    return gain;
  }

  createBufferSource(): MixerSource {
    return new MixerSource(this);
  }

  createBuffer(numberOfChannels: number, length: number, sampleRate: number): MixerBuffer {
    return new MixerBuffer(numberOfChannels, length, sampleRate);
  }

  /** The next samples, each channel whole after the other. The next call overwrites them. */
  mix(frames: number): Float32Array<ArrayBuffer> {
    const size = frames * this.channels;
    if (this.mixed.length === size) this.mixed.fill(0);
    else this.mixed = new Float32Array(size);
    const { mixed } = this;
    const from = this.position;
    const to = from + frames;
    for (const source of this.sources) {
      if (source.from >= to) continue;
      const end = source.from + source.buffer!.length;
      this.add(source, Math.max(from, source.from), Math.min(to, end), mixed, frames);
      if (end > to) continue;
      this.sources.delete(source);
      source.onended?.();
    }
    this.position = to;
    for (const gain of this.gains) gain.forget(to);
    return mixed;
  }

  private add(source: MixerSource, from: number, to: number, mixed: Float32Array, frames: number): void {
    const chain: MixerGain[] = [];
    for (let gain = source.output; gain; gain = gain.output) chain.push(gain);
    if (chain.at(-1) !== this.destination) return;
    const inputs = Array.from({ length: source.buffer!.numberOfChannels }, (_, channel) =>
      source.buffer!.getChannelData(channel),
    );
    const shares = sharesOf(inputs.length, this.channels);
    // Between two steps of any volume on the way, the factor stays the same.
    for (let start = from; start < to; ) {
      let end = to;
      let factor = 1;
      for (const { steps } of chain) {
        const current = steps.findLastIndex((step) => step.from <= start);
        factor *= steps[current]?.value ?? 1;
        end = Math.min(end, steps[current + 1]?.from ?? end);
      }
      for (const [output, parts] of shares.entries()) {
        for (const [input, part] of parts.entries()) {
          const weight = factor * part;
          if (weight === 0) continue;
          const samples = inputs[input]!;
          const shift = output * frames - this.position;
          for (let at = start; at < end; at++) mixed[at + shift]! += weight * samples[at - source.from]!;
        }
      }
      start = end;
    }
  }
}
