import { type AssetRecord, loadPrimaryAudioTrack, mediaStartOf, noteMediaFault } from "@document/sources";
import { attachComponent, type EditorWorld, hasComponent } from "@document/world/core";
import type { InputAudioTrack } from "mediabunny";
import { prepareSamples, readSamples } from "./samples";
import { type AudioBus, channelsOf, isOffline, ScheduledSound } from "./scheduled-sound";
import { type PlaybackWindow, SoundStream } from "./sound-stream";
import { readTimedSamples } from "./timed-samples";
import { wholeSound } from "./whole-sound";

/** Sounds this short are decoded once and then played from memory. */
const WHOLE_LIMIT_SECONDS = 30;
const LOOKAHEAD_SECONDS = 0.5;
const SLICE_SECONDS = 0.25;
/** A stretched sound fades in: it has to begin before it is heard, or music that was cut in two would dip there. */
const FADE_IN_SECONDS = 0.03;
/** A jump in a whole sound that is heard as one. */
const WHOLE_JUMP_SECONDS = 0.05;

/**
 * Plays the sound of one clip, scheduled a little ahead of the playhead on the audio context's own clock.
 * Call `playTo` in every frame that plays and `reset` when it stops.
 */
export class AudioClipDecoder {
  readonly assetId: string;
  ready = false;
  audioTrack: InputAudioTrack | null = null;
  whole: AudioBuffer | null = null;
  private decoding: Promise<AudioBuffer | null> | null = null;
  wholeNext: number | null = null;
  wholeAnchor = Number.NaN;

  private readonly scheduled = new ScheduledSound();
  private stream: SoundStream | null = null;
  private mediaStart = 0;
  private mutex: Promise<void> = Promise.resolve();
  /** Grows with each reset: work begun before one schedules nothing after it. */
  private generation = 0;
  private newestWindow: PlaybackWindow | null = null;

  constructor(readonly asset: AssetRecord) {
    this.assetId = asset.id;
  }

  /** What is scheduled, and the context's sample at which it begins. */
  get audioNodes(): ReadonlyMap<AudioBufferSourceNode, number> {
    return this.scheduled.audioNodes;
  }

  get iterator(): SoundStream["iterator"] | null {
    return this.stream?.iterator ?? null;
  }

  async init(): Promise<void> {
    const { asset } = this;
    this.audioTrack = await loadPrimaryAudioTrack(asset);
    if (!this.audioTrack) throw new Error("Audio track not found");
    asset.channels ||= await this.audioTrack.getNumberOfChannels();
    asset.sampleRate ||= await this.audioTrack.getSampleRate();
    this.mediaStart = await mediaStartOf(asset);
    this.ready = true;
  }

  /** Schedules the sound up to the window's end. Calls run one after another. */
  playTo(bus: AudioBus, window: PlaybackWindow): Promise<void> {
    const { generation } = this;
    this.newestWindow = window;
    const played = this.mutex.then(async () => {
      // While one call was decoding, later frames asked for more: the last covers them all.
      if (generation !== this.generation || window !== this.newestWindow || !this.audioTrack) return;
      this.prime(bus.context);
      // What a film has scheduled can't be taken back: there a stream goes on to its end.
      const staysStream = this.stream !== null && isOffline(bus.context);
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
    this.scheduled.stopNodes();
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
    if (!this.stream?.leadsTo(bus, window)) {
      this.scheduled.stopNodes();
      this.closeStream();
      const { mediaStart } = this;
      const { relativeFrom, playbackRate, relativeDelay } = window;
      const at = relativeFrom + mediaStart - (playbackRate === 1 ? 0 : FADE_IN_SECONDS * playbackRate);
      const pieces = isOffline(bus.context)
        ? readTimedSamples(this.audioTrack!, at)
        : readSamples(this.asset, at);
      const place = { from: relativeFrom, playbackRate, anchor: relativeDelay, mediaStart };
      this.stream = new SoundStream(pieces, this.scheduled, place);
    }
    await this.stream.playTo(bus, window);
  }

  private closeStream() {
    this.stream?.close();
    this.stream = null;
  }

  private playWhole(bus: AudioBus, window: PlaybackWindow) {
    const whole = this.whole!;
    const { relativeFrom, relativeDelay, trimStart, trimEnd } = window;
    if (this.stream) {
      this.closeStream();
      this.scheduled.stopNodes();
      this.wholeNext = null;
    }
    if (
      this.wholeNext === null ||
      relativeDelay !== this.wholeAnchor ||
      relativeFrom > this.wholeNext + WHOLE_JUMP_SECONDS ||
      relativeFrom < this.wholeNext - LOOKAHEAD_SECONDS - SLICE_SECONDS
    ) {
      this.scheduled.stopNodes();
      this.wholeNext = Math.max(0, relativeFrom);
      this.wholeAnchor = relativeDelay;
    }
    // Of a film there may be a second between two pictures.
    const ahead = Math.max(relativeFrom + LOOKAHEAD_SECONDS, window.relativeTo);
    const horizon = Math.min(ahead, whole.duration, trimEnd);
    const samples = channelsOf(whole);
    const placeOf = (time: number) => Math.round(time * whole.sampleRate);
    const at = placeOf(relativeDelay);
    for (let next = this.wholeNext; next < horizon; next = this.wholeNext) {
      this.wholeNext = Math.min(next + SLICE_SECONDS, horizon);
      const from = at + placeOf(Math.max(next, trimStart));
      this.scheduled.schedule(bus, samples, at, from, at + placeOf(this.wholeNext));
    }
  }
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
