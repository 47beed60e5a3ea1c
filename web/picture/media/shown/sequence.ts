/*
 * Turns a playhead position into one picture of a folder and keeps it on a canvas that `toBitmap`
 * hands out. With a cache, `seekTo` draws what is already decoded, then queues `fill` to decode
 * the window around that frame, and each new seek ends the fills before it. Without one, it
 * returns a promise that is fulfilled after the exact picture's turn. Both ways queue on
 * `seekLock`, so pictures are decoded one after another. `getSequenceDecoder` keeps one decoder
 * per entity and replaces it when the asset changes.
 */
import { type AssetRecord, listFramePictures, noteMediaFault, SEQUENCE_FRAME_RATE } from "@document/sources";
import { type EditorWorld, notePictureChange } from "@document/world/core";
import { FilmCanvas, FrameCacheAtlas, pictureAt } from "../decode";
import { assetOf, dropDecoder, heldDecoder, holdDecoder } from "./slots";

const TILE_PIXELS = 720 * 720;
const TILE_COUNT = 49;
const IDLE_MS = 10_000;

/** Plays a folder of numbered pictures. */
export class FrameSequenceDecoder {
  frames: FileSystemFileHandle[] = [];
  currentFrame = 0;
  errored = false;
  mode: "alive" | "idle" | "discarded" = "alive";
  readonly initialized: Promise<void>;
  /**
   * -1 while no picture from the cache is on the canvas, so that `present` draws the next one it
   * finds.
   */
  lastRenderedFrame = -1;
  seekGeneration = 0;
  idleTimer: ReturnType<typeof setTimeout> | undefined;
  seekLock: Promise<void> = Promise.resolve();
  readonly cache = new FrameCacheAtlas({ pixels: TILE_PIXELS, count: TILE_COUNT });
  private readonly screen = new FilmCanvas();

  /** `hasCache` is off for films, which take every frame once, exactly and at its full size. */
  constructor(
    readonly asset: AssetRecord,
    public hasCache: boolean,
  ) {
    this.initialized = this.initialize();
  }

  private async initialize() {
    // Failures end here, so `initialized` is fulfilled even then, with `frames` empty.
    try {
      if (this.asset.directoryHandle) this.frames = await listFramePictures(this.asset.directoryHandle);
      if (this.frames.length === 0) throw new Error("No frames found");
    } catch (error) {
      noteMediaFault(this.asset, "Error opening image sequence", error);
      this.errored = true;
    }
    notePictureChange();
  }

  /** `time` counts frames of the document, of which `rate` make a second. Films wait for the promise. */
  seekTo(time: number, rate: number): Promise<void> | undefined {
    // Frame 60 at a `rate` of 30 is second 2, which is then looked up at the sequence's own rate.
    const sought = pictureAt(time / rate, this.asset.frameRate ?? SEQUENCE_FRAME_RATE);
    if (!this.hasCache) {
      this.seekLock = this.seekLock.then(() => this.showExactly(sought));
      return this.seekLock;
    }
    if (this.errored || this.frames.length === 0 || this.mode === "discarded") return;
    // Past the end the last picture stays: of 100 files, a sought 130 gives 99.
    const frame = Math.min(sought, this.frames.length - 1);
    this.present(frame);
    const same = frame === this.currentFrame;
    // A resting playhead must not reach `touch`, or the idle timer would start anew with each
    // call. Once idle, the canvas still shows the frame, though the cache is empty.
    if (same && (this.mode === "idle" || this.cache.has(frame))) return;
    this.touch();
    const generation = ++this.seekGeneration;
    // From frame 10, a cached 8 counts as backwards and fills from `left` to 8; an uncached 8
    // fills from 8 to `right`.
    const forward = !this.cache.has(frame) || frame >= this.currentFrame;
    this.currentFrame = frame;
    const [left, right] = this.cache.computeWindow(frame, forward, this.frames.length - 1);
    this.cache.leftFrameIndex = left;
    this.cache.rightFrameIndex = right;
    const [from, to] = forward ? [frame, right] : [left, frame];
    // The catch keeps one failed fill from blocking all seeks queued after it.
    this.seekLock = this.seekLock.then(() => this.fill(from, to, generation)).catch(() => {});
  }

  toBitmap(): OffscreenCanvas | null {
    return this.screen.toBitmap();
  }

  dispose(): void {
    if (this.mode === "discarded") return;
    this.mode = "discarded";
    this.seekGeneration += 1;
    clearTimeout(this.idleTimer);
    this.cache.dispose();
    this.screen.clear();
    this.lastRenderedFrame = -1;
  }

  private async decode(frame: number): Promise<ImageBitmap | null> {
    const handle = this.frames[frame];
    if (!handle) return null;
    try {
      return await createImageBitmap(await handle.getFile());
    } catch {
      return null; // A broken frame leaves the one before it on the canvas.
    }
  }

  private async showExactly(frame: number) {
    await this.initialized;
    // With no files this asks for -1, which has no handle and gives null.
    const bitmap = await this.decode(Math.min(frame, this.frames.length - 1));
    if (!bitmap) return;
    if (this.mode !== "discarded") {
      this.drawPicture(bitmap);
      // A later cached seek must not take the canvas for one of its own.
      this.lastRenderedFrame = -1;
    }
    bitmap.close();
  }

  private async fill(from: number, to: number, generation: number) {
    for (let frame = from; frame <= to; frame++) {
      if (generation !== this.seekGeneration) return;
      if (this.cache.has(frame)) continue;
      const bitmap = await this.decode(frame);
      if (!bitmap) continue;
      // The generation isn't asked again here: a picture decoded for an overtaken seek is still
      // kept, so quick seeking makes progress.
      if (this.mode === "alive") {
        this.cache.insert(bitmap, frame);
        // Draws the frame sought last, not the one just decoded, and only once its tile is there.
        this.present(this.currentFrame);
      }
      bitmap.close();
    }
  }

  private present(frame: number) {
    const tile = frame === this.lastRenderedFrame ? undefined : this.cache.findTile(frame);
    if (!tile) return;
    this.drawPicture(tile);
    this.lastRenderedFrame = frame;
  }

  private drawPicture(picture: ImageBitmap) {
    this.screen.show(picture);
    notePictureChange();
  }

  private touch() {
    this.mode = "alive";
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => {
      if (this.mode !== "alive") return;
      this.mode = "idle";
      // Stops a running fill before its next picture, which would otherwise be decoded for
      // nothing.
      this.seekGeneration += 1;
      this.cache.dispose();
    }, IDLE_MS);
  }
}

export function getSequenceDecoder(
  world: EditorWorld,
  eid: number,
  cached = true,
): FrameSequenceDecoder | null {
  const asset = assetOf(world, eid);
  if (asset === undefined) return null;
  // A null asset comes here too, so media gone from the project loses its decoder.
  if (asset?.type !== "SEQUENCE") {
    dropDecoder(world, eid, "SequenceDecoder");
    return null;
  }
  const current = heldDecoder<FrameSequenceDecoder>(world, eid, "SequenceDecoder");
  if (current?.asset === asset) {
    current.hasCache = cached;
    return current;
  }
  // `holdDecoder` overwrites the slot without disposing, so the old one has to go first.
  dropDecoder(world, eid, "SequenceDecoder");
  const decoder = new FrameSequenceDecoder(asset, cached);
  holdDecoder(world, eid, "SequenceDecoder", decoder);
  return decoder;
}
