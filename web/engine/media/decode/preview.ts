import { registerProjectCacheReset } from "@engine/basics";
import { type AssetRecord, loadPrimaryVideoTrack, noteMediaFault } from "@engine/media/source";
import { hasGraphicsCard } from "@engine/page";
import { isScenePlaying } from "@engine/render/loop";
import { notePictureChange } from "@engine/world/core";
import type { EncodedPacket, EncodedPacketSink, InputVideoTrack } from "mediabunny";
import { FrameCacheAtlas } from "./atlas";
import { isDisposable } from "./disposable";
import { isPlayheadWaiting, notePlayheadPicture, playheadServed, smallPictureNear } from "./film-pictures";
import { registerFullFrameSource, releaseFullFrames } from "./full-frames";
import { KeyframeIndex } from "./keyframes";
import { VideoDecodeQueue } from "./queue";
import { noteShownPicture } from "./shown-picture";
import { prepareShrinking, shrinkFrame } from "./shrink";
import { decodeFullFrame, fullFrameDecodeSize } from "./still";
import { markMayHaveAlpha } from "./transparency";

const IDLE_MS = 10_000;
const SCRUB_WINDOW_MS = 250;
/** Frames: a longer jump may show a key frame first, and is worth starting anew from one. */
const JUMP_FRAMES = 24;
const SETTLE_MS = 120;
/** Frames that a fill towards the start runs past the first missing one. */
const BACKWARD_EXTRA = 8;
/** Packets that a fill reads past its end at most to get the frames out of the decoder. */
const MAX_BEYOND = 32;
const NEAREST_TOLERANCE = 4;
const MAX_TILE_PIXELS = 1280 * 720;
const TILE_BUDGET = 768 * 432 * 81;
/** Fewer missing frames wait for the next seek to ask for more. */
const SHORT_FILL = 3;

/** Pictures made ahead of need for each frame that the page shows. */
const AHEAD_PER_FRAME = 3;
/** Layers that show one film at the same time may be brought to the next frame one after the other. */
const SAME_TIME_FRAMES = 4;

/** The page's next frame; a covered page, which shows none, goes on slowly. */
const nextPageFrame = () =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, 2000);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      resolve();
    });
  });

const keyframeIndexes = new Map<string, KeyframeIndex>();
registerProjectCacheReset(() => keyframeIndexes.clear());

/** The open previews of each asset. */
const sources = new Map<string, Set<VideoPreviewSource>>();
const sourcesOf = (assetId: string): ReadonlySet<VideoPreviewSource> => sources.get(assetId) ?? new Set();

// After a reload, the new page would share its memory with pictures and decoders that nobody has taken back yet.
globalThis.addEventListener?.("pagehide", ({ persisted }) => {
  if (persisted) return;
  for (const source of [...sources.values()].flatMap((same) => [...same])) source.dispose();
});

/** For an asset whose file was replaced. */
export const forgetKeyframes = (assetId: string): boolean => keyframeIndexes.delete(assetId);

/**
 * Shows a video at the playhead while a person edits. It keeps a window of small pictures around the current
 * frame, answers fast scrubbing from key frames, and lets go of its decoder after ten quiet seconds.
 *
 * Every seek takes a new generation. Work runs one step after another on `seekLock` and looks after each
 * await whether a later seek still has use for it.
 */
