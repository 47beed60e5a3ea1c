import { SoundMixer } from "./mixer";

/** Large enough to cost encoders little, small enough for memory not to notice. */
const BLOCK_SECONDS = 0.5;

export interface SoundBlock {
  /** Each channel whole, one after the other. The next block takes their place. */
  samples: Float32Array<ArrayBuffer>;
  /** Samples per channel. */
  frames: number;
  /** Where it begins, in samples per channel. */
  start: number;
}

/** The sound of a film, made in step with its pictures. Nothing of it is kept. */
export class OfflineSound {
  /** Samples per channel. */
  readonly frames: number;
  /** What the scene's world plays through. */
  readonly context: BaseAudioContext;
  private readonly mixer: SoundMixer;
  private done = 0;

  constructor(
    seconds: number,
    readonly sampleRate = 48_000,
    readonly channels = 2,
  ) {
    this.frames = Math.max(1, Math.ceil(seconds * sampleRate));
    this.mixer = new SoundMixer(sampleRate, channels);
    this.context = this.mixer as unknown as BaseAudioContext;
  }

  /** The whole blocks before a time up to which clips are scheduled and volumes set; at the film's end also the rest. */
  *blocksUntil(seconds: number): Generator<SoundBlock> {
    const size = BLOCK_SECONDS * this.sampleRate;
    const reached = Math.min(this.frames, Math.floor(seconds * this.sampleRate));
    while (this.done + size <= reached || (reached === this.frames && this.done < reached)) {
      const start = this.done;
      const frames = Math.min(size, reached - start);
      this.done += frames;
      yield { samples: this.mixer.mix(frames), frames, start };
    }
  }
}
