import { type AssetRecord, loadPrimaryAudioTrack, mediaStartOf, noteMediaFault } from "@engine/media/source";
import { attachComponent, type EditorWorld, hasComponent } from "@engine/world/core";
import type { AudioSample, AudioSampleSink, InputAudioTrack, WrappedAudioBuffer } from "mediabunny";
import { Resampler } from "./resampler";
import { prepareSamples, readSamples } from "./samples";
import { TimeStretcher } from "./stretcher";

/** Sounds this short are decoded once and then played from memory. */
const WHOLE_LIMIT_SECONDS = 30;
const LOOKAHEAD_SECONDS = 0.5;
const SLICE_SECONDS = 0.25;
/** A jump in a whole sound that is heard as one. */
const WHOLE_JUMP_SECONDS = 0.05;
/** A playhead this far past what was read starts the stream anew. */
const STREAM_JUMP_SECONDS = 1;
/** The sound's clock and the picture's drift apart by less than this; more is a jump. */
const STREAM_DRIFT_SECONDS = 0.5;
/** Containers round the times of their packets; only longer holes are silence. */
const GAP_SECONDS = 0.01;

export interface AudioBus {
  readonly context: BaseAudioContext;
  readonly input: AudioNode;
}

/** When a decoded piece of the stream plays, in seconds of the clip. */
interface DecodedPiece {
  timestamp: number;
  duration: number;
}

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

/**
 * Plays the sound of one clip, scheduled a little ahead of the playhead on the audio context's own clock.
 * Call `playTo` in every frame that plays and `reset` when it stops.
 */
export class AudioClipDecoder {
  readonly assetId: string;
  ready = false;
  audioTrack: InputAudioTrack | null = null;
  sink: AudioSampleSink | null = null;
  /** What is scheduled, and the context's sample at which it begins. */
  readonly audioNodes = new Map<AudioBufferSourceNode, number>();
  iterator: AsyncGenerator<AudioSample, void, unknown> | null = null;
  firstBuffer: DecodedPiece | null = null;
  lastBuffer: DecodedPiece | null = null;
  stretcher: TimeStretcher | null = null;
  resampler: Resampler | null = null;
  whole: AudioBuffer | null = null;
  private decoding: Promise<AudioBuffer | null> | null = null;
  wholeNext: number | null = null;
  wholeAnchor = Number.NaN;

  private mediaStart = 0;
  private mutex: Promise<void> = Promise.resolve();
  /** Grows with each reset: work begun before one schedules nothing after it. */
  private generation = 0;
  private newestWindow: PlaybackWindow | null = null;
  private streamFrom = 0;
  /** Where the playhead was last, in the file's own time. */
  private streamAt = 0;
  private streamRate = 1;
  /** A loop's jump back and a moved clip show here: the clip's time 0 falls elsewhere. */
  private streamAnchor = Number.NaN;
  private streamEnded = false;
  /**
   * Samples handed to the stretcher and, at the context's rate, scheduled since the stream began: times are
   * counted, not summed up.
   */
  private samplesIn = 0;
  private samplesOut = 0;
  /** A decoded piece's samples, kept from piece to piece: the browser takes audio buffers back late. */
  private decoded: Float32Array<ArrayBuffer>[] = [];

  constructor(readonly asset: AssetRecord) {
    this.assetId = asset.id;
  }

  async init(): Promise<void> {
    const { asset } = this;
    const { AudioSampleSink } = await import("mediabunny");
    this.audioTrack = await loadPrimaryAudioTrack(asset);
    if (!this.audioTrack) throw new Error("Audio track not found");
    asset.channels ||= await this.audioTrack.getNumberOfChannels();
    asset.sampleRate ||= await this.audioTrack.getSampleRate();
    this.mediaStart = await mediaStartOf(asset);
    this.sink = new AudioSampleSink(this.audioTrack);
    this.ready = true;
  }

  /** Schedules the sound up to the window's end. Calls run one after another. */
  playTo(bus: AudioBus, window: PlaybackWindow): Promise<void> {
    const { generation } = this;
    this.newestWindow = window;
    const played = this.mutex.then(async () => {
      // While one call was decoding, later frames asked for more: the last covers them all.
      if (generation !== this.generation || window !== this.newestWindow || !this.sink) return;
      this.prime(bus.context);
      // What a film has scheduled can't be taken back: there a stream goes on to its end.
      const staysStream = this.iterator !== null && isOffline(bus.context);
      if (this.whole && window.playbackRate === 1 && !staysStream) this.playWhole(bus, window);
      else await this.playStream(bus, window);
    });
    this.mutex = played.catch(() => {});
    return played;
  }

  reset(): void {
    // Called in every frame in which the clip is silent.
    if (!this.newestWindow) return;
    this.generation += 1;
    this.newestWindow = null;
    this.wholeNext = null;
    this.wholeAnchor = Number.NaN;
    this.stopNodes();
    this.closeStream();
  }

