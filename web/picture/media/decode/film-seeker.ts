import { isScenePlaying } from "@document/loop";
import { nextPageFrame } from "@ground/page";
import type { FrameCacheAtlas } from "./atlas";
import type { FilmCanvas } from "./film-canvas";
import { isPlayheadWaiting, notePlayheadPicture } from "./film-pictures";
import { FilmReader, type FrameTaker, JUMP_FRAMES } from "./film-reader";
import type { FrameTimes } from "./frame-times";

const SCRUB_WINDOW_MS = 250;
const SETTLE_MS = 120;
/** Frames that a fill towards the start runs past the first missing one. */
const BACKWARD_EXTRA = 8;
/** Packets that a fill reads past its end at most to get the frames out of the decoder. */
const MAX_BEYOND = 32;
/** Fewer missing frames wait for the next seek to ask for more. */
const SHORT_FILL = 3;
/** Pictures made ahead of need for each frame that the page shows. */
const AHEAD_PER_FRAME = 3;

/**
 * Has the frames around the playhead read into the cache, or only key frames near it while somebody scrubs.
 *
 * Every seek takes a new generation. Work runs one step after another on `seekLock` and looks after each
 * await whether a later seek still has use for it.
 */
export class FilmSeeker implements FrameTaker {
  /** The frame last sought. */
  currentFrame = -1;
  /** The frame to show: the sought one, or a key frame near it while scrubbing. */
  displayFrame = -1;
  /** Sought from frame to frame: what the playhead has passed won't be asked for soon. */
  playing = false;
  readonly reader: FilmReader;
  readonly pendingScrub = new Set<number>();
  seekGeneration = 0;
  seekLock: Promise<void> = Promise.resolve();
  settleTimer: ReturnType<typeof setTimeout> | undefined;
  lastSeekAt = Number.NEGATIVE_INFINITY;
  /** Not while it rests, or another layer reads the film for it. */
  private isReading = false;

  constructor(
    private readonly times: FrameTimes,
    private readonly cache: FrameCacheAtlas,
    private readonly screen: FilmCanvas,
  ) {
    this.reader = new FilmReader(times, this);
  }

  /** `isRead`: another layer reads the frames there for this one, too. */
  seekTo(frame: number, isRead: boolean): void {
    const previous = this.currentFrame;
    const now = performance.now();
    const lately = now - this.lastSeekAt < SCRUB_WINDOW_MS;
    const scrubbing = lately && Math.abs(frame - previous) > JUMP_FRAMES;
    // On a machine that is busy with other things, frames of a scene that plays can be far apart.
    this.playing = (lately || isScenePlaying()) && frame > previous && !scrubbing;
    this.lastSeekAt = now;
    this.currentFrame = frame;
    this.isReading = !isRead;
    if (isRead) {
      this.showFrame(frame);
      notePlayheadPicture(this.screen, false);
      return;
    }
    this.screen.isDirty = true;
    if (!(scrubbing && this.scrubTo(frame))) this.exactSeekTo(frame, previous);
  }

  /** Reads again what is there no more. */
  returnToFrame(): void {
    this.isReading = true;
    this.exactSeekTo(this.currentFrame, this.currentFrame);
  }

  /** Shows what others have of the film. */
  showFrame(frame: number): void {
    this.displayFrame = frame;
    this.screen.isDirty = true;
  }

  close(): void {
    this.isReading = false;
    this.seekGeneration += 1;
    notePlayheadPicture(this.screen, false);
    clearTimeout(this.settleTimer);
    this.pendingScrub.clear();
    this.reader.close();
  }

  // ---- Scrubbing

  private scrubTo(frame: number): boolean {
    const key = this.reader.keyframes?.floor(this.times.lookupSeconds(frame)) ?? null;
    if (key === null) return false;
    this.scheduleSettle();
    const generation = ++this.seekGeneration;
    const keyFrame = this.times.secondsToFrames(key);
    if (this.cache.has(keyFrame)) {
      this.displayFrame = keyFrame;
    } else {
      this.pendingScrub.add(keyFrame);
      this.enqueue(async () => {
        // Once it is being read it is shown even when the pointer has moved on, or quick scrubbing would show nothing.
        if (generation === this.seekGeneration) await this.reader.decodeKeyframe(key, () => this.isReading);
      });
    }
    return true;
  }

  private scheduleSettle() {
    clearTimeout(this.settleTimer);
    this.settleTimer = setTimeout(() => {
      this.exactSeekTo(this.currentFrame, this.currentFrame);
      this.screen.renew();
    }, SETTLE_MS);
  }

  // ---- The frames around the playhead

  private exactSeekTo(frame: number, previous: number) {
    const { cache } = this;
    this.showFrame(frame);
    this.pendingScrub.clear();
    const forward = !this.isBlockedFrame(frame) || frame >= previous;
    const generation = ++this.seekGeneration;
    const { lastFrameIndex } = this.reader;
    [cache.leftFrameIndex, cache.rightFrameIndex] = cache.computeWindow(frame, forward, lastFrameIndex);
    cache.want(frame, !this.playing && this.screen.hasPicture);
    notePlayheadPicture(this.screen, !this.isServed());
    this.enqueue(async () => {
      try {
        await this.fillCache(frame, forward, generation);
      } finally {
        if (generation === this.seekGeneration) {
          cache.want(this.displayFrame, false);
          notePlayheadPicture(this.screen, false);
        }
      }
    });
  }

