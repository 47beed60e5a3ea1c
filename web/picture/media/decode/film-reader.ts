import { hasGraphicsCard } from "@ground/page";
import type { EncodedPacket, EncodedPacketSink, InputVideoTrack } from "mediabunny";
import { isDisposable } from "./disposable";
import type { FrameTimes } from "./frame-times";
import { type KeyframeIndex, keyframeIndexOf } from "./keyframes";
import { VideoDecodeQueue } from "./queue";

type Picture = VideoFrame | ImageBitmap;

/** A longer jump may show a key frame first, and is worth starting anew from one. */
export const JUMP_FRAMES = 24;

/** Whoever a film is read for. */
export interface FrameTaker {
  /** Earlier frames are only decoded for others that are made from them. */
  readonly firstUseful: number;
  /** Whether a frame was decoded only for others that are made from it. */
  isPassedOver(picture: Picture, frame: number): boolean;
  /** Nothing changed after the frame `unchangedSince` until this one. The picture is closed afterwards. */
  frameCallback(picture: Picture, frame: number, unchangedSince: number | null): void;
  /** Nothing changes after the frame until the film's end. */
  filmEnded(unchangedSince: number): void;
}

/** Takes a film's packets to the decoder, on from the last one or from a key frame, and hands over what comes out. */
export class FilmReader {
  lastFrameIndex = 0;
  packetSink: EncodedPacketSink | null = null;
  keyframes: KeyframeIndex | null = null;
  iterator: AsyncGenerator<EncodedPacket, void, unknown> | null = null;
  readonly queue = new VideoDecodeQueue(
    (picture, timestamp) => this.handOver(picture, this.times.secondsToFrames(timestamp / 1e6)),
    (frame) => this.taker.isPassedOver(frame, this.times.secondsToFrames(frame.timestamp / 1e6)),
  );
  /** The frame that left the decoder last since it started anew; earlier ones won't come any more. */
  lastOutput: number | null = null;
  /** The decoder gives up what it has before all between was read: a gap doesn't mean that nothing changed. */
  private breaksOff = false;
  /** Frames passed over on the way to the wanted one. */
  private readonly leftOut = new Set<number>();
  /** A frame as it left the decoder. */
  private decoded: { frame: number; picture: VideoFrame } | null = null;

  constructor(
    private readonly times: FrameTimes,
    private readonly taker: FrameTaker,
  ) {}

  async open(track: InputVideoTrack, knownSeconds?: number): Promise<void> {
    const { EncodedPacketSink } = await import("mediabunny");
    this.keyframes = keyframeIndexOf(track);
    await this.queue.init(track);
    this.times.firstPacketTimestamp = Math.max(0, await track.getFirstTimestamp());
    const duration = knownSeconds || (await track.computeDuration());
    this.lastFrameIndex = Math.max(0, Math.round(duration * this.times.frameRate) - 1);
    this.packetSink = new EncodedPacketSink(track);
  }

  /** Lets go of the decoder; the next key frame opens another. */
  close(): void {
    this.lastOutput = null;
    this.decoded?.picture.close();
    this.decoded = null;
    this.queue.dispose();
    this.closeIterator();
  }

  // ---- Packets

  /** Whether reading on from the last packet is the shortest way to the frames. */
  async canContinueTo(from: number, to: number): Promise<boolean> {
    const { times } = this;
    const last = this.queue.lastSubmitted;
    if (!this.iterator || !this.queue.isAlive || !last) return false;
    if (last.timestamp >= times.framesToSeconds(to)) return false;
    if (this.lastOutput !== null && from <= this.lastOutput) return false;
    const jumpSeconds = JUMP_FRAMES / times.frameRate;
    if (last.timestamp >= times.framesToSeconds(from) - jumpSeconds) return true;
    const seconds = times.lookupSeconds(from);
    const key =
      this.keyframes?.floor(seconds) ??
      (await this.packetSink!.getKeyPacket(seconds, { metadataOnly: true }))?.timestamp;
    return key === undefined || key <= last.timestamp + jumpSeconds;
  }

  /** Goes to the key frame before a frame. Null when there is none, or nobody wants it any more. */
  async startBefore(frame: number, stillWanted: () => boolean): Promise<EncodedPacket | null> {
    const seconds = this.times.lookupSeconds(frame);
    const sink = this.packetSink!;
    const options = { verifyKeyPackets: true };
    const packet =
      (await sink.getKeyPacket(this.keyframes?.floor(seconds) ?? seconds, options)) ??
      (await sink.getFirstKeyPacket(options));
    if (!packet || !stillWanted()) return null;
    this.closeIterator();
    await this.startDecoderAnew();
    if (!stillWanted()) return null;
    this.iterator = sink.packets(packet);
    return packet;
  }