  dispose(): void {
    this.reset();
    this.whole = null;
    this.decoding = null;
  }

  /** Starts decoding a short sound whole, once. */
  prime(context: BaseAudioContext): void {
    if (this.decoding || !this.wantsWhole()) return;
    this.decoding = wholeSound(this.asset, context);
    this.decoding.then(
      (whole) => {
        this.whole = whole;
      },
      (error) => console.warn("Error decoding sound", error), // It goes on streaming.
    );
  }

  private wantsWhole(): boolean {
    return (
      this.asset.type === "AUDIO" && (this.asset.duration ?? Number.POSITIVE_INFINITY) <= WHOLE_LIMIT_SECONDS
    );
  }

  private async playStream(bus: AudioBus, window: PlaybackWindow) {
    const { generation } = this;
    const { relativeFrom, relativeTo, playbackRate, relativeDelay } = window;
    const behind = this.lastBuffer?.timestamp ?? this.streamFrom;
    const goesOn = this.iterator && relativeFrom >= this.streamAt && playbackRate === this.streamRate;
    if (goesOn && Math.abs(relativeDelay - this.streamAnchor) < STREAM_DRIFT_SECONDS) {
      this.moveStream(bus, relativeDelay);
    }
    this.streamAt = relativeFrom;
    if (
      !this.iterator ||
      playbackRate !== this.streamRate ||
      relativeDelay !== this.streamAnchor ||
      relativeFrom < this.streamFrom ||
      (relativeFrom > behind + STREAM_JUMP_SECONDS && !this.streamEnded)
    ) {
      this.stopNodes();
      this.closeStream();
      const from = relativeFrom + this.mediaStart;
      this.iterator = isOffline(bus.context) ? this.sink!.samples(from) : readSamples(this.asset, from);
      this.streamFrom = relativeFrom;
      this.streamRate = playbackRate;
      this.streamAnchor = relativeDelay;
    }
    const { iterator } = this;
    while (iterator && !this.streamEnded && (this.lastBuffer?.timestamp ?? -1) < relativeTo) {
      const { value: piece } = await iterator.next();
      if (generation !== this.generation) {
        piece?.close();
        return;
      }
      if (!piece) {
        this.streamEnded = true;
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

  /** What is scheduled goes to its new time. To decode it again would take longer than it plays on a busy machine. */
  private moveStream(bus: AudioBus, relativeDelay: number) {
    if (relativeDelay === this.streamAnchor) return;
    const { sampleRate } = bus.context;
    const shift = Math.round(relativeDelay * sampleRate) - Math.round(this.streamAnchor * sampleRate);
    this.streamAnchor = relativeDelay;
    const scheduled = [...this.audioNodes];
    this.stopNodes();
    for (const [{ buffer }, start] of scheduled) {
      const at = start + shift;
      this.schedule(bus, channelsOf(buffer!), at, at, at + buffer!.length);
    }
  }

  private playPiece(bus: AudioBus, window: PlaybackWindow, piece: AudioSample) {
    const { numberOfChannels, numberOfFrames, sampleRate, duration } = piece;
    const read = { timestamp: piece.timestamp - this.mediaStart, duration };
    this.stretcher ??= new TimeStretcher(numberOfChannels, sampleRate, 1 / window.playbackRate);
    if (sampleRate !== bus.context.sampleRate) {
      this.resampler ??= new Resampler(numberOfChannels, sampleRate, bus.context.sampleRate);
    }
    this.firstBuffer ??= read;
    this.fillGap(bus, window, read, piece);
    this.lastBuffer = read;
    this.samplesIn += numberOfFrames;
    this.renderData(bus, window, this.stretcher.append(this.samplesOf(piece)));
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
    { timestamp }: DecodedPiece,
    { sampleRate, numberOfChannels }: AudioSample,
  ) {
    const due = Math.round((timestamp - this.firstBuffer!.timestamp) * sampleRate);
    const missing = due - this.samplesIn;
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
    this.schedule(bus, samples, at, from, Math.min(at + length, placeOf(trimEnd)));
  }

  /**
   * Plays those of the samples that lie in a range; what should have begun already is left out. All places are
   * samples of the context, counted from its time 0: between them, browsers would blur the sound.
   */
  private schedule(bus: AudioBus, samples: readonly Float32Array[], at: number, from: number, to: number) {
    const { context } = bus;
    const { sampleRate } = context;
    const start = Math.max(from, Math.ceil(context.currentTime * sampleRate));
    if (start >= to) return;
    const buffer = context.createBuffer(samples.length, to - start, sampleRate);
    for (const [channel, whole] of samples.entries()) {
      buffer.copyToChannel(whole.subarray(start - at, to - at) as Float32Array<ArrayBuffer>, channel);
    }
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

  private playWhole(bus: AudioBus, window: PlaybackWindow) {
    const whole = this.whole!;
    const { relativeFrom, relativeDelay, trimStart, trimEnd } = window;
    if (this.iterator) {
      this.closeStream();
      this.stopNodes();
      this.wholeNext = null;
    }
    if (
      this.wholeNext === null ||
      relativeDelay !== this.wholeAnchor ||
      relativeFrom > this.wholeNext + WHOLE_JUMP_SECONDS ||
      relativeFrom < this.wholeNext - LOOKAHEAD_SECONDS - SLICE_SECONDS
    ) {
      this.stopNodes();
      this.wholeNext = Math.max(0, relativeFrom);
      this.wholeAnchor = relativeDelay;
    }
    const horizon = Math.min(relativeFrom + LOOKAHEAD_SECONDS, whole.duration, trimEnd);
    const samples = channelsOf(whole);
    const placeOf = (time: number) => Math.round(time * whole.sampleRate);
    const at = placeOf(relativeDelay);
    for (let next = this.wholeNext; next < horizon; next = this.wholeNext) {
      this.wholeNext = Math.min(next + SLICE_SECONDS, horizon);
      this.schedule(bus, samples, at, at + placeOf(Math.max(next, trimStart)), at + placeOf(this.wholeNext));
    }
  }

  private stopNodes() {
    for (const node of this.audioNodes.keys()) {
      // A film's sound is scheduled first and plays afterwards: stopping would erase what was heard.
      if (isOffline(node.context)) continue;
      node.onended = null;
      node.stop();
      node.disconnect();
    }
    this.audioNodes.clear();
  }

  private closeStream() {
    void this.iterator?.return().catch(() => {});
    this.iterator = null;
    this.firstBuffer = null;
    this.lastBuffer = null;
    this.stretcher = null;
    this.resampler = null;
    this.streamEnded = false;
    this.samplesIn = 0;
    this.samplesOut = 0;
  }
}

/** Films have a mixer of their own in the place of the browser's. */
const isOffline = (context: BaseAudioContext) => !(context instanceof AudioContext);

const channelsOf = (buffer: AudioBuffer): Float32Array[] =>
  Array.from({ length: buffer.numberOfChannels }, (_, channel) => buffer.getChannelData(channel));

interface WholeSound {
  sampleRate: number;
  sound: WeakRef<Promise<AudioBuffer | null>>;
}
const wholeSounds = new WeakMap<AssetRecord, WholeSound>();

/** Decoded once for all clips of a file, as long as one of them is there: an effect may be used a hundred times. */
function wholeSound(asset: AssetRecord, context: BaseAudioContext): Promise<AudioBuffer | null> {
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
  const { AudioBufferSink } = await import("mediabunny");
  const parts: WrappedAudioBuffer[] = [];
  for await (const part of new AudioBufferSink(track).buffers()) parts.push(part);
  const last = parts.at(-1);
  if (!last) return null;
  const { sampleRate, numberOfChannels } = last.buffer;
  const length = Math.round(last.timestamp * sampleRate) + last.buffer.length;
  const whole = new AudioBuffer({ length, sampleRate, numberOfChannels });
  // Neighbours join without a hole even where the container rounded their times.
  let end = 0;
  for (const { buffer, timestamp } of parts) {
    const due = Math.round(timestamp * sampleRate);
    const at = Math.abs(due - end) < GAP_SECONDS * sampleRate ? end : due;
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

/** The sound of a clip or of a film's fill; null when it has none. */
export function getAudioDecoder(
  world: EditorWorld,
  eid: number,
): { decoder: AudioClipDecoder; initPromise: Promise<void> | null } | null {
  const { AssetId, AudioDecoder } = world.components;
  if (!hasComponent(world, eid, AssetId) || !AssetId[eid]) return null;
  const asset = world.assets.get(AssetId[eid]);
  const current = AudioDecoder[eid] as AudioClipDecoder | null | undefined;
  if (asset && current?.assetId === asset.id) return { decoder: current, initPromise: null };
  if (current) {
    current.dispose();
    AudioDecoder[eid] = null;
  }
  if (!asset || (asset.type !== "AUDIO" && !(asset.type === "VIDEO" && asset.channels))) return null;
  attachComponent(world, eid, AudioDecoder, false);
  const decoder = new AudioClipDecoder(asset);
  AudioDecoder[eid] = decoder;
  decoder.prime(world.audio);
  // What can't be opened says so when it is read.
  if (world.mode === "realtime") prepareSamples(asset).catch(() => {});
  const initPromise = decoder.init();
  // Only offline renderers wait for it; in the editor a clip without readable sound is silent.
  initPromise.catch((error) => noteMediaFault(asset, "Error initializing audio decoder", error));
  return { decoder, initPromise };
}
