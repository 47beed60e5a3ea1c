import { type AssetRecord, openMediaInput, readAssetFile } from "@document/sources";
import type { Input, InputVideoTrack, VideoSample } from "mediabunny";
import { FrameTimes, pictureAt } from "./frame-times";
import { copySample, paintSample } from "./paint-sample";
import { noteShownPicture } from "./shown-picture";
import { markMayHaveAlpha } from "./transparency";

/** Of a film that is shown in steps, the frame of the next step is made ready, but not over any distance. */
const LONGEST_STEP = 4;

interface ReadFrame {
  index: number;
  sample: VideoSample;
  /** Its colours, once they are asked for. */
  copied?: ReturnType<typeof copySample>;
}

/** Gives every frame of a video exactly, at its full size: for films and stills. */
export class VideoExportSource {
  errored = false;
  readonly initialized: Promise<void>;
  readonly canvas = new OffscreenCanvas(0, 0);
  private context!: OffscreenCanvasRenderingContext2D;
  input: Input | null = null;
  track: InputVideoTrack | null = null;
  iterator: AsyncGenerator<VideoSample, void, unknown> | null = null;
  /** The frame on the canvas; −1 before there is one. */
  currentFrame = -1;
  /** Read ahead: their turn comes once the sought frame reaches them. */
  private next: ReadFrame[] = [];
  /** The frame last sought, and how far that was from the one before. */
  private sought = -1;
  private step = 0;
  software = false;
  alpha = false;
  private disposed = false;
  private seeking: Promise<void>;
  private readonly times: FrameTimes;

  constructor(readonly asset: AssetRecord) {
    this.times = new FrameTimes(asset.frameRate || 30);
    this.initialized = this.initialize();
    this.seeking = this.initialized;
  }

  private async initialize() {
    try {
      const file = await readAssetFile(this.asset);
      if (this.disposed) return;
      const input = await openMediaInput(file);
      if (this.disposed) return input.dispose();
      this.input = input;
      const track = await this.input.getPrimaryVideoTrack();
      if (!track) throw new Error("Video track not found");
      const firstTimestamp = await track.getFirstTimestamp();
      this.times.firstPacketTimestamp = Math.max(0, firstTimestamp);
      this.alpha = await track.canBeTransparent();
      if (this.alpha) markMayHaveAlpha(this.canvas);
      // Drawing an opaque canvas is mere copying.
      this.context = this.canvas.getContext("2d", { alpha: this.alpha })!;
      this.canvas.width = await track.getDisplayWidth();
      this.canvas.height = await track.getDisplayHeight();
      this.track = track;
    } catch (error) {
      if (this.disposed) return;
      console.error("Error initializing video exporter", error);
      this.errored = true;
    }
  }

  /** Settles once the frame is there. `time` counts frames of the document, of which `fps` make a second. */
  seekTo(time: number, fps: number): Promise<void> {
    const frame = pictureAt(time / fps, this.times.frameRate);
    // Several parts of a frame's preparation may ask; two reading at once would take each other's frames.
    const sought = this.seeking.then(() => this.seekFrame(frame));
    this.seeking = sought.then(() => this.readAhead(frame));
    return sought;
  }

  private async seekFrame(frame: number): Promise<void> {
    if (this.errored || this.disposed) return;
    try {
      await this.readTo(frame);
      if (this.disposed) this.closeIterator();
    } catch (error) {
      this.closeIterator();
      if (this.disposed) return;
      const name = this.asset.name || this.asset.id;
      if (this.software) {
        console.warn(`[velk] export video seek failed for ${name} — reopening at the next frame`, error);
        return;
      }
      console.warn(
        `[velk] export video decode failed for ${name} — switching it to the software decoder`,
        error,
      );
      this.software = true;
      this.currentFrame = -1;
      await this.seekFrame(frame);
    }
  }

  /** A frame lasts until the next one begins, however long that takes in an irregular recording. */
  private async readTo(frame: number) {
    if (frame === this.currentFrame) return;
    if (!this.iterator || frame < this.currentFrame) {
      this.closeIterator();
      this.currentFrame = -1;
      const { VideoSampleSink } = await import("mediabunny");
      const sink = new VideoSampleSink(
        this.track!,
        this.software ? { hardwareAcceleration: "prefer-software" } : {},
      );
      this.iterator = sink.samples(this.times.lookupSeconds(frame));
    }
    let found: ReadFrame | null = null;
    try {
      while (true) {
        const next = this.next[0] ?? (await this.readNext());
        if (!next || (next.index > frame && (found || this.currentFrame >= 0))) break;
        found?.sample.close();
        found = next;
        this.next.shift();
        if (next.index >= frame) break;
      }
      if (!found) return;
      // Of a recorded window that was made larger, or a phone that was turned, pictures differ in size.
      const { displayWidth: width, displayHeight: height } = found.sample;
      if (width !== this.canvas.width || height !== this.canvas.height)
        Object.assign(this.canvas, { width, height });
      await paintSample(this.context, found.sample, found.copied);
      noteShownPicture(this.canvas);
      this.currentFrame = found.index;
    } finally {
      found?.sample.close();
    }
  }

  private async readNext(): Promise<ReadFrame | null> {
    const { value: sample } = await this.iterator!.next();
    if (!sample) return null;
    const frame = { sample, index: this.times.secondsToFrames(sample.timestamp) };
    this.next.push(frame);
    return frame;
  }

  /** Has the next frame's colours copied while this one is drawn. */
  private async readAhead(from: number) {
    // A still needs no other frame.
    if (from !== this.sought) this.step = this.sought < 0 ? 0 : from - this.sought;
    this.sought = from;
    if (!this.iterator || this.step < 1 || this.step > LONGEST_STEP) return;
    const frame = from + this.step;
    try {
      while ((this.next.at(-1)?.index ?? -1) < frame) if (!(await this.readNext())) return;
      const next = this.next.findLast(({ index }) => index <= frame);
      if (next) next.copied ??= copySample(next.sample);
    } catch {
      // Who seeks that frame meets the same fault, and goes on from there.
      this.closeIterator();
    } finally {
      if (this.disposed) this.closeIterator();
    }
  }

  /** The frame last sought, or null before there is one. */
  toBitmap(): OffscreenCanvas | null {
    return this.currentFrame >= 0 ? this.canvas : null;
  }

  /** Export steps from frame to frame: there is nothing to let go between them. */
  idle(): void {}

  dispose(): void {
    this.disposed = true;
    this.closeIterator();
    this.input?.dispose();
    this.canvas.width = 0;
    this.canvas.height = 0;
  }

  private closeIterator() {
    void this.iterator?.return().catch(() => {});
    this.iterator = null;
    for (const { sample } of this.next.splice(0)) sample.close();
  }
}
