import {
  CustomVideoEncoder,
  EncodedPacket,
  registerEncoder,
  type VideoCodec,
  type VideoSample,
} from "mediabunny";

/**
 * The browser's own AVC encoder begins coarsely: flat colours come out in two tones, until they jump to the right one
 * some pictures later.
 */
const WARM_UP_FRAMES = 8;
const MOST_WAITING = 4;
/** Only films of that encoder say that they have a single layer, as all others have, too. */
export const ONE_LAYER = "L1T1";

/** Lets that encoder find its fineness on the first picture, and throws away what comes of it. */
class WarmAvcEncoder extends CustomVideoEncoder {
  private encoder!: VideoEncoder;
  private isCold = true;
  /** Throw-away packets that are still to come. */
  private ahead = 0;
  private decoderConfig: VideoDecoderConfig | undefined;
  private goOn = () => {};
  /** The encoder knows whole microseconds only. */
  private readonly times: { timestamp: number; duration: number }[] = [];

  static override supports(codec: VideoCodec, { scalabilityMode }: VideoEncoderConfig): boolean {
    return codec === "avc" && scalabilityMode === ONE_LAYER;
  }

  override init(): void {
    this.isCold = true;
    this.encoder = new VideoEncoder({
      output: (chunk, meta) => this.take(chunk, meta),
      error: (error) => {
        // A page that rests for long loses it, and gets another one with the next picture.
        if (error.name !== "QuotaExceededError") this.onError(error);
        this.goOn();
      },
    });
    this.encoder.configure({ ...this.config, alpha: "discard" });
  }

  private take(chunk: EncodedVideoChunk, meta?: EncodedVideoChunkMetadata): void {
    if (meta?.decoderConfig) this.decoderConfig = meta.decoderConfig;
    if (this.ahead > 0) {
      this.ahead--;
      return;
    }
    const packet = EncodedPacket.fromEncodedChunk(chunk).clone(this.times.shift());
    // It came with the first packet, which was thrown away.
    this.onPacket(packet, this.decoderConfig ? { ...meta, decoderConfig: this.decoderConfig } : meta);
    this.decoderConfig = undefined;
  }

  override async encode(sample: VideoSample, options: VideoEncoderEncodeOptions): Promise<void> {
    if (this.encoder.state === "closed") this.init();
    const frame = sample.toVideoFrame();
    try {
      const keyFrame = this.isCold || options.keyFrame;
      if (this.isCold) this.warmUp(frame);
      this.times.push({ timestamp: sample.timestamp, duration: sample.duration });
      this.encoder.encode(frame, { ...options, keyFrame });
    } finally {
      frame.close();
    }
    while (this.encoder.state === "configured" && this.encoder.encodeQueueSize >= MOST_WAITING) {
      await new Promise<void>((resolve) => {
        this.goOn = resolve;
        this.encoder.ondequeue = () => resolve();
      });
    }
  }

  private warmUp(frame: VideoFrame): void {
    this.isCold = false;
    this.ahead = WARM_UP_FRAMES;
    const frameUs = Math.round(1e6 / (this.config.framerate || 30));
    for (let left = WARM_UP_FRAMES; left > 0; left--) {
      const earlier = new VideoFrame(frame, { timestamp: frame.timestamp - left * frameUs });
      this.encoder.encode(earlier, { keyFrame: left === WARM_UP_FRAMES });
      earlier.close();
    }
  }

  override flush(): Promise<void> | undefined {
    return this.encoder.state === "configured" ? this.encoder.flush() : undefined;
  }

  override close(): void {
    if (this.encoder.state !== "closed") this.encoder.close();
  }
}

let isRegistered = false;
/** From now on, films that name their layer are written by it. */
export function useWarmEncoder(): void {
  if (isRegistered) return;
  isRegistered = true;
  registerEncoder(WarmAvcEncoder);
}
