/*
 * Holds full-size stills for videos whose preview tiles are too coarse for the size they are drawn
 * at. Drawing code calls `pickFullFrame`, which finds the source by its canvas and asks one shared
 * scheduler; the answer is a finished bitmap or null, and null means the preview is drawn. A null
 * answer may start a chain: settle timer, room in the pixel budget, decode, landing, then a wake
 * that makes the drawing code ask again. Requests drive the whole thing, so a frame nobody asks
 * for again is not retried. The scheduler owns the bitmaps and closes them, so callers must not
 * keep one beyond the drawing.
 */
import { isScenePlaying, onPlaybackStopped } from "@document/loop";
import { notePictureChange } from "@document/world/core";
import { registerProjectCacheReset } from "@ground/basics";
import { fullFrameDecodeSize } from "./still";

/** The playhead must rest this long before a full-size frame is decoded. */
const SETTLE_MS = 180;
/**
 * Counted in pixels, not bytes. At a decode size of 3840 × 2160, a frame costs 8,294,400, so four
 * fit (33,177,600) and a fifth needs an eviction.
 */
const MAX_HELD_PIXELS = 40_000_000;
/**
 * A bitmap asked for within this time counts as on screen and is not evicted, or two visible
 * videos could keep throwing each other out.
 */
const EVICT_AFTER_MS = 1500;
const DECODE_LIMIT_MS = 10_000;
/**
 * Failures with no accepted picture in between. Once reached, the source gets no more requests
 * through until it is released.
 */
const MAX_FAILURES = 2;
const BUSY_RETRY_MS = 100;
const REFUSED_RETRY_MS = 2000;
/** How much sharper the video must be than its tile, and how much larger it must be drawn. */
const SHARPER = 1.1;
/**
 * With a tile of 640 × 360 (230,400 pixels), the video needs more than 253,440 pixels and must be
 * drawn on more than 264,960.
 */
const LARGER = 1.15;

export interface FullFrameSource {
  velkFullFrameInfo(): { frame: number; width: number; height: number; tilePixels: number } | null;
  velkDecodeFullFrame(frame: number, software: boolean): Promise<ImageBitmap | null>;
}

export interface FullFrameClock {
  now(): number;
  setTimeout(callback: () => void, delayMs: number): unknown;
  clearTimeout(timer: unknown): void;
}

interface Entry {
  source: FullFrameSource;
  released: boolean;
  /** The frame waited for or being decoded; −1 for none. */
  want: number;
  /**
   * Null whenever no start is pending; `request` relies on that to tell a refused frame from one
   * still waiting.
   */
  timer: unknown;
  /**
   * May differ from `want`: a decode isn't cancelled when the playhead moves on, it is only
   * disowned.
   */
  decoding: number;
  bitmap: ImageBitmap | null;
  bitmapFrame: number;
  cost: number;
  lastUsed: number;
  /** A frame that can't be had: not asked for again. */
  skipFrame: number;
  refusedAt: number;
  failures: number;
  /**
   * A set, so a caller that passes the same function at every redraw is called once.
   */
  wakes: Set<() => void>;
}

/**
 * While playback rests, decodes the shown frame of videos that are drawn larger than their preview tiles.
 * One frame at a time in the whole page, within one budget of pixels.
 */
export class FullFrameDecodeScheduler {
  private readonly entries = new Map<FullFrameSource, Entry>();
  private readonly stopWakes = new Set<() => void>();
  private busy = false;
  private held = 0;

  constructor(
    private readonly clock: FullFrameClock,
    private readonly warn: (message: string, error: unknown) => void,
  ) {}

  get heldPixels(): number {
    return this.held;
  }

  get decoding(): boolean {
    return this.busy;
  }

