/** Samples on each side that count for a new one. */
const REACH = 24;
/** Just below the highest tone that both rates hold, for the filter needs some room to fall. */
const PASSED = 0.95;

const divisor = (a: number, b: number): number => (b === 0 ? a : divisor(b, a % b));

/**
 * Brings sound to another sample rate, piece by piece. Browsers draw straight lines between the samples instead,
 * which dulls the treble and adds tones that were never there.
 */
export class Resampler {
  /** New samples fall on as many places between two old ones; each has its own weights. */
  private readonly places: number;
  private readonly step: number;
  private readonly reach: number;
  private readonly weights: Float32Array[] = [];
  /** Old samples that still count, of which `held` are filled. Kept from piece to piece. */
  private input: Float32Array[];
  private held: number;
  /** The old sample at or before the next new one, and the place after it. */
  private at: number;
  private place = 0;

  constructor(
    channels: number,
    readonly from: number,
    readonly to: number,
  ) {
    const shared = divisor(from, to);
    this.places = to / shared;
    this.step = from / shared;
    this.reach = Math.ceil(REACH * Math.max(1, from / to));
    // Silence before the first sample.
    this.at = this.reach - 1;
    this.held = this.at;
    this.input = Array.from({ length: channels }, () => new Float32Array(this.at));
  }

  /** What can be told of the new samples by now. The given ones aren't kept. */
  push(samples: readonly Float32Array[]): Float32Array<ArrayBuffer>[] {
    const filled = this.held + samples[0]!.length;
    this.input = this.input.map((kept, channel) => {
      const input = filled > kept.length ? new Float32Array(2 * filled) : kept;
      if (input !== kept) input.set(kept.subarray(0, this.held));
      input.set(samples[channel]!, this.held);
      return input;
    });
    this.held = filled;
    const { places, step, reach } = this;
    const known = filled - reach - this.at;
    const count = Math.max(0, Math.ceil((known * places - this.place) / step));
    const output = this.input.map(() => new Float32Array(count));
    for (let i = 0; i < count; i++) {
      const weights = this.weightsAt(this.place);
      const first = this.at - reach + 1;
      for (let channel = 0; channel < output.length; channel++) {
        const input = this.input[channel]!;
        let sum = 0;
        for (let k = 0; k < weights.length; k++) sum += weights[k]! * input[first + k]!;
        output[channel]![i] = sum;
      }
      this.place += step;
      this.at += Math.floor(this.place / places);
      this.place %= places;
    }
    const done = Math.min(this.at - reach + 1, filled);
    for (const input of this.input) input.copyWithin(0, done, filled);
    this.held -= done;
    this.at -= done;
    return output;
  }

  /** The last samples, which waited for others after them. */
  flush(): Float32Array<ArrayBuffer>[] {
    const silence = new Float32Array(this.reach);
    return this.push(this.input.map(() => silence));
  }

  private weightsAt(place: number): Float32Array {
    const known = this.weights[place];
    if (known) return known;
    const { reach, places } = this;
    const cutoff = PASSED * Math.min(1, this.to / this.from);
    const weights = new Float32Array(2 * reach);
    let sum = 0;
    for (let k = 0; k < weights.length; k++) {
      const distance = k - reach + 1 - place / places;
      const angle = Math.PI * cutoff * distance;
      const turn = (Math.PI * distance) / reach;
      const window = 0.42 + 0.5 * Math.cos(turn) + 0.08 * Math.cos(2 * turn);
      weights[k] = (angle === 0 ? 1 : Math.sin(angle) / angle) * window;
      sum += weights[k]!;
    }
    for (let k = 0; k < weights.length; k++) weights[k]! /= sum;
    this.weights[place] = weights;
    return weights;
  }
}
