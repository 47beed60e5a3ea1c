import { notePictureChange } from "@document/world/core";
import { invertAffine, transformedRectBounds } from "@document/world/geometry";
import type { PaintHost } from "@picture/paint";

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

/** The shared canvas grows with what is drawn, and stays blank where it would be larger than the browser holds. */
const LONGEST_SIDE = 8192;

/**
 * The part of a layer that a canvas can show, in pixels as fine as the canvas's own, with how many of the layer's units make
 * one. Null when it lies beside the canvas.
 */
function seenPart(
  target: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  width: number,
  height: number,
) {
  const space = target.getTransform();
  const view = transformedRectBounds(invertAffine(space), target.canvas.width, target.canvas.height);
  const along = (length: number, from: number, to: number, scale: number) => {
    const [first, last] = [Math.max(0, from), Math.min(length, to)];
    const fineness = Math.min(scale, LONGEST_SIDE / Math.max(1e-6, last - first));
    const all = Math.max(1, Math.ceil(length * fineness));
    const unit = length / all;
    const start = Math.floor(first / unit);
    return { start, count: Math.min(all, Math.ceil(last / unit)) - start, unit };
  };
  const across = along(width, view.minX, view.maxX, Math.hypot(space.a, space.b) || 1);
  const down = along(height, view.minY, view.maxY, Math.hypot(space.c, space.d) || 1);
  if (!(across.count > 0 && down.count > 0)) return null;
  return {
    ...{ left: across.start, columns: across.count, unitX: across.unit },
    ...{ top: down.start, rows: down.count, unitY: down.unit },
  };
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
    const part = seenPart(target, width, height);
    if (!part) return;
    const { left, top, columns, rows, unitX, unitY } = part;
    const { canvas, context } = layout;
    if (canvas.width < columns) canvas.width = columns;
    if (canvas.height < rows) canvas.height = rows;
    try {
      // All that is copied below, which begins and ends with whole pixels.
      context.setTransform(1, 0, 0, 1, 0, 0);
      context.clearRect(0, 0, columns, rows);
      context.setTransform(1 / unitX, 0, 0, 1 / unitY, -left, -top);
      context.drawElementImage!(this.element, 0, 0, width, height);
      const place = [left * unitX, top * unitY, columns * unitX, rows * unitY] as const;
      target.drawImage(canvas, 0, 0, columns, rows, ...place);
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
