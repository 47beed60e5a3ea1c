import { notePictureChange } from "@document/world/core";
import { noteShownPicture } from "./shown-picture";

/** What the renderer draws of a film; it keeps its last picture when everything else is let go. */
export class FilmCanvas {
  readonly canvas = new OffscreenCanvas(0, 0);
  readonly ctx = this.canvas.getContext("2d")!;
  /** How many pictures it has shown. */
  pictureCount = 0;
  /** Whether it has shown a frame of its own, not only another's picture of the film. */
  hasPicture = false;
  /** Whether it waits for another picture. */
  isDirty = true;
  private shown: ImageBitmap | null = null;

  constructor(private readonly noteChange: () => void = notePictureChange) {}

  /** Has the page draw a frame, as there may be another picture now. */
  renew(): void {
    this.isDirty = true;
    this.noteChange();
  }

  shows(picture: ImageBitmap | undefined): boolean {
    return !this.isDirty && this.shown === picture;
  }

  show(picture: ImageBitmap): void {
    if (picture === this.shown) return;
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

  /** The picture, or null before there is one. */
  toBitmap(): OffscreenCanvas | null {
    return this.canvas.width === 0 || this.canvas.height === 0 ? null : this.canvas;
  }

  clear(): void {
    this.canvas.width = 0;
    this.canvas.height = 0;
  }
}