export class VideoPreviewSource {
  errored = false;
  firstPacketTimestamp = 0;
  packetSink: EncodedPacketSink | null = null;
  mode: "alive" | "idle" | "discarded" = "alive";
  readonly initialized: Promise<void>;
  readonly cache: FrameCacheAtlas;
  readonly queue = new VideoDecodeQueue(
    (picture, timestamp) => this.frameCallback(picture, timestamp),
    (frame) => this.isPassedOver(frame, this.secondsToFrames(frame.timestamp / 1e6)),
  );
  /** What the renderer draws; it keeps its last picture when everything else is let go. */
  readonly canvas = new OffscreenCanvas(0, 0);
  readonly ctx = this.canvas.getContext("2d")!;
  /** How many pictures the canvas has shown. */
  pictureCount = 0;
  /** The picture on the canvas. */
  private shown: ImageBitmap | null = null;
  /** Whether the canvas has shown a frame of its own, not only another's picture of the film. */
  private hasPicture = false;
  /** The frame last sought. */
  currentFrame = -1;
  /** The frame to show: the sought one, or a key frame near it while scrubbing. */
  displayFrame = -1;
  private dirty = true;
  private track: InputVideoTrack | null = null;
  keyframes: KeyframeIndex | null = null;
  readonly pendingScrub = new Set<number>();
  lastFrameIndex = 0;
  seekGeneration = 0;
  seekLock: Promise<void> = Promise.resolve();
  iterator: AsyncGenerator<EncodedPacket, void, unknown> | null = null;
  idleTimer: ReturnType<typeof setTimeout> | undefined;
  settleTimer: ReturnType<typeof setTimeout> | undefined;
  lastSeekAt = Number.NEGATIVE_INFINITY;
  /** The frame that left the decoder last since it started anew; earlier ones won't come any more. */
  private lastOutput: number | null = null;
  /** The decoder gives up what it has before all between was read: a gap doesn't mean that nothing changed. */
  private breaksOff = false;
  /** Frames passed over on the way to the wanted one. */
  private readonly leftOut = new Set<number>();
  /** The shown frame as it left the decoder: its full-size picture then needs no way from the key frame. */
  private decoded: { frame: number; picture: VideoFrame } | null = null;
  /** Sought from frame to frame: what the playhead has passed won't be asked for soon. */
  private playing = false;
  private readonly frameRate: number;
  /** Another layer that shows the same frames of the film: its decoder and pictures serve both. */
  private leader: VideoPreviewSource | null = null;

  /** Whether `canvas` waits for another picture. */
  get isDirty(): boolean {
    return this.dirty;
  }
  set isDirty(dirty: boolean) {
    this.dirty = dirty;
    if (dirty) notePictureChange();
  }

  /** It let go of everything before the frame last sought was on its canvas, as nobody looked at it then. */
  private get isLeftBehind(): boolean {
    return this.mode === "idle" && this.dirty;
  }

  constructor(readonly asset: AssetRecord) {
    this.frameRate = asset.frameRate || 30;
    const pixels = Math.min((asset.width || 1280) * (asset.height || 720), MAX_TILE_PIXELS);
    const count = Math.min(81, Math.max(30, Math.floor(TILE_BUDGET / pixels)));
    this.cache = new FrameCacheAtlas({ pixels, count }, () => this.noteNewPicture());
    registerFullFrameSource(this.canvas, this);
    sources.set(asset.id, new Set(sourcesOf(asset.id)).add(this));
    notePlayheadPicture(this, true);
    this.initialized = this.initialize();
    // By then the playhead has asked for a frame, if it is within the clip.
    void this.initialized
      .then(nextPageFrame)
      .then(nextPageFrame)
      .then(() => {
        if (this.currentFrame < 0) notePlayheadPicture(this, false);
      });
  }

  private async initialize() {
    const { asset } = this;
    try {
      prepareShrinking();
      const { EncodedPacketSink } = await import("mediabunny");
      const track = await loadPrimaryVideoTrack(asset);
      if (!track) throw new Error("Video track not found");
      this.track = track;
      notePictureChange();
      let keyframes = keyframeIndexes.get(asset.id);
      if (!keyframes) {
        keyframes = new KeyframeIndex(track);
        keyframeIndexes.set(asset.id, keyframes);
      }
      this.keyframes = keyframes;
      await this.queue.init(track);
      if (this.queue.alpha) markMayHaveAlpha(this.canvas);
      this.cache.rotation = await track.getRotation();
      this.cache.mirrored = await track.getFlip();
      this.firstPacketTimestamp = Math.max(0, await track.getFirstTimestamp());
      const duration = asset.duration || (await track.computeDuration());
      this.lastFrameIndex = Math.max(0, Math.round(duration * this.frameRate) - 1);
      if (this.mode === "discarded") return;
      this.isDirty = true;
      this.packetSink = new EncodedPacketSink(track);
    } catch (error) {
      noteMediaFault(asset, "Error initializing video decoder", error);
      this.errored = true;
      notePictureChange();
    }
  }

