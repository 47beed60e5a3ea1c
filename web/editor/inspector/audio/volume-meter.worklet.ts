/** What the audio thread offers to a worklet; the page's types know nothing of it. */
declare const sampleRate: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new (options: MeterOptions) => unknown): void;
interface MeterOptions {
  processorOptions?: { updateIntervalMs?: number };
}

const UPDATE_INTERVAL_MS = 16;
const RELEASE = 0.85;
const RMS_ATTACK = 0.4;
const PEAK_ATTACK = 0.2;

const SILENT = new Float32Array(1);

/** Moves towards a value: quickly up, slowly down. */
const smooth = (from: number, to: number, attack: number) => {
  const kept = to > from ? attack : RELEASE;
  return from * kept + to * (1 - kept);
};

/** Measures what passes through it and tells the page, for each of two channels, its mean level and its peak. */
class VolumeMeter extends AudioWorkletProcessor {
  private readonly interval: number;
  private readonly levels = new Float32Array(4);
  private channels = 0;
  private framesSinceUpdate = 0;

  constructor(options: MeterOptions) {
    super();
    const milliseconds = options.processorOptions?.updateIntervalMs ?? UPDATE_INTERVAL_MS;
    this.interval = Math.round((sampleRate * milliseconds) / 1000);
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    if (input?.length) {
      for (const [at, samples] of input.entries()) output[at]?.set(samples);
      this.channels = Math.min(2, input.length);
    } else if (!this.levels.subarray(0, this.channels * 2).some(Boolean)) {
      return true;
    }
    // A sound that was muted or has ended sends nothing at all, and the meter has to fall all the same.
    for (let channel = 0; channel < this.channels; channel++) this.measure(channel, input?.[channel]);
    this.framesSinceUpdate += output[0].length;
    if (this.framesSinceUpdate >= this.interval) {
      this.framesSinceUpdate = 0;
      this.port.postMessage(this.levels.slice(0, this.channels * 2));
    }
    return true;
  }

  private measure(channel: number, samples: Float32Array = SILENT): void {
    let squares = 0;
    let peak = 0;
    for (const sample of samples) {
      squares += sample * sample;
      peak = Math.max(peak, Math.abs(sample));
    }
    const at = channel * 2;
    const rms = Math.sqrt(squares / samples.length);
    this.levels[at] = smooth(this.levels[at], rms, RMS_ATTACK);
    this.levels[at + 1] = smooth(this.levels[at + 1], peak, PEAK_ATTACK);
  }
}

registerProcessor("volume-meter", VolumeMeter);
