const INITIAL_LENGTH = 65_536;
/** Widest step of the first search for the best place to join two pieces, and the reach of the second. */
const COARSE_STEP = 16;
const FINE_REACH = 8;

/**
 * Makes sound longer or shorter without changing its pitch: short pieces are laid over one another, each where
 * it continues the one before best. Returned arrays are views that the next call overwrites.
 */
export class TimeStretcher {
  readonly synthesisHopSize: number;
  readonly windowSize: number;
  readonly overlapSize: number;
  readonly tolerance: number;
  /** Input not used up yet, per channel; it begins with `tolerance` zeros. */
  buffers: Float32Array[];
  bufferEndIndex: number;
  outputBuffers: Float32Array[];
  outputBufferLength = INITIAL_LENGTH;
  nextOutputBufferShiftAmount = 0;
  hasDoneOutput = false;
  finalized = false;
  readonly blendValues: Float32Array;
  /** Part of an input sample that rounding has left over; without it long sounds would run away. */
  private inputFraction = 0;
  /** Sums of squares up to each sample of the input under search, over all channels. */
  private energy = new Float64Array(0);
  /** The two sides of the search in the precision that the processor computes in, which saves converting. */
  private readonly wanted: Float64Array;
  private readonly offered: Float64Array;

  /** `factor` is the output's length by the input's: 1 / playback rate. */
  constructor(
    readonly numberOfChannels: number,
    readonly sampleRate: number,
    readonly factor: number,
  ) {
    const hop = Math.floor((512 * sampleRate) / 48_000);
    this.synthesisHopSize = hop;
    this.windowSize = 2 * hop;
    this.overlapSize = hop;
    this.tolerance = hop;
    this.bufferEndIndex = hop;
    this.buffers = Array.from({ length: numberOfChannels }, () => new Float32Array(INITIAL_LENGTH));
    this.outputBuffers = Array.from({ length: numberOfChannels }, () => new Float32Array(INITIAL_LENGTH));
    this.wanted = new Float64Array(numberOfChannels * hop);
    this.offered = new Float64Array(numberOfChannels * 3 * hop);
    this.blendValues = Float32Array.from(
      { length: hop },
      (_, i) => 0.5 * (1 - Math.cos((Math.PI * i) / hop)),
    );
  }

  /** Takes one array a channel; answers what can be played by now, or null. */
  append(channels: Float32Array[]): Float32Array[] | null {
    if (this.finalized) throw new Error("Cannot append more buffers after calling finalize.");
    if (this.factor === 1) {
      this.hasDoneOutput = true;
      return channels;
    }
    const added = channels[0]!.length;
    const needed = this.bufferEndIndex + added;
    this.buffers = this.buffers.map((buffer, channel) => {
      const grown = grow(buffer, needed);
      grown.set(channels[channel]!, this.bufferEndIndex);
      return grown;
    });
    this.bufferEndIndex = needed;
    return this.process();
  }

  /** The rest, once; nothing can be appended afterwards. */
  finalize(): Float32Array[] | null {
    if (this.finalized) return null;
    this.finalized = true;
    const length = this.bufferEndIndex - this.tolerance;
    if (this.factor === 1 || length <= 0) return null;
    this.shiftOutput();
    this.ensureOutputBufferLength(length);
    this.measureEnergy();
    this.synthesizeSegment(0, length, this.tolerance, 0);
    return this.outputBuffers.map((buffer) => buffer.subarray(0, length));
  }

  private process(): Float32Array[] | null {
    const { synthesisHopSize: hop, windowSize, tolerance, factor } = this;
    // The last piece needs its whole window and the room to search on both sides.
    const reachable = this.bufferEndIndex - windowSize - 2 * tolerance;
    const end = (Math.ceil(((reachable + 1 - this.inputFraction) * factor) / hop) - 1) * hop;
    if (reachable < 0 || end <= 0) return null;
    this.shiftOutput();
    this.ensureOutputBufferLength(end - hop + windowSize);
    this.measureEnergy();
    for (let out = 0; out < end; out += hop) {
      this.synthesizeSegment(out, windowSize, tolerance + Math.floor(out / factor + this.inputFraction));
    }
    const used = end / factor + this.inputFraction;
    const dropped = Math.floor(used);
    this.inputFraction = used - dropped;
    for (const buffer of this.buffers) buffer.copyWithin(0, dropped, this.bufferEndIndex);
    this.bufferEndIndex -= dropped;
    this.nextOutputBufferShiftAmount = end;
    return this.outputBuffers.map((buffer) => buffer.subarray(0, end));
  }

