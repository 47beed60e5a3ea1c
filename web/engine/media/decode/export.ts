import { type AssetRecord, openMediaInput, readAssetFile } from "@engine/media/source";
import { CanvasSink, type Input, type InputVideoTrack, type WrappedCanvas } from "mediabunny";
import { markMaybeTransparent } from "./transparency";

/** Gives every frame of a video exactly, at its full size, one after another: for films and stills. */
export class VideoExportSource {
  errored = false;
  readonly initialized: Promise<void>;
  input: Input | null = null;
  track: InputVideoTrack | null = null;
  canvasSink: CanvasSink | null = null;
  iterator: AsyncGenerator<WrappedCanvas, void, unknown> | null = null;
  currentCanvas: WrappedCanvas | null = null;
  /** Read ahead: its turn comes once the sought frame reaches it. */
  private next: WrappedCanvas | null = null;
  firstTimestamp = 0;
  software = false;
  alpha = false;
  private disposed = false;
  private readonly frameRate: number;

  constructor(readonly asset: AssetRecord) {
    this.frameRate = asset.frameRate || 30;
    this.initialized = this.initialize();
  }

  private async initialize() {
    try {
      const file = await readAssetFile(this.asset);
      if (this.disposed) return;
      this.input = openMediaInput(file);
      this.track = await this.input.getPrimaryVideoTrack();
      if (!this.track) throw new Error("Video track not found");
      this.firstTimestamp = Math.max(0, await this.track.getFirstTimestamp());
      this.alpha = await this.track.canBeTransparent();
      this.openSink();
    } catch (error) {
      if (this.disposed) return;
      console.error("Error initializing video exporter", error);
      this.errored = true;
    }
  }

  private openSink() {
    this.canvasSink = new CanvasSink(this.track!, {
      // The shown canvas and the one read ahead.
      poolSize: 2,
      alpha: this.alpha,
      decoderOptions: this.software ? { hardwareAcceleration: "prefer-software" } : {},
    });
  }

  /** Settles once the frame is there. `time` counts frames of the document, of which `fps` make a second. */
  async seekTo(time: number, fps: number): Promise<void> {
    await this.initialized;
    if (this.errored || this.disposed) return;
    const frame = Math.round((time / fps) * this.frameRate);
    try {
      await this.readTo(frame);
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
      this.openSink();
      this.currentCanvas = null;
      await this.seekTo(time, fps);
    }
  }

  /** A frame lasts until the next one begins, however long that takes in an irregular recording. */
  private async readTo(frame: number) {
    const current = this.currentCanvas ? this.secondsToFrames(this.currentCanvas.timestamp) : -1;
    if (this.currentCanvas && frame === current) return;
    if (!this.iterator || frame < current) {
      this.closeIterator();
      this.currentCanvas = null;
      this.iterator = this.canvasSink!.canvases(this.framesToSeconds(frame) + 0.49 / this.frameRate);
    }
    while (this.iterator) {
      this.next ??= (await this.iterator.next()).value ?? null;
      if (!this.next) return;
      if (this.currentCanvas && this.secondsToFrames(this.next.timestamp) > frame) return;
      this.currentCanvas = this.next;
      this.next = null;
      if (this.secondsToFrames(this.currentCanvas.timestamp) >= frame) return;
    }
  }

  toBitmap(): HTMLCanvasElement | OffscreenCanvas | null {
    const canvas = this.currentCanvas?.canvas ?? null;
    if (canvas && this.alpha) markMaybeTransparent(canvas);
    return canvas;
  }

  /** Export steps from frame to frame: there is nothing to let go between them. */
  idle(): void {}

  dispose(): void {
    this.disposed = true;
    this.closeIterator();
    this.input?.dispose();
  }

  framesToSeconds(frame: number): number {
    return Math.max(this.firstTimestamp, frame / this.frameRate + this.firstTimestamp);
  }

  secondsToFrames(seconds: number): number {
    return Math.max(0, Math.round((seconds - this.firstTimestamp) * this.frameRate));
  }

  private closeIterator() {
    void this.iterator?.return().catch(() => {});
    this.iterator = null;
    this.next = null;
  }
}