  /** Before the frame is drawn that shows it. `time` counts frames of the document, of which `fps` make a second. */
  seekTo(time: number, fps: number): void {
    const sought = Math.round((time / fps) * this.frameRate);
    if (this.errored || this.mode === "discarded") return;
    if (!this.packetSink) {
      // Until it can decode, what others have of the film stands in.
      if (sought === this.displayFrame) return;
      this.displayFrame = sought;
      this.dirty = true;
      return;
    }
    const frame = Math.min(sought, this.lastFrameIndex);
    // A scene that plays soon shows it. Else it rests until somebody looks.
    if (frame === this.currentFrame && !(this.isLeftBehind && isScenePlaying())) return;
    const previous = this.currentFrame;
    const now = performance.now();
    const lately = now - this.lastSeekAt < SCRUB_WINDOW_MS;
    const scrubbing = lately && Math.abs(frame - previous) > JUMP_FRAMES;
    // On a machine that is busy with other things, frames of a scene that plays can be far apart.
    this.playing = (lately || isScenePlaying()) && frame > previous && !scrubbing;
    this.lastSeekAt = now;
    this.currentFrame = frame;
    this.dirty = true;
    this.leader = this.findLeader(frame);
    if (this.leader) {
      this.displayFrame = frame;
      notePlayheadPicture(this, false);
      return;
    }
    this.touch();
    if (scrubbing && this.scrubTo(frame)) return;
    this.exactSeekTo(frame, previous);
  }

  /** The layer that opened the film first leads, if it is at the same time. */
  private findLeader(frame: number): VideoPreviewSource | null {
    for (const other of sourcesOf(this.asset.id)) {
      if (other === this) return null;
      const isReady = other.packetSink && !other.errored && !other.leader && !other.isLeftBehind;
      if (isReady && Math.abs(other.currentFrame - frame) <= SAME_TIME_FRAMES) return other;
    }
    return null;
  }

  /** The current picture, or null before there is one. */
  toBitmap(): OffscreenCanvas | null {
    const { leader } = this;
    if (leader) {
      // By now all layers were brought to their frames.
      const isTogether =
        leader.mode !== "discarded" && !leader.errored && leader.currentFrame === this.currentFrame;
      if (isTogether) return leader.toBitmap();
      this.leader = null;
      this.returnToFrame();
    } else if (this.isLeftBehind && !this.errored) this.returnToFrame();
    if (this.isDirty && this.displayFrame >= 0) {
      const tile = this.findPicture();
      if (tile && tile !== this.shown) this.show(tile);
      // Others' pictures stand in for its own, and nearer ones may come.
      if (tile && this.hasPicture) this.isDirty = false;
    }
    return this.canvas.width === 0 || this.canvas.height === 0 ? null : this.canvas;
  }

  private returnToFrame() {
    this.touch();
    this.exactSeekTo(this.currentFrame, this.currentFrame);
  }

  /**
   * Layers with the same footage help each other out, and show the same frame at the same time. A film that has shown
   * nothing yet begins with a small picture of about the right moment rather than with another moment.
   */
  private findPicture(): ImageBitmap | null {
    const own = this.cache.findPicture(this.displayFrame, this.tolerance());
    let nearest = own;
    for (const { cache } of nearest?.distance === 0 ? [] : sourcesOf(this.asset.id)) {
      const other = cache.findPicture(this.displayFrame, this.tolerance());
      if (other && (!nearest || other.distance < nearest.distance)) nearest = other;
    }
    this.hasPicture ||= own !== null && nearest === own;
    if (this.hasPicture || !this.track || this.mode === "discarded") return nearest?.picture ?? null;
    const seconds = this.framesToSeconds(this.displayFrame);
    const small = smallPictureNear(this.track, seconds);
    const isNearer =
      small &&
      Math.abs(small.timestamp - seconds) * this.frameRate < (nearest?.distance ?? Infinity) - JUMP_FRAMES;
    return isNearer ? small.picture : (nearest?.picture ?? null);
  }