  /** The full-size picture of the source's current frame, or null until there is one; `wake` tells of it. */
  request(
    source: FullFrameSource,
    { pixels, playing, wake }: { pixels: number; playing: boolean; wake?: () => void },
  ): ImageBitmap | null {
    let entry = this.entries.get(source);
    if (playing) {
      // Playback changes the frame constantly, so the bitmap is given back at once and the budget
      // is free. The wake is kept apart from the entry, as there may be no entry yet.
      if (entry) {
        this.stand(entry);
        this.drop(entry);
      }
      if (wake) this.stopWakes.add(wake);
      return null;
    }
    const info = source.velkFullFrameInfo();
    if (!info || info.frame < 0 || info.tilePixels <= 0) return null;
    // Who draws it small, as a panel's preview does, leaves the canvas its wish.
    if (info.width * info.height <= SHARPER * info.tilePixels || pixels <= LARGER * info.tilePixels)
      return null;
    if (!entry) {
      entry = {
        source,
        released: false,
        want: -1,
        timer: null,
        decoding: -1,
        bitmap: null,
        bitmapFrame: -1,
        cost: 0,
        lastUsed: 0,
        skipFrame: -1,
        refusedAt: Number.NEGATIVE_INFINITY,
        failures: 0,
        wakes: new Set(),
      };
      this.entries.set(source, entry);
    }
    const { frame, width, height } = info;
    const now = this.clock.now();
    // Asking is also what keeps a bitmap alive: `lastUsed` is what `makeRoom` judges by.
    if (entry.bitmap && entry.bitmapFrame === frame) {
      entry.lastUsed = now;
      return entry.bitmap;
    }
    if (entry.failures >= MAX_FAILURES || entry.skipFrame === frame) return null;
    if (wake) entry.wakes.add(wake);
    if (entry.want !== frame) {
      // Each new frame restarts the wait, so scrubbing over ten frames in quick succession decodes
      // only the last. The old bitmap goes now, since it shows another frame.
      this.stand(entry);
      this.drop(entry);
      entry.want = frame;
      entry.refusedAt = Number.NEGATIVE_INFINITY;
      this.startIn(entry, width, height, SETTLE_MS);
    } else if (!entry.timer && entry.decoding !== frame && now - entry.refusedAt >= REFUSED_RETRY_MS) {
      this.startIn(entry, width, height, 0);
    }
    return null;
  }

  playbackStopped(): void {
    // Copied and emptied first, because a wake may lead to a new request that adds itself again.
    const wakes = [...this.stopWakes];
    this.stopWakes.clear();
    for (const wake of wakes) wake();
  }

  release(source: FullFrameSource): void {
    const entry = this.entries.get(source);
    if (!entry) return;
    // A decode under way still holds this entry; the flag makes it close its bitmap on landing. A
    // later request for the same source gets a fresh entry.
    entry.released = true;
    this.stand(entry);
    this.drop(entry);
    entry.wakes.clear();
    this.entries.delete(source);
  }

  clear(): void {
    for (const source of [...this.entries.keys()]) this.release(source);
    this.stopWakes.clear();
  }

  private startIn(entry: Entry, width: number, height: number, delayMs: number) {
    entry.timer = this.clock.setTimeout(() => {
      // Cleared before `start`, which may set a new timer when another decode is busy; clearing
      // afterwards would lose that one.
      entry.timer = null;
      this.start(entry, width, height);
    }, delayMs);
  }

  /** Stops waiting; a decode under way finds itself unwanted when it lands. */
  private stand(entry: Entry) {
    if (entry.timer) this.clock.clearTimeout(entry.timer);
    entry.timer = null;
    entry.want = -1;
  }

  private drop(entry: Entry) {
    entry.bitmap?.close();
    // The cost is zeroed below, so dropping twice doesn't subtract twice.
    this.held -= entry.cost;
    entry.bitmap = null;
    entry.bitmapFrame = -1;
    entry.cost = 0;
  }

  private makeRoom(entry: Entry, cost: number): boolean {
    if (cost > MAX_HELD_PIXELS) return false;
    const now = this.clock.now();
    // Longest unused first. Bitmaps dropped here stay dropped even if there still isn't enough
    // room in the end.
    const idle = [...this.entries.values()]
      .filter((other) => other !== entry && other.bitmap && now - other.lastUsed >= EVICT_AFTER_MS)
      .sort((a, b) => a.lastUsed - b.lastUsed);
    while (this.held + cost > MAX_HELD_PIXELS) {
      const oldest = idle.shift();
      if (!oldest) return false;
      this.drop(oldest);
    }
    return true;
  }

  private start(entry: Entry, width: number, height: number) {
    // Also catches a timer that outlived its need: if the playhead leaves a frame and returns
    // during its decode, the landing serves the request and the settle timer finds `want` at −1.
    if (entry.released || entry.want < 0) return;
    if (this.busy) return this.startIn(entry, width, height, BUSY_RETRY_MS);
    const size = fullFrameDecodeSize(width, height);
    const cost = size.width * size.height;
    if (!this.makeRoom(entry, cost)) {
      // `want` stays set, so a later request for the same frame tries again after the refusal
      // pause, without settling anew.
      entry.refusedAt = this.clock.now();
      return;
    }
    this.busy = true;
    entry.decoding = entry.want;
    const frame = entry.want;
    this.decode(entry, frame).then(
      (bitmap) => this.landed(entry, frame, cost, bitmap),
      (error) => this.failed(entry, frame, error),
    );
  }

