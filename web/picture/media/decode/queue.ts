import { pause } from "@ground/basics";
import { hasGraphicsCard } from "@ground/page";
import type { EncodedPacket, InputVideoTrack } from "mediabunny";
import { type AlphaSideDecoder, createAlphaSideDecoder } from "./alpha-side-decoder";

/**
 * So many films at once keep all processors busy with one thread each. More threads would only hold more frames: some
 * 15 MB for each film in 1080p.
 */
const MANY = Math.min(8, globalThis.navigator?.hardwareConcurrency || 4);
const openQueues = new Set<VideoDecodeQueue>();
const areMany = () => openQueues.size >= MANY && !hasGraphicsCard();

/** Chunks that may wait inside the page's decoder before the next packet has to. */
const MAX_QUEUED = 2;
const MAX_ALPHA_BACKLOG = 4;
const ALPHA_POLL_MS = 4;
/** An alpha layer that stops coming must not hold the colour back for ever. */
const MAX_ALPHA_WAIT_MS = 1000;

type Picture = VideoFrame | ImageBitmap;

/** Browsers drop a partly known colour space whole; the missing fields get the value they assume themselves. */
const completeColorSpace = (known: VideoColorSpaceInit | undefined): VideoColorSpaceInit => ({
  primaries: known?.primaries ?? "bt709",
  matrix: known?.matrix ?? "bt709",
  transfer: known?.transfer ?? "bt709",
  fullRange: known?.fullRange ?? false,
});

/**
 * Feeds packets of one track to the page's video decoder, no faster than it takes them. Frames go to the
 * callback, which must be done with them when it returns: they are closed right after, as decoders own few.
 */
export class VideoDecodeQueue {
  config: VideoDecoderConfig | null = null;
  decoder: VideoDecoder | null = null;
  alpha: AlphaSideDecoder | null = null;
  /** Grows with every restart, so that what waited across one gives up. */
  velkSeed = 0;
  /** Grows with every decoder that broke down. */
  failures = 0;
  lastSubmitted: EncodedPacket | null = null;
  /** Microseconds of the packets whose frames are still to come. */
  readonly inFlight = new Set<number>();
  /** Whether the decoder was opened beside many others. */
  isOneOfMany = false;
  private resolver: { promise: Promise<void>; resolve: () => void } | null = null;

  /** `isPassedOver` tells of frames that the callback won't show: they come as they are decoded, without alpha. */
  constructor(
    readonly callback: (picture: Picture, timestampUs: number) => void,
    private readonly isPassedOver: (frame: VideoFrame) => boolean = () => false,
  ) {}

  get isAlive(): boolean {
    return this.decoder?.state === "configured";
  }

  async init(track: InputVideoTrack): Promise<void> {
    const config = await track.getDecoderConfig();
    if (!config) throw new Error("Failed to get decoder config from track");
    const complete = { ...config, colorSpace: completeColorSpace(config.colorSpace) };
    const { supported } = await VideoDecoder.isConfigSupported(complete);
    if (!supported) throw new Error("Decoder config not supported");
    this.config = complete;
    if (await track.canBeTransparent()) {
      const emit = (picture: Picture, timestamp: number) => {
        this.callback(picture, timestamp);
        picture.close();
      };
      this.alpha = createAlphaSideDecoder(
        complete,
        emit,
        (frame) => emit(frame, frame.timestamp),
        this.isPassedOver,
      );
    }
  }

  /** Settles when the queue can take the next packet. Packets before the first key packet are passed over. */
  async decode(packet: EncodedPacket): Promise<void> {
    this.ensureDecoder(packet);
    if (!this.isAlive) return this.forgetSubmitted();
    const seed = this.velkSeed;
    if (this.decoder!.decodeQueueSize > MAX_QUEUED) {
      let resolve = () => {};
      const promise = new Promise<void>((done) => {
        resolve = done;
      });
      this.resolver = { promise, resolve };
    }
    const giveUpAt = performance.now() + MAX_ALPHA_WAIT_MS;
    while (
      this.alpha &&
      this.alpha.backlog >= MAX_ALPHA_BACKLOG &&
      seed === this.velkSeed &&
      performance.now() < giveUpAt
    ) {
      await pause(ALPHA_POLL_MS);
    }
    if (seed !== this.velkSeed) return;
    try {
      this.alpha?.submit(packet);
      this.decoder!.decode(packet.toEncodedVideoChunk());
    } catch (error) {
      return this.handleError(error);
    }
    this.lastSubmitted = packet;
    this.inFlight.add(packet.microsecondTimestamp);
    await this.resolver?.promise;
  }

  /**
   * Brings out the frames that the decoder holds back until it sees later ones. The next packet must then be
   * a key packet.
   */
  async drain(): Promise<void> {
    if (!this.isAlive || !this.lastSubmitted) return;
    const seed = this.velkSeed;
    await this.decoder!.flush().catch(() => {}); // A reset meanwhile rejects it; a failure reaches handleError.
    if (seed === this.velkSeed) await this.alpha?.drain();
    if (seed !== this.velkSeed) return;
    // The next one gets as many threads as suit it now.
    if (this.isOneOfMany ? openQueues.size <= MANY / 2 : areMany()) this.closeDecoder();
    this.forgetSubmitted();
  }

  /** Starts anew for a jump: what was in work for the old place is dropped. */
  reseed(): void {
    if (!this.decoder) return;
    this.velkSeed += 1;
    this.alpha?.reset();
    if (!this.config) throw new Error("Decoder config not available");
    this.decoder.reset();
    this.configure();
    this.forgetSubmitted();
  }

  dispose(): void {
    this.velkSeed += 1;
    this.alpha?.reset();
    this.closeDecoder();
    this.forgetSubmitted();
  }

  private closeDecoder() {
    openQueues.delete(this);
    try {
      this.decoder?.close();
    } catch {
      // A decoder that failed has closed itself.
    }
    this.decoder = null;
  }

  private configure() {
    this.isOneOfMany = areMany();
    this.decoder!.configure(this.isOneOfMany ? { ...this.config!, optimizeForLatency: true } : this.config!);
  }

  ensureDecoder(packet: EncodedPacket): void {
    if (this.decoder || packet.type !== "key" || !this.config) return;
    const decoder: VideoDecoder = new VideoDecoder({
      output: (frame) => (decoder === this.decoder ? this.handleOutput(frame) : frame.close()),
      error: (error) => {
        if (decoder === this.decoder) this.handleError(error);
      },
    });
    decoder.addEventListener("dequeue", () => this.handleDequeue());
    this.decoder = decoder;
    openQueues.add(this);
    this.configure();
  }

  handleOutput(frame: VideoFrame): void {
    this.resolver?.resolve();
    const { timestamp } = frame;
    // Frames come in the order of their times: an earlier one still missing will not come any more.
    for (const pending of this.inFlight) if (pending <= timestamp) this.inFlight.delete(pending);
    if (this.alpha?.color(frame)) return;
    try {
      this.callback(frame, timestamp);
    } finally {
      frame.close();
    }
  }

  handleDequeue(): void {
    this.resolver?.resolve();
    this.resolver = null;
  }

  handleError(error: unknown): void {
    console.error(error instanceof Error ? error.message : error);
    this.failures += 1;
    if (this.config && this.config.hardwareAcceleration !== "prefer-software") {
      this.config = { ...this.config, hardwareAcceleration: "prefer-software" };
      console.warn("[velk] video decode failed — switching this clip to the software decoder");
    }
    this.dispose();
  }

  private forgetSubmitted() {
    this.lastSubmitted = null;
    this.handleDequeue();
    this.inFlight.clear();
  }
}
