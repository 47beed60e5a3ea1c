import type { AudioSample } from "mediabunny";
import { Resampler } from "./resampler";
import type { AudioBus, ScheduledSound } from "./scheduled-sound";
import { TimeStretcher } from "./stretcher";
import { GAP_SECONDS } from "./timed-samples";

/** A playhead this far past what was read needs another stream. */
const STREAM_JUMP_SECONDS = 1;
/** The sound's clock and the picture's drift apart by less than this; more is a jump. */
const STREAM_DRIFT_SECONDS = 0.5;

/** So late or early sound is, by its file's times, before a sample of each piece is played twice or left out. */
const CLOCK_SLACK_SECONDS = 0.004;

/** What to play, in seconds. `relativeFrom`, `relativeTo` and the trims count the file's own time. */
export interface PlaybackWindow {
  relativeFrom: number;
  relativeTo: number;
  trimStart: number;
  trimEnd: number;
  playbackRate: number;
  currentTime: number;
  /** When the clip's time 0 falls on the audio context's clock. */
  relativeDelay: number;
}

/** When a decoded piece of the stream plays, in seconds of the clip. */
interface DecodedPiece {
  timestamp: number;
  duration: number;
}

interface StreamPlace {
  /** Seconds of the clip from which on it is read. */
  from: number;
  playbackRate: number;
  /** When the clip's time 0 falls on the context's clock. A loop's jump back and a moved clip change that. */
  anchor: number;
  /** The file time that a clip's beginning shows. */
  mediaStart: number;
}

/** The same sound with a sample more or less, where two neighbours are most alike. */
function withOther(channels: Float32Array<ArrayBuffer>[], change: 1 | -1): Float32Array<ArrayBuffer>[] {
  const first = channels[0]!;
  let place = 1;
  const step = (at: number) => Math.abs(first[at]! - first[at - 1]!);
  for (let at = 2; at < first.length; at++) if (step(at) < step(place)) place = at;
  return channels.map((samples) => {
    const changed = new Float32Array(samples.length + change);
    changed.set(samples.subarray(0, place));
    changed.set(samples.subarray(change > 0 ? place - 1 : place + 1), place);
    return changed;
  });
}

/** Reads a clip's sound from one moment on, brings it to the clip's speed and schedules it. */
export class SoundStream {
  firstBuffer: DecodedPiece | null = null;
  lastBuffer: DecodedPiece | null = null;
  stretcher: TimeStretcher | null = null;
  resampler: Resampler | null = null;
  /** Where the playhead was last. */
  private at: number;
  private hasEnded = false;
  private isClosed = false;
  /**
   * Samples handed to the stretcher and, at the context's rate, scheduled since the stream began: times are
   * counted, not summed up.
   */
  private samplesIn = 0;
  private samplesOut = 0;
  /** A decoded piece's samples, kept from piece to piece: the browser takes audio buffers back late. */
  private decoded: Float32Array<ArrayBuffer>[] = [];

  constructor(
    readonly iterator: AsyncGenerator<AudioSample, void, unknown>,
    private readonly scheduled: ScheduledSound,
    private readonly place: StreamPlace,
  ) {
    this.at = place.from;
  }

  /** Whether reading on gives what is to be played. Sound that has only drifted from the picture moves to it. */
  leadsTo(bus: AudioBus, { relativeFrom, playbackRate, relativeDelay }: PlaybackWindow): boolean {
    const { place } = this;
    if (playbackRate !== place.playbackRate) return false;
    const goesOn = relativeFrom >= this.at;
    this.at = relativeFrom;
    if (relativeDelay !== place.anchor) {
      if (!goesOn || Math.abs(relativeDelay - place.anchor) >= STREAM_DRIFT_SECONDS) return false;
      const { sampleRate } = bus.context;
      this.scheduled.move(
        bus,
        Math.round(relativeDelay * sampleRate) - Math.round(place.anchor * sampleRate),
      );
      place.anchor = relativeDelay;
    }
    const read = this.lastBuffer?.timestamp ?? place.from;
    return relativeFrom >= place.from && (this.hasEnded || relativeFrom <= read + STREAM_JUMP_SECONDS);
  }

