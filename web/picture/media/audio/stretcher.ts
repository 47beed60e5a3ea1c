import { addProducts, memory, PLACES_AT_ONCE } from "./products";

const INITIAL_LENGTH = 65_536;
/** How many samples are left of a piece when its place is sought roughly. */
const ROUGH_LENGTH = 64;
/** Some 57 dB below full sound: noise that quiet must not push clicks out of the way to continue well. */
const INAUDIBLE_ENERGY = 1e-3;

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
  private outputReturned = 0;
  private inputDropped = 0;
  /** How many samples are added up to one for the rough search. */
  private readonly thinning: number;
  private readonly rough: Sides;
  private readonly exact: Sides;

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
    this.thinning = Math.max(1, Math.round(hop / ROUGH_LENGTH));
    const roughLength = Math.floor(hop / this.thinning);
    this.rough = createSides(numberOfChannels, roughLength, Math.floor((2 * hop) / this.thinning));
    this.exact = createSides(numberOfChannels, hop, 2 * this.thinning);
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
    this.synthesizeSegment(0, length, this.tolerance, 0);
    return this.outputBuffers.map((buffer) => buffer.subarray(0, length));
  }

  private process(): Float32Array[] | null {
    const { synthesisHopSize: hop, windowSize, tolerance } = this;
    // The last piece needs its whole window and the room to search on both sides.
    const reachable = this.bufferEndIndex - windowSize - 2 * tolerance;
    let end = 0;
    while (this.inputFor(end + hop) <= reachable) end += hop;
    if (end === 0) return null;
    this.shiftOutput();
    this.ensureOutputBufferLength(end - hop + windowSize);
    for (let out = 0; out < end; out += hop) {
      this.synthesizeSegment(out, windowSize, tolerance + this.inputFor(out));
    }
    const used = this.inputFor(end);
    for (const buffer of this.buffers) buffer.copyWithin(0, used, this.bufferEndIndex);
    this.bufferEndIndex -= used;
    this.inputDropped += used;
    this.outputReturned += end;
    this.nextOutputBufferShiftAmount = end;
    return this.outputBuffers.map((buffer) => buffer.subarray(0, end));
  }

  /** The input sample that belongs at `out`, counted from the sound's start so that no rounding adds up. */
  private inputFor(out: number): number {
    return Math.floor((this.outputReturned + out) / this.factor) - this.inputDropped;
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
    const { overlapSize: overlap, thinning, rough, exact, buffers } = this;
    const start = input - this.tolerance;
    const reach = this.tolerance + maxOffset;
    for (const [channel, output] of this.outputBuffers.entries()) {
      thin(output, out, overlap, thinning, rough.wanted[channel]!);
      thin(buffers[channel]!, start, reach + overlap, thinning, rough.offered[channel]!);
    }
    const near = thinning * likest(rough, Math.floor(reach / thinning));
    const first = Math.max(0, near - thinning + 1);
    const last = Math.min(reach, near + thinning);
    for (const [channel, output] of this.outputBuffers.entries()) {
      exact.wanted[channel]!.set(output.subarray(out, out + overlap));
      exact.offered[channel]!.set(buffers[channel]!.subarray(start + first, start + last + overlap));
    }
    return first + likest(exact, last - first) - this.tolerance;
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

/**
 * What a search compares, an array a channel: the sound to continue and the sound in which to find its like. They
 * have the precision that the processor computes in, which saves converting.
 */
interface Sides {
  wanted: Float64Array[];
  offered: Float64Array[];
}

const products = new Float64Array(memory.buffer, 0, PLACES_AT_ONCE);

/** The sides of all searches lie over one another: each search fills its own first. */
function createSides(channels: number, length: number, reach: number): Sides {
  let end = products.byteLength;
  const create = (size: number) =>
    Array.from({ length: channels }, () => {
      const made = new Float64Array(memory.buffer, end, size);
      end += made.byteLength;
      return made;
    });
  return { wanted: create(length), offered: create(length + reach + PLACES_AT_ONCE) };
}

/** Adds up each `thinning` of `length` samples to one. */
function thin(samples: Float32Array, at: number, length: number, thinning: number, into: Float64Array) {
  const count = Math.floor(length / thinning);
  for (let to = 0, from = at; to < count; to++) {
    let sum = 0;
    for (const next = from + thinning; from < next; from++) sum += samples[from]!;
    into[to] = sum;
  }
}

/** The place up to `last` at which the offered sound resembles the wanted most, however loud it is there. */
function likest({ wanted, offered }: Sides, last: number): number {
  const length = wanted[0]!.length;
  let energy = 0;
  for (const b of offered) for (let k = 0; k < length; k++) energy += b[k]! * b[k]!;
  let best = 0;
  let highest = Number.NEGATIVE_INFINITY;
  for (let place = 0; place <= last; place += PLACES_AT_ONCE) {
    products.fill(0);
    for (let channel = 0; channel < wanted.length; channel++) {
      const { byteOffset, byteLength } = wanted[channel]!;
      const from = offered[channel]!.byteOffset + 8 * place;
      addProducts(byteOffset, byteOffset + byteLength, from, products.byteOffset);
    }
    for (let i = 0; i < PLACES_AT_ONCE; i++) {
      const at = place + i;
      if (at > last) break;
      const likeness = products[i]! / Math.sqrt(Math.max(0, energy) + INAUDIBLE_ENERGY);
      if (likeness > highest) {
        highest = likeness;
        best = at;
      }
      for (const b of offered) energy += b[at + length]! ** 2 - b[at]! ** 2;
    }
  }
  return best;
}