  private show(picture: ImageBitmap) {
    const { canvas, ctx } = this;
    const { width, height } = picture;
    if (canvas.width !== width || canvas.height !== height) {
      canvas.width = width;
      canvas.height = height;
      ctx.imageSmoothingEnabled = false;
    }
    ctx.clearRect(0, 0, width, height);
    ctx.drawImage(picture, 0, 0);
    this.shown = picture;
    this.pictureCount++;
    noteShownPicture(canvas);
  }

  /** How far from the wanted frame the shown one may be. */
  private tolerance(): number {
    return this.playing || !this.hasPicture ? Number.POSITIVE_INFINITY : NEAREST_TOLERANCE;
  }

  hintDisplayPixels(pixels: number): void {
    (this.leader ?? this).cache.hintDisplayPixels(pixels);
  }

  velkPreviewState() {
    return {
      want: this.displayFrame,
      near: this.cache.findNearest(this.displayFrame, NEAREST_TOLERANCE),
      tiles: this.cache.velkTileCount(),
      mode: this.mode,
    };
  }

  velkFullFrameInfo(): { frame: number; width: number; height: number; tilePixels: number } | null {
    if (this.errored || this.mode === "discarded" || !this.packetSink) return null;
    return {
      frame: this.currentFrame,
      width: this.asset.width ?? 0,
      height: this.asset.height ?? 0,
      tilePixels: this.canvas.width * this.canvas.height,
    };
  }

  async velkDecodeFullFrame(frame: number, software: boolean): Promise<ImageBitmap | null> {
    await playheadServed();
    if (this.decoded && this.decoded.frame === this.cache.findNearest(frame, 0)) {
      const { picture } = this.decoded;
      this.decoded = null;
      const { rotation, mirrored } = this.cache;
      const [width, height] = [picture.displayWidth, picture.displayHeight];
      const size =
        rotation % 180 === 0 ? fullFrameDecodeSize(width, height) : fullFrameDecodeSize(height, width);
      const still = await shrinkFrame(picture, { ...size, rotation, mirrored });
      if (still) return still;
    }
    const work = {};
    notePlayheadPicture(work, true);
    try {
      return await decodeFullFrame(loadPrimaryVideoTrack(this.asset), {
        seconds: this.framesToSeconds(frame) + 0.25 / this.frameRate,
        acceptsTimestamp: (seconds) => {
          const decoded = this.secondsToFrames(seconds);
          return Math.abs(decoded - frame) <= 1 || this.cache.findNearest(frame, 0) === decoded;
        },
        software,
      });
    } finally {
      notePlayheadPicture(work, false);
    }
  }

  dispose(): void {
    if (this.mode === "discarded") return;
    this.mode = "discarded";
    const others = new Set(sourcesOf(this.asset.id));
    others.delete(this);
    if (others.size > 0) sources.set(this.asset.id, others);
    else sources.delete(this.asset.id);
    releaseFullFrames(this);
    this.letGo();
    this.canvas.width = 0;
    this.canvas.height = 0;
  }

  private frameCallback(picture: VideoFrame | ImageBitmap, timestampUs: number) {
    if (this.mode !== "alive") return;
    const frame = this.secondsToFrames(timestampUs / 1e6);
    // Recordings skip frames while nothing changes: the previous picture lasts until this one.
    if (this.lastOutput !== null && !this.leftOutBetween(this.lastOutput, frame) && !this.breaksOff) {
      this.cache.extend(this.lastOutput, frame - 1);
    }
    this.lastOutput = frame;
    this.keepDecoded(picture, frame);
    if (this.isPassedOver(picture, frame)) return;
    this.cache.want(this.displayFrame, !this.playing && !this.isStandIn(frame));
    this.cache.insert(picture, frame);
    this.noteNewPicture();
    if (this.pendingScrub.delete(frame)) this.displayFrame = frame;
  }

