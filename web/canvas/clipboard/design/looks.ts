import { EffectType, GeometryKind, PaintKind, ScaleMode } from "@document/world/core";
import { isValidFillCrop } from "@picture/paint";
import { appearance, type Fields, radius, sizeOf, strokeStyle } from "./fields";
import { gradientFields } from "./gradients";
import type { DesignNode, DesignPaint, GradientStop } from "./nodes";
import { numberOr, round } from "./numbers";
import { type DesignRecords, under } from "./records";

/** Adds what layers look like: their fills, strokes, shadows and blurs. */
export class DesignLooks {
  /** Pictures that the project lacks. */
  readonly missingImages = new Set<string>();

  /** `assets` of the project, by the ids of the pictures. */
  constructor(
    private readonly records: DesignRecords,
    private readonly assets: ReadonlyMap<string, string>,
  ) {}

  /** The project's file of a picture. */
  findAsset(image: string): string | undefined {
    const asset = this.assets.get(image);
    if (asset === undefined) this.missingImages.add(image);
    return asset;
  }

  /** Adds a fill, or with `isStroke` what a stroke is drawn with. Whether there was anything to add. */
  paint(parent: number, index: number, paint: DesignPaint, node: DesignNode, isStroke = false): boolean {
    const base = { ...under(parent, index), ...appearance(paint), ...(isStroke && { Stroke: {} }) };
    if (paint.type === "solid") {
      this.records.add({
        ...base,
        ...(!isStroke && { Paint: PaintKind.SOLID }),
        Color: numberOr(paint.color),
      });
      return true;
    }
    if (paint.type === "image") {
      if (isStroke) return false;
      const asset = this.findAsset(paint.image);
      if (asset === undefined) return false;
      const picture = { ...base, Paint: PaintKind.IMAGE, AssetId: asset };
      if (paint.scale === "crop" && isValidFillCrop(paint.crop)) {
        this.records.add({ ...picture, ScaleMode: ScaleMode.CROP, ImageCrop: [...paint.crop] });
      } else {
        this.records.add({ ...picture, ScaleMode: paint.scale === "fit" ? ScaleMode.FIT : ScaleMode.COVER });
      }
      return true;
    }
    this.stops(this.records.add({ ...base, ...gradientFields(paint, node) }), paint.stops);
    return true;
  }

  fills(parent: number, node: DesignNode, fills = node.fills ?? []): void {
    let index = 0;
    for (const fill of fills) if (this.paint(parent, index, fill, node)) index++;
  }

  /** What the strokes are drawn with. Whether there was anything. */
  strokeChildren(parent: number, node: DesignNode): boolean {
    let index = 0;
    for (const stroke of node.strokes ?? []) if (this.paint(parent, index, stroke, node, true)) index++;
    return index > 0;
  }

  private stops(paint: number, stops: readonly GradientStop[]): void {
    for (const [index, { offset, color, opacity }] of stops.entries()) {
      const stop = { offset: round(numberOr(offset), 4), color, opacity: round(numberOr(opacity, 1), 4) };
      this.records.add({ ...under(paint, index), ColorStop: stop });
    }
  }

  /** Shadows and blurs. Inner shadows lie on the stroke where that is a layer of its own. */
  effects(parent: number, { shadows = [], backgroundBlur, blur }: DesignNode, overlay = parent): void {
    let index = 0;
    for (const shadow of shadows) {
      const { inner, color, opacity, x, y, spread } = shadow;
      this.records.add({
        ...under(inner ? overlay : parent, index++),
        Shadow: {},
        Color: numberOr(color),
        Appearance: { opacity: round(numberOr(opacity, 1), 4) },
        Blur: round(numberOr(shadow.blur), 2),
        Offset: { x: round(numberOr(x), 2), y: round(numberOr(y), 2) },
        ...(inner && { InnerShadow: {} }),
        ...(spread && { ShadowSpread: round(numberOr(spread), 2) }),
      });
    }
    const blurs = [
      [EffectType.BACKGROUND_BLUR, backgroundBlur],
      [EffectType.LAYER_BLUR, blur],
    ] as const;
    for (const [type, value] of blurs) {
      if (numberOr(value) > 0) {
        this.records.add({ ...under(parent, index++), Effect: { type, value: round(value!, 2) } });
      }
    }
  }

  /** A layer in front of the children that shows nothing but the stroke. */
  strokeOverlay(parent: number, node: DesignNode, index: number, style: Fields): number {
    const isEllipse = node.kind === "ellipse";
    const overlay = this.records.add({
      ...under(parent, index),
      Geometry: isEllipse ? GeometryKind.ELLIPSE : GeometryKind.RECT,
      Name: "Stroke",
      Position: { x: 0, y: 0 },
      Size: sizeOf(node),
      ...(!isEllipse && radius(node)),
      StrokeStyle: style,
    });
    this.strokeChildren(overlay, node);
    return overlay;
  }

  /** Strokes a rectangle, ellipse or frame. The layer that inner shadows go to. */
  strokes(parent: number, node: DesignNode, children: number): number {
    const { stroke, strokes = [] } = node;
    const isWide = numberOr(stroke?.weight) > 0 || stroke?.sides?.some((side) => side > 0);
    if (!isWide || !strokes.some(({ type }) => type !== "image")) return parent;
    const { align = "center" } = stroke!;
    const stroked = this.records.get(parent);
    if (children === 0 || align === "outside") {
      this.strokeChildren(parent, node);
      stroked.StrokeStyle = strokeStyle(node);
      return parent;
    }
    if (align === "inside" || !stroked.ClipsContent) {
      return this.strokeOverlay(parent, node, children, strokeStyle(node));
    }
    // What the frame clips would hide the inner half of its stroke.
    this.strokeChildren(parent, node);
    stroked.StrokeStyle = strokeStyle(node, true, "outside");
    return this.strokeOverlay(parent, node, children, strokeStyle(node, true, "inside"));
  }
}