  private decode({ source }: Entry, frame: number): Promise<ImageBitmap | null> {
    return new Promise((resolve, reject) => {
      let late = false;
      // One limit for both attempts, the second of which asks for software decoding. A bitmap that
      // comes after it has no taker, so it is closed here.
      const timer = this.clock.setTimeout(() => {
        late = true;
        reject(new Error("full frame decode timed out"));
      }, DECODE_LIMIT_MS);
      source
        .velkDecodeFullFrame(frame, false)
        .catch(() => source.velkDecodeFullFrame(frame, true))
        .then((bitmap) => (late ? bitmap?.close() : resolve(bitmap)), reject)
        .finally(() => this.clock.clearTimeout(timer));
    });
  }

  private landed(entry: Entry, frame: number, cost: number, bitmap: ImageBitmap | null) {
    this.busy = false;
    entry.decoding = -1;
    if (entry.released || entry.want !== frame) {
      bitmap?.close();
      return;
    }
    entry.want = -1;
    if (!bitmap) {
      entry.skipFrame = frame;
      entry.wakes.clear();
      return;
    }
    entry.failures = 0;
    this.drop(entry);
    entry.bitmap = bitmap;
    entry.bitmapFrame = frame;
    entry.cost = cost;
    entry.lastUsed = this.clock.now();
    // Counted only now. The room made before the decode is still there, since `busy` lets no other
    // decode add to it.
    this.held += cost;
    const wakes = [...entry.wakes];
    entry.wakes.clear();
    for (const wake of wakes) wake();
  }

  private failed(entry: Entry, frame: number, error: unknown) {
    this.busy = false;
    entry.decoding = -1;
    if (entry.released) return;
    if (entry.want === frame) entry.want = -1;
    entry.skipFrame = frame;
    entry.failures += 1;
    entry.wakes.clear();
    // Equality rather than "at least", so that a further failure doesn't warn again.
    if (entry.failures === MAX_FAILURES) {
      this.warn("[velk] paused full-size frames off for this video, it keeps its normal preview", error);
    }
  }
}

const scheduler = new FullFrameDecodeScheduler(
  {
    now: () => performance.now(),
    setTimeout: (callback, delayMs) => setTimeout(callback, delayMs),
    clearTimeout: (timer) => clearTimeout(timer as ReturnType<typeof setTimeout>),
  },
  (message, error) => console.warn(message, error),
);
registerProjectCacheReset(() => scheduler.clear());

const sources = new WeakMap<object, FullFrameSource>();

/** Previews tell which canvas is theirs, so that drawing code can pass the canvas alone. */
export const registerFullFrameSource = (canvas: object, source: FullFrameSource): void =>
  void sources.set(canvas, source);

export const releaseFullFrames = (source: FullFrameSource): void => scheduler.release(source);

let hearsStops = false;

function request(source: FullFrameSource, pixels: number, wake?: () => void): ImageBitmap | null {
  // Subscribed with the first request instead of on import, and only once.
  if (!hearsStops) {
    hearsStops = true;
    onPlaybackStopped(() => scheduler.playbackStopped());
  }
  return scheduler.request(source, { pixels, playing: isScenePlaying(), wake });
}

let switchedOff: boolean | undefined;

function isFullFrameOff(): boolean {
  if (switchedOff === undefined) {
    try {
      // Read once and remembered, so a change takes effect after a reload. Where storage access
      // throws, full frames stay on.
      switchedOff = localStorage.getItem("velk.fullFrame") === "off";
    } catch {
      switchedOff = false;
    }
  }
  return switchedOff;
}

type Picture = CanvasImageSource;

/** The picture to draw for a video: its full-size frame when there is one, else the preview itself. */
export function pickFullFrame<T extends Picture | null | undefined>(
  mode: string,
  picture: T,
  pixels: number,
): T | ImageBitmap {
  if (!picture || mode !== "realtime" || isFullFrameOff()) return picture;
  const source = sources.get(picture);
  return (source && request(source, pixels, notePictureChange)) || picture;
}
