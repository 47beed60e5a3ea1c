import type { PaintHost } from "@engine/render/paint";
import { notePictureChange } from "@engine/world/core";

interface HtmlContext extends CanvasRenderingContext2D {
  drawElementImage?(element: Element, x: number, y: number, width: number, height: number): void;
}

/** Whether the browser draws elements of the page into a canvas. */
export const isHtmlInCanvasSupported = (): boolean =>
  "drawElementImage" in CanvasRenderingContext2D.prototype;

/** Elements are laid out in this canvas, and drawn through it. One for the page, as long as somebody needs it. */
let layout: { canvas: HTMLCanvasElement; context: HtmlContext; users: number } | null = null;

function acquireLayoutCanvas(): HTMLCanvasElement {
  if (!layout) {
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = 1;
    canvas.setAttribute("layoutsubtree", "");
    canvas.style.cssText = "position:fixed;left:0;top:0;width:1px;height:1px;pointer-events:none;";
    document.body.append(canvas);
    layout = { canvas, context: canvas.getContext("2d") as HtmlContext, users: 0 };
  }
  layout.users++;
  return layout.canvas;
}

function releaseLayoutCanvas(): void {
  if (!layout || --layout.users > 0) return;
  layout.canvas.remove();
  layout = null;
}

const FRAME_MS = 100;
/** The browser has to have painted an element before it can be drawn. */
const MOST_ATTEMPTS = 50;

/** A hidden page has no frames. */
const nextFrames = () =>
  new Promise<void>((painted) => {
    requestAnimationFrame(() => requestAnimationFrame(() => painted()));
    setTimeout(painted, 2 * FRAME_MS);
  });

/** Page content that a fill of a layer shows. */
export class HtmlPaintSource implements PaintHost {
  readonly isOnlyOne = true;
  readonly element = document.createElement("div");
  private disposed = false;
  private attempts = 0;
  private readonly copies = new Map<number, HtmlPaintSource>();
  /** Takes over what has changed in the original. */
  private catchUp: (() => void) | null = null;

  constructor() {
    this.element.style.cssText = "position:absolute;left:0;top:0;overflow:hidden;pointer-events:none;";
    acquireLayoutCanvas().append(this.element);
  }

  /** The same for a copy of the layer, which may have another size. */
  copyFor(fill: number): HtmlPaintSource {
    let copy = this.copies.get(fill);
    if (!copy) this.copies.set(fill, (copy = new HtmlPaintSource()));
    copy.follow(this.element);
    return copy;
  }

  private follow(original: HTMLElement): void {
    if (this.catchUp) return;
    const take = () => this.element.replaceChildren(...original.cloneNode(true).childNodes);
    const changes = new MutationObserver(take);
    changes.observe(original, { subtree: true, childList: true, attributes: true, characterData: true });
    this.catchUp = () => void (changes.takeRecords().length && take());
    take();
  }

  /** Brings its animations to a time, and waits for fonts and pictures. */
  async whenReady(seconds: number): Promise<void> {
    this.catchUp?.();
    for (const animation of this.element.getAnimations({ subtree: true })) {
      if (animation.playState !== "paused") animation.pause();
      animation.currentTime = seconds * 1000;
    }
    await document.fonts.ready;
    const pictures = [...this.element.querySelectorAll("img")].filter((picture) => !picture.complete);
    await Promise.all(pictures.map((picture) => picture.decode().catch(() => {})));
    for (let attempt = 0; attempt < MOST_ATTEMPTS; attempt++) {
      await nextFrames();
      if (this.disposed || this.isPainted()) return;
    }
  }

  /** As large as its layer, from the beginning: another size has to be painted first. */
  setSize(width: number, height: number): void {
    const { style } = this.element;
    const before = style.width + style.height;
    style.width = `${width}px`;
    style.height = `${height}px`;
    // What is drawn now was painted before.
    if (before !== style.width + style.height) setTimeout(notePictureChange, FRAME_MS);
  }

  private isPainted(): boolean {
    try {
      // A browser that can't do it at all has nothing to wait for.
      layout?.context.drawElementImage?.(this.element, 0, 0, 1, 1);
      return true;
    } catch {
      return false;
    }
  }

  draw(target: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D, width: number, height: number) {
    if (this.disposed || !layout) return;
    this.setSize(width, height);
    const { a, b, c, d } = target.getTransform();
    const [scaleX, scaleY] = [Math.hypot(a, b) || 1, Math.hypot(c, d) || 1];
    const [columns, rows] = [width * scaleX, height * scaleY].map((side) => Math.max(1, Math.ceil(side)));
    const { canvas, context } = layout;
    if (canvas.width < columns!) canvas.width = columns!;
    if (canvas.height < rows!) canvas.height = rows!;
    try {
      // All that is copied below, which begins and ends with whole pixels.
      context.setTransform(1, 0, 0, 1, 0, 0);
      context.clearRect(0, 0, columns!, rows!);
      context.setTransform(scaleX, 0, 0, scaleY, 0, 0);
      context.drawElementImage!(this.element, 0, 0, width, height);
      target.drawImage(canvas, 0, 0, columns!, rows!, 0, 0, width, height);
      this.attempts = 0;
    } catch (error) {
      this.attempts++;
      if (this.attempts < MOST_ATTEMPTS) setTimeout(notePictureChange, FRAME_MS);
      else if (this.attempts === MOST_ATTEMPTS) console.error("Error drawing <HtmlPaint> content:", error);
    }
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    for (const copy of this.copies.values()) copy.dispose();
    this.element.remove();
    releaseLayoutCanvas();
  }
}