  /** Whether a frame was decoded only for others that are made from it. */
  private isPassedOver(picture: VideoFrame | ImageBitmap, frame: number): boolean {
    return this.lastsUntil(picture, frame) < this.firstUseful && !this.isStandIn(frame);
  }

  /** Earlier frames are only decoded for others that are made from them. */
  private get firstUseful(): number {
    return this.playing ? this.displayFrame : this.cache.firstKept;
  }

  private canLeaveOut(packet: EncodedPacket): boolean {
    const end = this.secondsToFrames(packet.timestamp + packet.duration);
    return end <= this.firstUseful && !this.queue.alpha && isDisposable(packet, this.queue.config!);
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

  private keepDecoded(picture: VideoFrame | ImageBitmap, frame: number) {
    // A graphics card's decoder owns few frames, and is quick to make this one again.
    if (this.playing || frame > this.currentFrame || this.queue.alpha || hasGraphicsCard()) return;
    this.decoded?.picture.close();
    // Of many films, hardly one is shown larger than its small pictures.
    this.decoded = this.queue.isOneOfMany ? null : { frame, picture: (picture as VideoFrame).clone() };
  }

  private noteNewPicture() {
    // Those made ahead change nothing on the canvas yet.
    const isShown = !this.dirty && this.cache.findPicture(this.displayFrame, 0)?.picture === this.shown;
    if (!isShown) this.isDirty = true;
    if (this.isServed()) notePlayheadPicture(this, false);
  }

  /** Whether the picture to show is here. */
  private isServed(): boolean {
    return this.cache.findNearest(this.displayFrame, 0) !== null;
  }

  /** Whether to show the frame though it isn't the one wanted: better a late picture than a frozen one, or none. */
  private isStandIn(frame: number): boolean {
    if (this.pendingScrub.has(frame) || (!this.hasPicture && this.cache.velkTileCount() === 0)) return true;
    return this.playing && this.cache.waiting === 0;
  }

  /**
   * The last frame for which this picture can stand, rather too late than too early. It tells the many frames
   * between a key frame and the window from one that lasts into it.
   */
  private lastsUntil(picture: VideoFrame | ImageBitmap, frame: number): number {
    let next = Number.POSITIVE_INFINITY;
    for (const timestamp of this.queue.inFlight) next = Math.min(next, timestamp);
    const duration = "duration" in picture ? picture.duration : null;
    if (next === Number.POSITIVE_INFINITY && duration === null) return next;
    const after = next === Number.POSITIVE_INFINITY ? frame : this.secondsToFrames(next / 1e6);
    return Math.max(after, frame + Math.ceil(((duration ?? 0) / 1e6) * this.frameRate)) - 1;
  }

  private scrubTo(frame: number): boolean {
    const key = this.keyframes?.floor(this.lookupSeconds(frame)) ?? null;
    if (key === null) return false;
    this.scheduleSettle();
    const generation = ++this.seekGeneration;
    const keyFrame = this.secondsToFrames(key);
    if (this.cache.has(keyFrame)) {
      this.displayFrame = keyFrame;
    } else {
      this.pendingScrub.add(keyFrame);
      this.enqueue(() => this.decodeKeyframe(key, generation));
    }
    return true;
  }

  private async decodeKeyframe(seconds: number, generation: number) {
    if (generation !== this.seekGeneration) return;
    const packet = await this.packetSink!.getKeyPacket(seconds, { verifyKeyPackets: true });
    // Shown even when the pointer has moved on, or quick scrubbing would show nothing at all.
    if (this.mode !== "alive" || !packet) return;
    this.closeIterator();
    await this.startDecoderAnew();
    if (this.mode !== "alive") return;
    await this.queue.decode(packet);
    // Decoders hold a frame back until later ones follow, and none does here.
    await this.queue.drain();
  }

  private scheduleSettle() {
    clearTimeout(this.settleTimer);
    this.settleTimer = setTimeout(() => {
      if (this.mode !== "alive" || this.errored) return;
      this.exactSeekTo(this.currentFrame, this.currentFrame);
      notePictureChange();
    }, SETTLE_MS);
  }

  private exactSeekTo(frame: number, previous: number) {
    this.displayFrame = frame;
    this.dirty = true;
    this.pendingScrub.clear();
    const forward = !this.isBlockedFrame(frame) || frame >= previous;
    const generation = ++this.seekGeneration;
    const [left, right] = this.computeWindow(frame, forward);
    this.cache.leftFrameIndex = left;
    this.cache.rightFrameIndex = right;
    this.cache.want(frame, !this.playing && this.hasPicture);
    notePlayheadPicture(this, !this.isServed());
    this.enqueue(async () => {
      try {
        await this.fillCache(frame, forward, generation);
      } finally {
        if (generation === this.seekGeneration) {
          this.cache.want(this.displayFrame, false);
          notePlayheadPicture(this, false);
        }
      }
    });
  }

  /** One step after another; a failed one must not keep the next seek from running. */
  private enqueue(step: () => Promise<void>) {
    this.seekLock = this.seekLock.then(step).catch(() => this.closeIterator());
  }

  private framesToSeconds(frame: number): number {
    return Math.max(this.firstPacketTimestamp, frame / this.frameRate + this.firstPacketTimestamp);
  }

  private secondsToFrames(seconds: number): number {
    return Math.max(0, Math.round((seconds - this.firstPacketTimestamp) * this.frameRate));
  }

  /** Frames rarely lie exactly on the grid: the lookup reaches all that round to this one. */
  private lookupSeconds(frame: number): number {
    return this.framesToSeconds(frame) + 0.49 / this.frameRate;
  }

  private isBlockedFrame(frame: number): boolean {
    if (this.cache.has(frame)) return true;
    for (const timestamp of this.queue.inFlight) {
      if (this.secondsToFrames(timestamp / 1e6) === frame) return true;
    }
    return false;
  }

  /** The frames to keep around one: two thirds lie in the direction of travel. */
  private computeWindow(frame: number, forward: boolean): [number, number] {
    const span = this.cache.capacity - 2;
    const last = this.lastFrameIndex;
    if (last <= span) return [0, last];
    const ahead = Math.round((span * 2) / 3);
    const start = frame - (forward ? span - ahead : ahead);
    const left = Math.max(0, Math.min(start, last - span));
    return [left, Math.min(last, left + span)];
  }

  /** What is missing of the window in the direction of travel, or null when it isn't worth a start. */
  private missingRange(frame: number, forward: boolean): [number, number] | null {
    const { leftFrameIndex: left, rightFrameIndex: right } = this.cache;
    let edge = frame;
    if (forward) {
      while (edge <= right && this.isBlockedFrame(edge)) edge++;
      // No later seek asks for more than the last frames, so they never wait.
      const worthwhile = right - edge > SHORT_FILL || right === this.lastFrameIndex;
      return edge <= right && worthwhile ? [edge, right] : null;
    }
    while (edge >= left && this.cache.has(edge)) edge--;
    const worthwhile = edge - left > SHORT_FILL || left === 0;
    return edge >= left && worthwhile ? [left, edge + BACKWARD_EXTRA] : null;
  }

  private async fillCache(
    frame: number,
    forward: boolean,
    generation: number,
    retried = false,
  ): Promise<void> {
    if (generation !== this.seekGeneration || this.mode !== "alive") return;
    const range = this.missingRange(frame, forward);
    if (!range) return;
    const [from] = range;
    let [, to] = range;
    let wanted = generation;
    /** Also true for a later seek that this fill serves on its way. */
    const stillWanted = () => {
      if (this.mode !== "alive" || this.leader) return false;
      if (wanted === this.seekGeneration) return true;
      const reach = forward ? from + this.cache.capacity : to;
      if (this.pendingScrub.size > 0 || this.displayFrame < from || this.displayFrame > reach) return false;
      wanted = this.seekGeneration;
      if (forward) to = Math.max(to, this.cache.rightFrameIndex);
      return true;
    };

    if (!(await this.canContinueTo(from, to))) {
      const seconds = this.lookupSeconds(from);
      const sink = this.packetSink!;
      const options = { verifyKeyPackets: true };
      const packet =
        (await sink.getKeyPacket(this.keyframes?.floor(seconds) ?? seconds, options)) ??
        (await sink.getFirstKeyPacket(options));
      if (!packet || !stillWanted()) return;
      this.closeIterator();
      await this.startDecoderAnew();
      if (!stillWanted()) return;
      this.iterator = sink.packets(packet);
      if (!this.hasPicture) {
        // The way to the wanted frame can be long. The key frame stands in for it meanwhile.
        await this.queue.decode(packet);
        await this.queue.drain();
        if (!stillWanted()) return;
      }
    } else if (!stillWanted()) return;

    const { iterator, queue } = this;
    const { failures } = queue;
    let beyond = 0;
    let ahead = 0;
    while (iterator) {
      const { value: packet } = await iterator.next();
      if (iterator !== this.iterator) return;
      if (!packet) {
        await this.finishTrack();
        return;
      }
      if (this.canLeaveOut(packet)) {
        this.leftOut.add(this.secondsToFrames(packet.timestamp));
        continue;
      }
      await queue.decode(packet);
      if (queue.failures !== failures) {
        // The decoder broke down and another takes over; it needs a key frame to begin with.
        this.closeIterator();
        if (!retried && stillWanted()) return this.fillCache(frame, forward, this.seekGeneration, true);
        return;
      }
      // A pile of pictures in the making would hold up the canvas, and decoded frames are large.
      if (this.cache.has(this.displayFrame) && ++ahead % AHEAD_PER_FRAME === 0) await nextPageFrame();
      // Frames in store can wait until every film shows the one that is looked at.
      while (!this.playing && this.isServed() && isPlayheadWaiting() && stillWanted()) await nextPageFrame();
      while (this.cache.waiting > this.cache.maxWaiting) await nextPageFrame();
      if (!stillWanted()) return;
      if (to >= this.lastFrameIndex || packet.timestamp < this.framesToSeconds(to)) continue;
      // Decoders hold frames back until later ones follow, and only the next one tells how long a frame lasts.
      const needed = forward ? this.displayFrame : to - BACKWARD_EXTRA;
      if ((this.lastOutput ?? -1) > needed || ++beyond > MAX_BEYOND) return;
    }
  }

  /** Whether reading on from the last packet is the shortest way to the frames. */
  private async canContinueTo(from: number, to: number): Promise<boolean> {
    const last = this.queue.lastSubmitted;
    if (!this.iterator || !this.queue.isAlive || !last) return false;
    if (last.timestamp >= this.framesToSeconds(to)) return false;
    if (this.lastOutput !== null && from <= this.lastOutput) return false;
    const jumpSeconds = JUMP_FRAMES / this.frameRate;
    if (last.timestamp >= this.framesToSeconds(from) - jumpSeconds) return true;
    const seconds = this.lookupSeconds(from);
    const key =
      this.keyframes?.floor(seconds) ??
      (await this.packetSink!.getKeyPacket(seconds, { metadataOnly: true }))?.timestamp;
    return key === undefined || key <= last.timestamp + jumpSeconds;
  }

  private async finishTrack() {
    this.closeIterator();
    await this.queue.drain();
    if (this.mode === "alive" && this.lastOutput !== null) {
      this.cache.extend(this.lastOutput, Math.max(this.lastFrameIndex, this.currentFrame));
      this.isDirty = true;
    }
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

  private closeIterator() {
    void this.iterator?.return().catch(() => {});
    this.iterator = null;
  }

  private touch() {
    this.mode = "alive";
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.idle(), IDLE_MS);
  }

  private idle() {
    if (this.mode !== "alive") return;
    this.mode = "idle";
    this.letGo();
  }

  private letGo() {
    this.seekGeneration += 1;
    notePlayheadPicture(this, false);
    clearTimeout(this.idleTimer);
    clearTimeout(this.settleTimer);
    this.pendingScrub.clear();
    this.lastOutput = null;
    this.decoded?.picture.close();
    this.decoded = null;
    this.cache.dispose();
    this.queue.dispose();
    this.closeIterator();
  }
}