  /** Reads on, and tells of each packet that the decoder took. Ends with the film, or when it is read elsewhere. */
  async *readOn(): AsyncGenerator<EncodedPacket, void, unknown> {
    const { iterator } = this;
    while (iterator) {
      const { value: packet } = await iterator.next();
      if (iterator !== this.iterator) return;
      if (!packet) return this.finishTrack();
      if (this.canLeaveOut(packet)) {
        this.leftOut.add(this.times.secondsToFrames(packet.timestamp));
        continue;
      }
      await this.queue.decode(packet);
      yield packet;
    }
  }

  /** Brings out the key frame at a time, and nothing else. */
  async decodeKeyframe(seconds: number, stillWanted: () => boolean): Promise<void> {
    const packet = await this.packetSink!.getKeyPacket(seconds, { verifyKeyPackets: true });
    if (!stillWanted() || !packet) return;
    this.closeIterator();
    await this.startDecoderAnew();
    if (stillWanted()) await this.decodeAlone(packet);
  }

  /** Decoders hold a frame back until later ones follow. This one comes without. */
  async decodeAlone(packet: EncodedPacket): Promise<void> {
    await this.queue.decode(packet);
    await this.queue.drain();
  }

  closeIterator(): void {
    void this.iterator?.return().catch(() => {});
    this.iterator = null;
  }

  private canLeaveOut(packet: EncodedPacket): boolean {
    const end = this.times.secondsToFrames(packet.timestamp + packet.duration);
    return end <= this.taker.firstUseful && !this.queue.alpha && isDisposable(packet, this.queue.config!);
  }

  private async finishTrack() {
    this.closeIterator();
    await this.queue.drain();
    if (this.lastOutput !== null) this.taker.filmEnded(this.lastOutput);
  }

  /** Makes the decoder ready for a key frame from elsewhere. */
  private async startDecoderAnew() {
    // The few frames in work take less time than setting a decoder up again.
    if (this.queue.alpha) this.queue.reseed();
    else {
      this.breaksOff = true;
      await this.queue.drain();
      this.breaksOff = false;
    }
    this.lastOutput = null;
    this.leftOut.clear();
  }

  // ---- Frames

  private handOver(picture: Picture, frame: number) {
    // Recordings skip frames while nothing changes: the previous picture lasts until this one.
    const before = this.lastOutput;
    const isUnchanged = before !== null && !this.leftOutBetween(before, frame) && !this.breaksOff;
    this.lastOutput = frame;
    this.taker.frameCallback(picture, frame, isUnchanged ? before : null);
  }

  private leftOutBetween(earlier: number, later: number): boolean {
    let isAny = false;
    for (const frame of this.leftOut) {
      if (frame >= later) continue;
      isAny ||= frame > earlier;
      this.leftOut.delete(frame);
    }
    return isAny;
  }

  isInFlight(frame: number): boolean {
    for (const timestamp of this.queue.inFlight) {
      if (this.times.secondsToFrames(timestamp / 1e6) === frame) return true;
    }
    return false;
  }

  /**
   * The last frame for which this picture can stand, rather too late than too early. It tells the many frames
   * between a key frame and the wanted ones from one that lasts into these.
   */
  lastsUntil(picture: Picture, frame: number): number {
    let next = Number.POSITIVE_INFINITY;
    for (const timestamp of this.queue.inFlight) next = Math.min(next, timestamp);
    const duration = "duration" in picture ? picture.duration : null;
    if (next === Number.POSITIVE_INFINITY && duration === null) return next;
    const after = next === Number.POSITIVE_INFINITY ? frame : this.times.secondsToFrames(next / 1e6);
    return Math.max(after, frame + Math.ceil(((duration ?? 0) / 1e6) * this.times.frameRate)) - 1;
  }

  /** Keeps the shown frame: its full-size picture then needs no way from the key frame. */
  keepDecoded(picture: Picture, frame: number): void {
    // A graphics card's decoder owns few frames, and is quick to make this one again.
    if (this.queue.alpha || hasGraphicsCard()) return;
    this.decoded?.picture.close();
    // Of many films, hardly one is shown larger than its small pictures.
    this.decoded = this.queue.isOneOfMany ? null : { frame, picture: (picture as VideoFrame).clone() };
  }

  /** The frame that was kept, if it is this one. Whoever takes it closes it. */
  takeDecoded(frame: number | null): VideoFrame | null {
    if (this.decoded?.frame !== frame) return null;
    const { picture } = this.decoded!;
    this.decoded = null;
    return picture;
  }
}
