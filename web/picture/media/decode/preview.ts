import { isScenePlaying } from "@document/loop";
import { type AssetRecord, loadPrimaryVideoTrack, noteMediaFault } from "@document/sources";
import { notePictureChange } from "@document/world/core";
import { nextPageFrame } from "@ground/page";
import type { InputVideoTrack } from "mediabunny";
import { FrameCacheAtlas } from "./atlas";
import { FilmCanvas } from "./film-canvas";
import { notePlayheadPicture, playheadServed, smallPictureNear } from "./film-pictures";
import { JUMP_FRAMES } from "./film-reader";
import { FilmSeeker } from "./film-seeker";
import { FrameTimes, pictureAt } from "./frame-times";
import { registerFullFrameSource, releaseFullFrames } from "./full-frames";
import type { VideoDecodeQueue } from "./queue";
import { prepareShrinking, shrinkFrame } from "./shrink";
import { decodeFullFrame, fullFrameDecodeSize } from "./still";
import { markMayHaveAlpha } from "./transparency";

const IDLE_MS = 10_000;
const NEAREST_TOLERANCE = 4;
const MAX_TILE_PIXELS = 1280 * 720;
const TILE_BUDGET = 768 * 432 * 81;
/** Layers that show one film at the same time may be brought to the next frame one after the other. */
const SAME_TIME_FRAMES = 4;

/** The open previews of each asset. */
const sources = new Map<string, Set<VideoPreviewSource>>();
const sourcesOf = (assetId: string): ReadonlySet<VideoPreviewSource> => sources.get(assetId) ?? new Set();

// After a reload, the new page would share its memory with pictures and decoders that nobody has taken back yet.
globalThis.addEventListener?.("pagehide", ({ persisted }) => {
  if (persisted) return;
  for (const source of [...sources.values()].flatMap((same) => [...same])) source.dispose();
});

/**
 * Shows a video at the playhead while a person edits. It keeps a window of small pictures around the current
 * frame, answers fast scrubbing from key frames, and lets go of its decoder after ten quiet seconds. Layers that
 * show the same film help each other out.
 */
export class VideoPreviewSource {
  errored = false;
  mode: "alive" | "idle" | "discarded" = "alive";
  readonly initialized: Promise<void>;
  readonly cache: FrameCacheAtlas;
  private readonly times: FrameTimes;
  private readonly screen = new FilmCanvas(() => {
    // Layers that show the same film go by each other's pictures.
    for (const source of sourcesOf(this.asset.id)) source.noteChange(source);
  });
  private readonly seeker: FilmSeeker;
  private track: InputVideoTrack | null = null;
  /** Whether frames can be sought. */
  private isReady = false;
  private idleTimer: ReturnType<typeof setTimeout> | undefined;
  /** Another layer that shows the same frames of the film: its decoder and pictures serve both. */
  private leader: VideoPreviewSource | null = null;

  /** `noteChange` hears when there may be another picture to draw. */
  constructor(
    readonly asset: AssetRecord,
    private readonly noteChange: (source: VideoPreviewSource) => void = notePictureChange,
  ) {
    const pixels = Math.min((asset.width || 1280) * (asset.height || 720), MAX_TILE_PIXELS);
    const count = Math.min(81, Math.max(30, Math.floor(TILE_BUDGET / pixels)));
    this.cache = new FrameCacheAtlas({ pixels, count }, () => this.seeker.noteNewPicture());
    this.times = new FrameTimes(asset.frameRate || 30);
    this.seeker = new FilmSeeker(this.times, this.cache, this.screen);
    registerFullFrameSource(this.screen.canvas, this);
    sources.set(asset.id, new Set(sourcesOf(asset.id)).add(this));
    notePlayheadPicture(this.screen, true);
    this.initialized = this.initialize();
    // By then the playhead has asked for a frame, if it is within the clip.
    void this.initialized
      .then(nextPageFrame)
      .then(nextPageFrame)
      .then(() => {
        if (this.currentFrame < 0) notePlayheadPicture(this.screen, false);
      });
  }

  /** The frame last sought. */
  get currentFrame(): number {
    return this.seeker.currentFrame;
  }

  get queue(): VideoDecodeQueue {
    return this.seeker.reader.queue;
  }

  /** How many pictures its canvas has shown. */
  get pictureCount(): number {
    return this.screen.pictureCount;
  }

  private async initialize() {
    const { asset, cache } = this;
    try {
      prepareShrinking();
      const track = await loadPrimaryVideoTrack(asset);
      if (!track) throw new Error("Video track not found");
      this.track = track;
      notePictureChange();
      await this.seeker.reader.open(track, asset.duration);
      if (this.queue.alpha) markMayHaveAlpha(this.screen.canvas);
      cache.shapes.rotation = await track.getRotation();
      cache.shapes.mirrored = await track.getFlip();
      if (this.mode === "discarded") return;
      this.isReady = true;
      this.screen.renew();
    } catch (error) {
      noteMediaFault(asset, "Error initializing video decoder", error);
      this.errored = true;
      notePictureChange();
    }
  }