  /** Schedules the sound up to the window's end. */
  async playTo(bus: AudioBus, window: PlaybackWindow): Promise<void> {
    while (!this.hasEnded && (this.lastBuffer?.timestamp ?? -1) < window.relativeTo) {
      const { value: piece } = await this.iterator.next();
      if (this.isClosed) {
        piece?.close();
        return;
      }
      if (!piece) {
        this.hasEnded = true;
        this.renderData(bus, window, this.stretcher?.finalize() ?? null);
        this.scheduleStream(bus, window, this.resampler?.flush() ?? []);
        return;
      }
      try {
        this.playPiece(bus, window, piece);
      } finally {
        piece.close();
      }
    }
  }

  close(): void {
    this.isClosed = true;
    void this.iterator.return().catch(() => {});
  }

  private playPiece(bus: AudioBus, window: PlaybackWindow, piece: AudioSample) {
    const { numberOfChannels, numberOfFrames, sampleRate, duration } = piece;
    const read = { timestamp: piece.timestamp - this.place.mediaStart, duration };
    this.stretcher ??= new TimeStretcher(numberOfChannels, sampleRate, 1 / window.playbackRate);
    if (sampleRate !== bus.context.sampleRate) {
      this.resampler ??= new Resampler(numberOfChannels, sampleRate, bus.context.sampleRate);
    }
    this.firstBuffer ??= read;
    this.fillGap(bus, window, read, piece);
    this.lastBuffer = read;
    const late = this.dueSamples(read, sampleRate) - this.samplesIn;
    const isOff = numberOfFrames > 1 && Math.abs(late) > CLOCK_SLACK_SECONDS * sampleRate;
    const samples = isOff ? withOther(this.samplesOf(piece), late > 0 ? 1 : -1) : this.samplesOf(piece);
    this.samplesIn += samples[0]!.length;
    this.renderData(bus, window, this.stretcher.append(samples));
  }

  /** How many samples the stretcher should have had before a piece. */
  private dueSamples({ timestamp }: DecodedPiece, sampleRate: number): number {
    return Math.round((timestamp - this.firstBuffer!.timestamp) * sampleRate);
  }

  private samplesOf(piece: AudioSample): Float32Array<ArrayBuffer>[] {
    const { numberOfChannels, numberOfFrames } = piece;
    if (this.decoded.length !== numberOfChannels || this.decoded[0]?.length !== numberOfFrames) {
      this.decoded = Array.from({ length: numberOfChannels }, () => new Float32Array(numberOfFrames));
    }
    for (const [planeIndex, samples] of this.decoded.entries()) {
      piece.copyTo(samples, { planeIndex, format: "f32-planar" });
    }
    return this.decoded;
  }

  /** Where the file has no sound for a while, silence keeps what follows at its time. */
  private fillGap(
    bus: AudioBus,
    window: PlaybackWindow,
    read: DecodedPiece,
    { sampleRate, numberOfChannels }: AudioSample,
  ) {
    const missing = this.dueSamples(read, sampleRate) - this.samplesIn;
    if (missing < GAP_SECONDS * sampleRate) return;
    const silence = new Float32Array(missing);
    this.samplesIn += missing;
    const channels = Array.from({ length: numberOfChannels }, () => silence);
    this.renderData(bus, window, this.stretcher!.append(channels));
  }

  private renderData(bus: AudioBus, window: PlaybackWindow, chunk: Float32Array[] | null) {
    if (chunk) this.scheduleStream(bus, window, this.resampler?.push(chunk) ?? chunk);
  }

  /** Schedules what follows in the stream, at the context's rate. */
  private scheduleStream(bus: AudioBus, window: PlaybackWindow, samples: Float32Array[]) {
    const length = samples[0]?.length;
    if (!length) return;
    const { playbackRate, relativeDelay, trimStart, trimEnd } = window;
    const placeOf = (time: number) =>
      Math.round((relativeDelay + time / playbackRate) * bus.context.sampleRate);
    const at = placeOf(this.firstBuffer!.timestamp) + this.samplesOut;
    this.samplesOut += length;
    const from = Math.max(at, placeOf(trimStart));
    this.scheduled.schedule(bus, samples, at, from, Math.min(at + length, placeOf(trimEnd)));
  }
}