  private synthesizeSegment(out: number, length: number, input: number, maxOffset = this.tolerance): void {
    const searched = this.hasDoneOutput && this.factor !== 1;
    const from = input + (searched ? this.bestOffset(out, input, maxOffset) : 0);
    const overlap = Math.min(this.overlapSize, length);
    for (const [channel, target] of this.outputBuffers.entries()) {
      const source = this.buffers[channel]!;
      for (let k = 0; k < overlap; k++) {
        const weight = this.blendValues[k]!;
        target[out + k] = target[out + k]! * (1 - weight) + weight * source[from + k]!;
      }
      target.set(source.subarray(from + overlap, from + length), out + overlap);
    }
    this.hasDoneOutput = true;
  }

  /** Where near `input` the sound continues what lies at `out` best. */
  private bestOffset(out: number, input: number, maxOffset: number): number {
    const { tolerance, overlapSize, energy, numberOfChannels } = this;
    const span = overlapSize + tolerance + maxOffset;
    for (let channel = 0; channel < numberOfChannels; channel++) {
      this.wanted.set(this.outputBuffers[channel]!.subarray(out, out + overlapSize), channel * overlapSize);
      const start = input - tolerance;
      this.offered.set(this.buffers[channel]!.subarray(start, start + span), channel * 3 * overlapSize);
    }
    const wantedEnergy = dot(this.wanted, 0, this.wanted, 0, numberOfChannels * overlapSize);
    const similarity = (offset: number) => {
      let product = 0;
      for (let channel = 0; channel < numberOfChannels; channel++) {
        const at = channel * 3 * overlapSize + offset + tolerance;
        product += dot(this.wanted, channel * overlapSize, this.offered, at, overlapSize);
      }
      const at = input + offset;
      const offeredEnergy = Math.max(0, energy[at + overlapSize]! - energy[at]!);
      return product / (Math.sqrt(wantedEnergy * offeredEnergy) || 1e-10);
    };

    let best = -tolerance;
    let highest = similarity(best);
    let previous = highest;
    // Big steps where the likeness hardly changes, small ones where it does.
    for (let at = -tolerance; at < maxOffset; ) {
      const offset = Math.min(at + 1, maxOffset);
      const value = similarity(offset);
      if (value > highest) {
        highest = value;
        best = offset;
      }
      const step = Math.floor(COARSE_STEP * Math.exp(-3 * Math.abs(value - previous)));
      at += Math.max(1, Math.min(COARSE_STEP, step));
      previous = value;
    }
    const last = Math.min(maxOffset, best + FINE_REACH);
    for (let offset = Math.max(-tolerance, best - FINE_REACH); offset <= last; offset++) {
      const value = similarity(offset);
      if (value > highest) {
        highest = value;
        best = offset;
      }
    }
    return best;
  }

  private measureEnergy() {
    const length = this.bufferEndIndex;
    if (this.energy.length < length + 1) this.energy = new Float64Array(2 * (length + 1));
    const { energy } = this;
    let sum = 0;
    for (let i = 0; i < length; i++) {
      for (const buffer of this.buffers) sum += buffer[i]! * buffer[i]!;
      energy[i + 1] = sum;
    }
  }

  private ensureOutputBufferLength(length: number) {
    if (length <= this.outputBufferLength) return;
    this.outputBuffers = this.outputBuffers.map((buffer) => grow(buffer, length));
    this.outputBufferLength = this.outputBuffers[0]!.length;
  }

  /** What was returned leaves; the half-blended end of it moves to the front. */
  private shiftOutput() {
    const shift = this.nextOutputBufferShiftAmount;
    if (shift > 0)
      for (const buffer of this.outputBuffers) buffer.copyWithin(0, shift, shift + this.windowSize);
    this.nextOutputBufferShiftAmount = 0;
  }
}

/** The buffer itself, or a copy doubled until it holds `length`. */
function grow(buffer: Float32Array, length: number): Float32Array {
  if (length <= buffer.length) return buffer;
  let size = buffer.length;
  while (size < length) size *= 2;
  const grown = new Float32Array(size);
  grown.set(buffer);
  return grown;
}

/** Four sums side by side: a single one would make each step wait for the one before. */
function dot(a: Float64Array, aAt: number, b: Float64Array, bAt: number, length: number): number {
  let s0 = 0;
  let s1 = 0;
  let s2 = 0;
  let s3 = 0;
  const even = length - (length % 4);
  let k = 0;
  for (; k < even; k += 4) {
    s0 += a[aAt + k]! * b[bAt + k]!;
    s1 += a[aAt + k + 1]! * b[bAt + k + 1]!;
    s2 += a[aAt + k + 2]! * b[bAt + k + 2]!;
    s3 += a[aAt + k + 3]! * b[bAt + k + 3]!;
  }
  for (; k < length; k++) s0 += a[aAt + k]! * b[bAt + k]!;
  return s0 + s1 + s2 + s3;
}