  /** One step after another; a failed one must not keep the next seek from running. */
  private enqueue(step: () => Promise<void>) {
    this.seekLock = this.seekLock.then(step).catch(() => this.reader.closeIterator());
  }

  private isBlockedFrame(frame: number): boolean {
    return this.cache.has(frame) || this.reader.isInFlight(frame);
  }

  /** What is missing of the window in the direction of travel, or null when it isn't worth a start. */
  private missingRange(frame: number, forward: boolean): [number, number] | null {
    const { leftFrameIndex: left, rightFrameIndex: right } = this.cache;
    let edge = frame;
    if (forward) {
      while (edge <= right && this.isBlockedFrame(edge)) edge++;
      // No later seek asks for more than the last frames, so they never wait.
      const worthwhile = right - edge > SHORT_FILL || right === this.reader.lastFrameIndex;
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
    if (generation !== this.seekGeneration) return;
    const range = this.missingRange(frame, forward);
    if (!range) return;
    const { reader, cache } = this;
    const [from] = range;
    let [, to] = range;
    let wanted = generation;
    /** Also true for a later seek that this fill serves on its way. */
    const stillWanted = () => {
      if (!this.isReading) return false;
      if (wanted === this.seekGeneration) return true;
      const reach = forward ? from + cache.capacity : to;
      if (this.pendingScrub.size > 0 || this.displayFrame < from || this.displayFrame > reach) return false;
      wanted = this.seekGeneration;
      if (forward) to = Math.max(to, cache.rightFrameIndex);
      return true;
    };

    if (!(await reader.canContinueTo(from, to))) {
      const key = await reader.startBefore(from, stillWanted);
      if (!key) return;
      // The way to the wanted frame can be long. The key frame stands in for it meanwhile.
      if (!this.screen.hasPicture) await reader.decodeAlone(key);
    }
    if (!stillWanted()) return;

    const { failures } = reader.queue;
    let beyond = 0;
    let ahead = 0;
    for await (const packet of reader.readOn()) {
      if (reader.queue.failures !== failures) {
        // The decoder broke down and another takes over; it needs a key frame to begin with.
        reader.closeIterator();
        if (!retried && stillWanted()) await this.fillCache(frame, forward, this.seekGeneration, true);
        return;
      }
      // A pile of pictures in the making would hold up the canvas, and decoded frames are large.
      if (cache.has(this.displayFrame) && ++ahead % AHEAD_PER_FRAME === 0) await nextPageFrame();
      // Frames in store can wait until every film shows the one that is looked at.
      while (!this.playing && this.isServed() && isPlayheadWaiting() && stillWanted()) await nextPageFrame();
      while (cache.waiting > cache.maxWaiting) await nextPageFrame();
      if (!stillWanted()) return;
      if (to >= reader.lastFrameIndex || packet.timestamp < this.times.framesToSeconds(to)) continue;
      // Decoders hold frames back until later ones follow, and only the next one tells how long a frame lasts.
      const needed = forward ? this.displayFrame : to - BACKWARD_EXTRA;
      if ((reader.lastOutput ?? -1) > needed || ++beyond > MAX_BEYOND) return;
    }
  }

  // ---- What comes out of the decoder

  frameCallback(picture: VideoFrame | ImageBitmap, frame: number, unchangedSince: number | null): void {
    const { cache } = this;
    if (unchangedSince !== null) cache.extend(unchangedSince, frame - 1);
    if (!this.playing && frame <= this.currentFrame) this.reader.keepDecoded(picture, frame);
    if (this.isPassedOver(picture, frame)) return;
    cache.want(this.displayFrame, !this.playing && !this.isStandIn(frame));
    cache.insert(picture, frame);
    if (this.pendingScrub.delete(frame)) this.displayFrame = frame;
    this.noteNewPicture();
  }

  filmEnded(unchangedSince: number): void {
    this.cache.extend(unchangedSince, this.reader.lastFrameIndex);
    this.screen.renew();
  }

  noteNewPicture(): void {
    // Those made ahead change nothing on the canvas yet.
    const isShown = this.screen.shows(this.cache.findPicture(this.displayFrame, 0)?.picture);
    if (!isShown) this.screen.renew();
    if (this.isServed()) notePlayheadPicture(this.screen, false);
  }

  /** Whether the picture to show is here. */
  private isServed(): boolean {
    return this.cache.findNearest(this.displayFrame, 0) !== null;
  }

  isPassedOver(picture: VideoFrame | ImageBitmap, frame: number): boolean {
    return this.reader.lastsUntil(picture, frame) < this.firstUseful && !this.isStandIn(frame);
  }

  get firstUseful(): number {
    return this.playing ? this.displayFrame : this.cache.firstKept;
  }

  /** Whether to show the frame though it isn't the one wanted: better a late picture than a frozen one, or none. */
  private isStandIn(frame: number): boolean {
    const hasNone = !this.screen.hasPicture && this.cache.velkTileCount() === 0;
    if (this.pendingScrub.has(frame) || hasNone) return true;
    return this.playing && this.cache.waiting === 0;
  }
}
