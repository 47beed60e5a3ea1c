import { attachComponent, type EditorWorld, PaintKind, parentOf } from "@document/world/core";
import { untrack } from "solid-js";
import { CanvasPaintSource } from "./canvas-paint";
import { HtmlPaintSource } from "./html-paint";
import { type Content, shownFill } from "./shared-content";

/** A program's function that gets an element. */
export type Ref = (element: Element) => void;

/** What a program draws on canvases, or has the page show, instead of describing it. */
export class Drawings {
  /** What shows page content or drawings. */
  readonly hosted: Content[] = [];
  /** Who draws on which surface, once everything has its size. */
  private readonly surfaces: { eid: number; source: CanvasPaintSource; draw?: Ref }[] = [];

  constructor(private readonly world: EditorWorld) {}

  /**
   * Lets the page show or draw in an element; `paintOf` answers the fill that shows it. What it gives back is the part of
   * the page that the element's content goes into.
   */
  host(tag: string, eid: number, paintOf: (kind: PaintKind) => number): HTMLElement | null {
    if (tag === "Surface") this.hostCanvas(eid, paintOf(PaintKind.SURFACE));
    if (tag === "SurfacePaint") this.hostCanvas(eid, eid);
    if (tag === "HtmlPaint") return this.hostHtml(eid);
    return tag === "Html" ? this.hostHtml(paintOf(PaintKind.HTML)) : null;
  }

  private hostCanvas(eid: number, paint: number): void {
    const source = new CanvasPaintSource();
    const { SurfaceHost } = this.world.components;
    attachComponent(this.world, paint, SurfaceHost, false);
    SurfaceHost[paint] = source;
    this.hosted.push({ paint, source });
    this.surfaces.push({ eid, source });
  }

  private hostHtml(paint: number): HTMLElement {
    const source = new HtmlPaintSource();
    this.hosted.push({ paint, source });
    const { HtmlHost } = this.world.components;
    attachComponent(this.world, paint, HtmlHost, false);
    HtmlHost[paint] = source;
    return source.element;
  }

  /** Notes who draws on an element's surface. */
  drawWith(eid: number | undefined, draw: Ref): void {
    const surface = this.surfaces.find((one) => one.eid === eid);
    if (!surface) throw new Error("`ref` is only supported on surface elements");
    surface.draw = draw;
  }

  /** Lets the program draw on its surfaces. Everything lies in its place by now. */
  drawSurfaces(): void {
    const { width, height } = this.world.components.Computed;
    for (const { paint, source } of this.hosted) {
      const layer = parentOf(this.world, shownFill(this.world, paint));
      if (layer !== null) source.setSize(width[layer] ?? 0, height[layer] ?? 0);
    }
    for (const { source, draw } of this.surfaces) untrack(() => draw?.(source.canvas));
  }

  /** Gives back what they hold. */
  release(): void {
    for (const { source } of this.hosted) source.dispose();
  }
}