  /** Before the frame is drawn that shows it. `time` counts frames of the document, of which `fps` make a second. */
  seekTo(time: number, fps: number): void {
    if (this.errored || this.mode === "discarded") return;
    const { seeker } = this;
    const sought = pictureAt(time / fps, this.times.frameRate);
    if (!this.isReady) {
      // Until it can decode, what others have of the film stands in.
      if (sought !== seeker.displayFrame) seeker.showFrame(sought);
      return;
    }
    const frame = Math.min(sought, seeker.reader.lastFrameIndex);
    // A scene that plays soon shows it. Else it rests until somebody looks.
    if (frame === this.currentFrame && !(this.isLeftBehind && isScenePlaying())) return;
    this.leader = this.findLeader(frame);
    if (!this.leader) this.touch();
    seeker.seekTo(frame, this.leader !== null);
  }

  /** The layer that opened the film first leads, if it is at the same time. */
  private findLeader(frame: number): VideoPreviewSource | null {
    for (const other of sourcesOf(this.asset.id)) {
      if (other === this) return null;
      const isReady = other.isReady && !other.errored && !other.leader && !other.isLeftBehind;
      if (isReady && Math.abs(other.currentFrame - frame) <= SAME_TIME_FRAMES) return other;
    }
    return null;
  }

  /** The current picture, or null before there is one. */
  toBitmap(): OffscreenCanvas | null {
    const { leader, screen } = this;
    if (leader) {
      // By now all layers were brought to their frames.
      const isTogether =
        leader.mode !== "discarded" && !leader.errored && leader.currentFrame === this.currentFrame;
      if (isTogether) return leader.toBitmap();
      this.leader = null;
      this.returnToFrame();
    } else if (this.isLeftBehind && !this.errored) this.returnToFrame();
    if (screen.isDirty && this.seeker.displayFrame >= 0) {
      const picture = this.findPicture();
      if (picture) screen.show(picture);
      // Others' pictures stand in for its own, and nearer ones may come.
      if (picture && screen.hasPicture) screen.isDirty = false;
    }
    return screen.toBitmap();
  }

  /** It let go of everything before the frame last sought was on its canvas, as nobody looked at it then. */
  private get isLeftBehind(): boolean {
    return this.mode === "idle" && this.screen.isDirty;
  }

  private returnToFrame() {
    this.touch();
    this.seeker.returnToFrame();
  }

  /**
   * Layers with the same footage help each other out, and show the same frame at the same time. A film that has shown
   * nothing yet begins with a small picture of about the right moment rather than with another moment.
   */
  private findPicture(): ImageBitmap | null {
    const { screen, times } = this;
    const { displayFrame, playing } = this.seeker;
    const tolerance = playing || !screen.hasPicture ? Number.POSITIVE_INFINITY : NEAREST_TOLERANCE;
    const own = this.cache.findPicture(displayFrame, tolerance);
    let nearest = own;
    for (const { cache } of nearest?.distance === 0 ? [] : sourcesOf(this.asset.id)) {
      const other = cache.findPicture(displayFrame, tolerance);
      if (other && (!nearest || other.distance < nearest.distance)) nearest = other;
    }
    screen.hasPicture ||= own !== null && nearest === own;
    if (screen.hasPicture || !this.track || this.mode === "discarded") return nearest?.picture ?? null;
    const seconds = times.framesToSeconds(displayFrame);
    const small = smallPictureNear(this.track, seconds);
    const isNearer =
      small &&
      Math.abs(small.timestamp - seconds) * times.frameRate < (nearest?.distance ?? Infinity) - JUMP_FRAMES;
    return isNearer ? small.picture : (nearest?.picture ?? null);
  }

  hintDisplayPixels(pixels: number): void {
    (this.leader ?? this).cache.shapes.hintDisplayPixels(pixels);
  }

  velkPreviewState() {
    const { displayFrame } = this.seeker;
    return {
      want: displayFrame,
      near: this.cache.findNearest(displayFrame, NEAREST_TOLERANCE),
      tiles: this.cache.velkTileCount(),
      mode: this.mode,
    };
  }

  velkFullFrameInfo(): { frame: number; width: number; height: number; tilePixels: number } | null {
    if (this.errored || this.mode === "discarded" || !this.isReady) return null;
    const { canvas } = this.screen;
    return {
      frame: this.currentFrame,
      width: this.asset.width ?? 0,
      height: this.asset.height ?? 0,
      tilePixels: canvas.width * canvas.height,
    };
  }

  async velkDecodeFullFrame(frame: number, software: boolean): Promise<ImageBitmap | null> {
    await playheadServed();
    const { cache, times } = this;
    const decoded = this.seeker.reader.takeDecoded(cache.findNearest(frame, 0));
    const still = decoded && (await this.shrinkToFullSize(decoded));
    if (still) return still;
    const work = {};
    notePlayheadPicture(work, true);
    try {
      return await decodeFullFrame(loadPrimaryVideoTrack(this.asset), {
        seconds: times.framesToSeconds(frame) + 0.25 / times.frameRate,
        acceptsTimestamp: (seconds) => {
          const found = times.secondsToFrames(seconds);
          return Math.abs(found - frame) <= 1 || cache.findNearest(frame, 0) === found;
        },
        software,
      });
    } finally {
      notePlayheadPicture(work, false);
    }
  }

  private shrinkToFullSize(picture: VideoFrame): Promise<ImageBitmap | null> {
    const { rotation, mirrored } = this.cache.shapes;
    const [width, height] = [picture.displayWidth, picture.displayHeight];
    const size =
      rotation % 180 === 0 ? fullFrameDecodeSize(width, height) : fullFrameDecodeSize(height, width);
    return shrinkFrame(picture, { ...size, rotation, mirrored });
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
    this.screen.clear();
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
    clearTimeout(this.idleTimer);
    this.seeker.close();
    this.cache.dispose();
  }
}
