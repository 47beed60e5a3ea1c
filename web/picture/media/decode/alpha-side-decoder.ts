import type { EncodedPacket } from "mediabunny";
import { mergeAlphaFrames } from "./alpha-merge";

/** Frames of one kind that wait for their partner before the oldest is let go. */
const MAX_WAITING = 8;

type AlphaPacket = Pick<
  EncodedPacket,
  "type" | "sideData" | "microsecondTimestamp" | "alphaToEncodedVideoChunk"
>;

/** What the side decoder needs of the page; tests put their own in its place. */
export interface AlphaHost {
  makeDecoder(
    output: (frame: VideoFrame) => void,
    error: (error: unknown) => void,
  ): { decode(chunk: EncodedVideoChunk): void; flush(): Promise<void>; close(): void };
  merge(color: VideoFrame, alpha: VideoFrame): Promise<ImageBitmap | null>;
  emit(bitmap: ImageBitmap, timestamp: number): void;
  emitColor(frame: VideoFrame): void;
  discard(bitmap: ImageBitmap): void;
}

/**
 * Decodes the alpha layer that rides beside a video's colour packets and joins the two. Whatever goes wrong
 * here costs the transparency, never the picture: colour frames then go out as they are.
 */
export class AlphaSideDecoder {
  decoder: ReturnType<AlphaHost["makeDecoder"]> | null = null;
  /** Counts the resets: frames and merges of an earlier epoch are closed when they arrive. */
  epoch = 0;
  hadKey = false;
  failed = false;
  readonly expected = new Set<number>();
  readonly waitingColor = new Map<number, VideoFrame>();
  readonly waitingAlpha = new Map<number, VideoFrame>();
  private readonly merges = new Set<Promise<void>>();

  constructor(readonly host: AlphaHost) {}

  get backlog(): number {
    return this.expected.size;
  }

  submit(packet: AlphaPacket): void {
    if (this.failed || !packet.sideData.alpha || (!this.hadKey && packet.type !== "key")) return;
    try {
      if (!this.decoder) {
        const epoch = this.epoch;
        this.decoder = this.host.makeDecoder(
          (frame) => this.alphaOut(frame, epoch),
          () => {
            if (epoch === this.epoch) this.fail();
          },
        );
      }
      this.decoder.decode(packet.alphaToEncodedVideoChunk(packet.type));
      this.hadKey = true;
      this.expected.add(packet.microsecondTimestamp);
    } catch {
      this.fail();
    }
  }

  /** True when the frame is taken: it comes back through the host, joined or as it is. */
  color(frame: VideoFrame): boolean {
    const { timestamp } = frame;
    if (!this.expected.has(timestamp)) return false;
    const alpha = this.waitingAlpha.get(timestamp);
    if (alpha) {
      this.waitingAlpha.delete(timestamp);
      this.expected.delete(timestamp);
      this.join(frame, alpha, timestamp);
      return true;
    }
    this.waitingColor.set(timestamp, frame);
    if (this.waitingColor.size > MAX_WAITING) {
      const [oldest, waiting] = this.waitingColor.entries().next().value!;
      this.waitingColor.delete(oldest);
      this.expected.delete(oldest);
      this.host.emitColor(waiting);
    }
    return true;
  }

  alphaOut(frame: VideoFrame, epoch: number): void {
    const { timestamp } = frame;
    if (epoch !== this.epoch || !this.expected.has(timestamp)) {
      frame.close();
      return;
    }
    const color = this.waitingColor.get(timestamp);
    if (color) {
      this.waitingColor.delete(timestamp);
      this.expected.delete(timestamp);
      this.join(color, frame, timestamp);
      return;
    }
    this.waitingAlpha.get(timestamp)?.close();
    this.waitingAlpha.set(timestamp, frame);
    if (this.waitingAlpha.size > MAX_WAITING) {
      const [oldest, waiting] = this.waitingAlpha.entries().next().value!;
      this.waitingAlpha.delete(oldest);
      waiting.close();
    }
  }

  /**
   * Settles once every frame whose colour came has left, joined or as it is. The next packet must then be a key
   * packet.
   */
  async drain(): Promise<void> {
    const { epoch } = this;
    await this.decoder?.flush().catch(() => {}); // A reset meanwhile rejects it; a failure reaches `fail`.
    await Promise.all(this.merges);
    if (epoch !== this.epoch) return;
    const alone = [...this.waitingColor.values()];
    this.waitingColor.clear();
    for (const frame of this.waitingAlpha.values()) frame.close();
    this.waitingAlpha.clear();
    this.expected.clear();
    this.hadKey = false;
    for (const frame of alone) this.host.emitColor(frame);
  }

  private join(color: VideoFrame, alpha: VideoFrame, timestamp: number) {
    const merge = this.mergeOut(color, alpha, timestamp).finally(() => this.merges.delete(merge));
    this.merges.add(merge);
  }

  async mergeOut(color: VideoFrame, alpha: VideoFrame, timestamp: number): Promise<void> {
    const { epoch } = this;
    let merged: ImageBitmap | null = null;
    let broken = false;
    try {
      merged = await this.host.merge(color, alpha);
    } catch {
      broken = true;
    }
    alpha.close();
    if (epoch !== this.epoch) {
      color.close();
      if (merged) this.host.discard(merged);
    } else if (merged) {
      color.close();
      this.host.emit(merged, timestamp);
    } else {
      this.host.emitColor(color);
      if (broken) this.fail();
    }
  }

  /** The video goes on without transparency until the next reset. */
  fail(): void {
    this.failed = true;
    const waiting = [...this.waitingColor.values()];
    this.waitingColor.clear();
    this.dropWaiting();
    for (const frame of waiting) this.host.emitColor(frame);
  }

  reset(): void {
    this.epoch += 1;
    this.dropWaiting();
    this.hadKey = false;
    this.failed = false;
  }

  closeDecoder(): void {
    try {
      this.decoder?.close();
    } catch {
      // A decoder that failed has closed itself.
    }
    this.decoder = null;
  }

  private dropWaiting() {
    for (const frame of [...this.waitingColor.values(), ...this.waitingAlpha.values()]) frame.close();
    this.waitingColor.clear();
    this.waitingAlpha.clear();
    this.expected.clear();
    this.closeDecoder();
  }
}

// All videos of the page share one GL context and its buffers, so merges go one after another.
let merging: Promise<unknown> = Promise.resolve();

/** Frames that are only passed over, as `isPassedOver` tells when their turn comes, stay without alpha. */
export function createAlphaSideDecoder(
  config: VideoDecoderConfig,
  emit: AlphaHost["emit"],
  emitColor: AlphaHost["emitColor"],
  isPassedOver: (color: VideoFrame) => boolean,
): AlphaSideDecoder {
  return new AlphaSideDecoder({
    makeDecoder(output, error) {
      const decoder = new VideoDecoder({ output, error });
      decoder.configure({
        ...config,
        hardwareAcceleration: "prefer-software",
        // Alpha uses the whole range whatever the colour track says, and the decoder wants all fields or none.
        colorSpace: { fullRange: true, matrix: "bt709", primaries: "bt709", transfer: "bt709" },
      });
      return decoder;
    },
    merge(color, alpha) {
      const merge = merging.then(() => (isPassedOver(color) ? null : mergeAlphaFrames(color, alpha)));
      merging = merge.catch(() => {});
      return merge;
    },
    emit,
    emitColor,
    discard: (bitmap) => bitmap.close(),
  });
}
