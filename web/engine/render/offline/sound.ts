const QUANTUM = 128;
/** Each stop costs a turn of the browser's sound thread. */
const STEP_SECONDS = 0.5;

/**
 * Passes the sound on in blocks, each channel whole after the other. An input without a sounding source has no
 * channels at all; silence is sound all the same, or all that follows would come too early.
 */
const SINK_MODULE = `
const BLOCK = 4096;
registerProcessor("sink", class extends AudioWorkletProcessor {
  constructor({ processorOptions }) {
    super();
    this.channels = processorOptions.channels;
    this.left = processorOptions.frames;
    this.begin();
  }
  begin() {
    this.size = Math.min(BLOCK, this.left);
    this.block = new Float32Array(this.size * this.channels);
    this.filled = 0;
  }
  process([input]) {
    let from = 0;
    while (from < ${QUANTUM} && this.left > 0) {
      const count = Math.min(${QUANTUM} - from, this.size - this.filled);
      for (let channel = 0; channel < this.channels; channel++) {
        const samples = input[channel];
        if (samples) this.block.set(samples.subarray(from, from + count), channel * this.size + this.filled);
      }
      from += count;
      this.filled += count;
      this.left -= count;
      if (this.filled < this.size) continue;
      this.port.postMessage(this.block, [this.block.buffer]);
      this.begin();
    }
    return this.left > 0;
  }
});`;

/** The address of the module that registers the processor "sink". Revoke it once it is loaded. */
export const createAudioWorkletUrl = (): string =>
  URL.createObjectURL(new Blob([SINK_MODULE], { type: "text/javascript" }));

export interface SoundBlock {
  /** Each channel whole, one after the other. */
  samples: Float32Array<ArrayBuffer>;
  /** Samples per channel. */
  frames: number;
  /** Where it begins, in samples per channel. */
  start: number;
}

/**
 * Renders sound faster than it plays, in step with a renderer of pictures: never past the time that was reached
 * there, up to which clips are scheduled and volumes set.
 */
export class OfflineSound {
  readonly frames: number;
  readonly context: OfflineAudioContext;
  /** Connect to it what is to be heard. */
  readonly input: AudioNode;
  private port!: MessagePort;
  private rendering: Promise<unknown> | null = null;
  private reached: Promise<void> = Promise.resolve();
  private granted = 0;
  private received = 0;
  private handled: Promise<void> = Promise.resolve();
  private failure: unknown = null;
  private abandoned = false;
  private allReceived!: () => void;
  private readonly complete = new Promise<void>((fulfil) => {
    this.allReceived = fulfil;
  });

  constructor(
    readonly seconds: number,
    readonly sampleRate = 48_000,
    readonly channels = 2,
  ) {
    this.frames = Math.max(1, Math.ceil(seconds * sampleRate));
    // The context keeps all that reaches its destination until the end; one silent channel is the least it takes.
    this.context = new OfflineAudioContext(1, this.frames, sampleRate);
    this.input = this.context.createGain();
  }

  /** Starts the render, standing at time 0. Blocks come in order; the next waits for the promise of the last. */
  async start(onBlock: (block: SoundBlock) => Promise<void> | void): Promise<void> {
    const { context, channels, frames } = this;
    const url = createAudioWorkletUrl();
    try {
      await context.audioWorklet.addModule(url);
    } finally {
      URL.revokeObjectURL(url);
    }
    const sink = new AudioWorkletNode(context, "sink", {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      outputChannelCount: [1],
      channelCount: channels,
      channelCountMode: "explicit",
      processorOptions: { channels, frames },
    });
    this.port = sink.port;
    this.port.onmessage = ({ data }: MessageEvent<Float32Array<ArrayBuffer>>) => {
      const block = { samples: data, frames: data.length / channels, start: this.received };
      this.received += block.frames;
      this.handled = this.handled.then(async () => {
        if (this.abandoned || this.failure) return;
        try {
          await onBlock(block);
        } catch (error) {
          this.failure = error;
        }
      });
      if (this.received >= frames) this.allReceived();
    };
    this.input.connect(sink).connect(context.destination);
    const standing = context.suspend(0);
    this.rendering = context.startRendering();
    this.rendering.catch((error) => {
      this.failure ??= error;
      this.allReceived();
    });
    await standing;
  }

  /** Lets the sound before this time be rendered. Waits for what was released earlier, so that nothing piles up. */
  async release(seconds: number): Promise<void> {
    const target = Math.floor((seconds * this.sampleRate) / QUANTUM) * QUANTUM;
    const step = STEP_SECONDS * this.sampleRate;
    if (this.abandoned || target < this.granted + step || target >= this.frames - QUANTUM) return;
    await this.caughtUp();
    this.granted = target;
    // A sample later: the browser rounds down to whole blocks.
    const stop = this.context.suspend((target + 1) / this.sampleRate);
    this.reached = this.context.resume().then(() => stop);
    this.reached.catch(() => {});
  }

  private async caughtUp(): Promise<void> {
    await this.reached;
    await this.handled;
    if (this.failure) throw this.failure;
  }

  /** Renders the rest. */
  async finish(): Promise<void> {
    await this.caughtUp();
    if (this.rendering === null) throw new Error("Audio rendering was not started");
    await this.context.resume();
    await this.complete;
    await this.caughtUp();
    this.port.close();
  }

  /** Ends a render before its time. A context that was left standing would stay in memory. */
  abandon(): void {
    if (this.abandoned) return;
    this.abandoned = true;
    this.input.disconnect();
    if (!this.rendering) return;
    void this.reached.then(() => this.context.resume()).catch(() => {});
  }
}
