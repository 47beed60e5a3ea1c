/*
 * Rebuilds copied design layers as flat document rows, where a row names its parent by `ChildOf`
 * and its place by `ItemIndex`. Each root gets its own builder. `tryBuild` guards `build`, which
 * picks a method by the layer's kind; that method adds the layer's own row first, since fills,
 * children, strokes and effects need its id, and goes down through `children` back to `tryBuild`.
 * Methods share the growing `records` and the `rows` lookup, through which finished rows are still
 * changed. Lost images, replaced fonts and failed layers are gathered on the side and merged over
 * the roots.
 */
import { isValidFillCrop } from "@engine/render/paint";
import {
  BlendMode,
  ConstraintMode,
  EffectType,
  GeometryKind,
  PaintKind,
  ScaleMode,
  StrokeAlign,
  StrokeCap,
  StrokeJoin,
  TextAlign,
  TextBaseline,
} from "@engine/world/core";
import type { EntityRow } from "@engine/world/rows";
import { gradientFields } from "./gradients";
import type {
  DesignClipboardPayload,
  DesignNode,
  DesignPaint,
  DesignPath,
  DesignTextStyle,
  GradientStop,
} from "./nodes";
import { numberOr, round } from "./numbers";
import { DESIGN_TEXT_DEFAULTS, designTextStyleFields, normalizeDesignText } from "./text";

/**
 * A blend name that is not listed here becomes SOURCE_OVER in `appearance`.
 */
const DESIGN_BLEND_MODES: Readonly<Record<string, BlendMode>> = {
  normal: BlendMode.SOURCE_OVER,
  multiply: BlendMode.MULTIPLY,
  screen: BlendMode.SCREEN,
  overlay: BlendMode.OVERLAY,
  darken: BlendMode.DARKEN,
  lighten: BlendMode.LIGHTEN,
  "color-dodge": BlendMode.COLOR_DODGE,
  "color-burn": BlendMode.COLOR_BURN,
  "hard-light": BlendMode.HARD_LIGHT,
  "soft-light": BlendMode.SOFT_LIGHT,
  difference: BlendMode.DIFFERENCE,
  exclusion: BlendMode.EXCLUSION,
  hue: BlendMode.HUE,
  saturation: BlendMode.SATURATION,
  color: BlendMode.COLOR,
  luminosity: BlendMode.LUMINOSITY,
};
const CONSTRAINTS: Record<string, ConstraintMode> = {
  min: ConstraintMode.MIN,
  max: ConstraintMode.MAX,
  center: ConstraintMode.CENTER,
  stretch: ConstraintMode.STRETCH,
  scale: ConstraintMode.SCALE,
};
/**
 * Read without a fallback, unlike the stroke tables, so each name that `normalizeDesignText` can
 * give needs its entry here.
 */
const ALIGNMENTS: Record<string, TextAlign> = {
  left: TextAlign.LEFT,
  center: TextAlign.CENTER,
  right: TextAlign.RIGHT,
  justify: TextAlign.JUSTIFY,
};
const BASELINES: Record<string, TextBaseline> = {
  top: TextBaseline.TOP,
  middle: TextBaseline.MIDDLE,
  bottom: TextBaseline.BOTTOM,
};
const JOINS: Record<string, StrokeJoin> = {
  miter: StrokeJoin.MITER,
  round: StrokeJoin.ROUND,
  bevel: StrokeJoin.BEVEL,
};
const CAPS: Record<string, StrokeCap> = {
  butt: StrokeCap.BUTT,
  round: StrokeCap.ROUND,
  square: StrokeCap.SQUARE,
};
const STROKE_SIDES: Record<string, StrokeAlign> = {
  center: StrokeAlign.CENTER,
  inside: StrokeAlign.INSIDE,
  outside: StrokeAlign.OUTSIDE,
};

const copyPath = ({ d, rule }: DesignPath) => ({ d, ...(rule && { rule }) });

type Fields = Record<string, unknown>;
/** Where a record stands: its parent, and its place among those of its kind. */
const under = (parent: number, index: number): Fields => ({ ChildOf: parent, ItemIndex: index });

export interface DesignOptions {
  /** Assets of the project, by the ids of the pictures. */
  assets: ReadonlyMap<string, string>;
  fontAvailable(family: string, weight: number, italic: boolean): boolean;
  fallbackFamily?: string;
}

/** Turns one copied layer, with all inside it, into rows of the document. */
export class DesignRecordBuilder {
  readonly records: EntityRow[] = [];
  readonly outlinedFonts = new Set<string>();
  readonly missingImages = new Set<string>();
  readonly substitutedFonts = new Set<string>();
  readonly failed: string[] = [];
  /**
   * Holds the same row objects as `records`, so a stroke style or mask flag set here later also
   * shows up in the result.
   */
  private readonly rows = new Map<number, EntityRow>();
  private nextId = 1;

  constructor(private readonly options: DesignOptions) {}

  /**
   * Ids count from 1 in each builder, so they are unique only among the rows of one root. `id` and
   * `eid` come after the spread and win over fields of the same name.
   */
  add(fields: Fields): number {
    const eid = this.nextId++;
    const row: EntityRow = { ...fields, id: `figma-${eid}`, eid };
    this.records.push(row);
    this.rows.set(eid, row);
    return eid;
  }

  appearance({ opacity, blend }: { opacity?: number; blend?: string }): Fields {
    const shown = Math.min(1, Math.max(0, numberOr(opacity, 1)));
    const blendMode = DESIGN_BLEND_MODES[blend ?? ""] ?? BlendMode.SOURCE_OVER;
    // An opacity this close to 1 counts as opaque: 0.9995 with a normal blend adds no Appearance
    // at all, while 0.5 is kept. With another blend mode the row is written even at full opacity.
    if (shown >= 0.999 && blendMode === BlendMode.SOURCE_OVER) return {};
    return {
      Appearance: { opacity: round(shown, 4), ...(blendMode !== BlendMode.SOURCE_OVER && { blendMode }) },
    };
  }

  private stops(paint: number, stops: readonly GradientStop[]): void {
    for (const [index, { offset, color, opacity }] of stops.entries()) {
      const stop = { offset: round(numberOr(offset), 4), color, opacity: round(numberOr(opacity, 1), 4) };
      this.add({ ...under(paint, index), ColorStop: stop });
    }
  }

  /** Adds a fill, or with `isStroke` what a stroke is drawn with. Whether there was anything to add. */
  paint(parent: number, index: number, paint: DesignPaint, node: DesignNode, isStroke = false): boolean {
    // A stroke's paint is told from a fill by its `Stroke` mark; a solid one also goes without the
    // `Paint` kind that a solid fill carries.
    const base = { ...under(parent, index), ...this.appearance(paint), ...(isStroke && { Stroke: {} }) };
    if (paint.type === "solid") {
      this.add({ ...base, ...(!isStroke && { Paint: PaintKind.SOLID }), Color: numberOr(paint.color) });
      return true;
    }
    if (paint.type === "image") {
      // Pictures can't be drawn along a stroke here. False tells the caller to give the same index
      // to the next paint.
      if (isStroke) return false;
      const asset = this.options.assets.get(paint.image);
      if (asset === undefined) {
        this.missingImages.add(paint.image);
        return false;
      }
      const picture = { ...base, Paint: PaintKind.IMAGE, AssetId: asset };
      // A crop that does not pass the check is not lost: the picture then covers the shape, as it
      // does for any scale other than "fit".
      if (paint.scale === "crop" && isValidFillCrop(paint.crop)) {
        this.add({ ...picture, ScaleMode: ScaleMode.CROP, ImageCrop: [...paint.crop] });
      } else {
        this.add({ ...picture, ScaleMode: paint.scale === "fit" ? ScaleMode.FIT : ScaleMode.COVER });
      }
      return true;
    }
    // The gradient's row has to be added first, because its stops hang on the id that `add`
    // returns.
    this.stops(this.add({ ...base, ...gradientFields(paint, node) }), paint.stops);
    return true;
  }

  fills(parent: number, node: DesignNode, fills = node.fills ?? []): void {
    let index = 0;
    // The index moves on only when a row was added, so no gaps arise: of three fills whose second
    // has a missing image, the others get 0 and 1.
    for (const fill of fills) if (this.paint(parent, index, fill, node)) index++;
  }

  /** What the strokes are drawn with. Whether there was anything. */
  strokeChildren(parent: number, node: DesignNode): boolean {
    let index = 0;
    for (const stroke of node.strokes ?? []) if (this.paint(parent, index, stroke, node, true)) index++;
    return index > 0;
  }

  /**
   * Needs a node with a `stroke`; callers check that before. With `halved`, the weight and the
   * single sides are cut in two, so a weight of 3 becomes 1.5, but the dash lengths stay whole, as
   * the pattern along the line must not change.
   */
  strokeStyle({ stroke }: DesignNode, halved = false, align = stroke?.align): Fields {
    const share = halved ? 0.5 : 1;
    const { weight, join = "", cap = "", dash, sides, miter } = stroke!;
    // A centred stroke, also one with an unknown alignment, is written without `align`.
    const side = STROKE_SIDES[align ?? ""] ?? StrokeAlign.CENTER;
    const scaled = (lengths: readonly number[], by = 1) =>
      lengths.map((length) => round(numberOr(length) * by, 2));
    return {
      width: round(numberOr(weight) * share, 2),
      join: JOINS[join] ?? StrokeJoin.MITER,
      cap: CAPS[cap] ?? StrokeCap.BUTT,
      ...(side !== StrokeAlign.CENTER && { align: side }),
      ...(dash?.length && { dash: scaled(dash) }),
      ...(sides && { sides: scaled(sides, share) }),
      ...(Number.isFinite(miter) && miter! >= 1 && { miterLimit: round(miter!, 3) }),
    };
  }

  /** Shadows and blurs. Inner shadows lie on the stroke where that is a layer of its own. */
  effects(parent: number, { shadows = [], backgroundBlur, blur }: DesignNode, overlay = parent): void {
    let index = 0;
    for (const shadow of shadows) {
      const { inner, color, opacity, x, y, spread } = shadow;
      // One index runs over all effects, even when inner shadows go to another layer. For an
      // outer, an inner and an outer shadow with a separate overlay, the parent gets 0 and 2 and
      // the overlay gets 1: order is kept, but the numbers may have gaps.
      this.add({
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
    // Blurs take the indices after the shadows and always belong to the layer itself, not to the
    // stroke's overlay.
    for (const [type, value] of blurs) {
      if (numberOr(value) > 0) {
        this.add({ ...under(parent, index++), Effect: { type, value: round(value!, 2) } });
      }
    }
  }

  radius({ radius, smoothing }: DesignNode): Fields {
    if (radius === undefined) return {};
    const smooth = numberOr(smoothing);
    // Smoothing is capped at 1, and is kept even when the corners turn out to have no radius.
    const fields: Fields = smooth > 0 ? { CornerSmoothing: round(Math.min(1, smooth), 3) } : {};
    const corners = typeof radius === "number" ? [radius] : radius;
    const sizes = corners.map((corner) => round(Math.max(0, numberOr(corner)), 2));
    // Equal corners shrink to one number: 8, 8, 8, 8 gives a CornerRadius of 8, and all zeros give
    // no radius. Only differing corners such as 8, 0, 8, 0 are written one by one. Negative sizes
    // have already become 0.
    if (sizes.every((size) => size === sizes[0]))
      return sizes[0]! > 0 ? { ...fields, CornerRadius: sizes[0] } : fields;
    const [topLeft, topRight, bottomRight, bottomLeft] = sizes;
    return { ...fields, MixedCornerRadius: { topLeft, topRight, bottomRight, bottomLeft } };
  }

  /**
   * Fields at their plain value are left out, so a caller can spread the result over its own row.
   * A rotation of 0.0004 rounds to 0 and vanishes; a constraint that names one axis gets MIN on
   * the other.
   */
  placement(node: DesignNode, at: { x: number; y: number } = node): Fields {
    const rotation = round(numberOr(node.rotation), 3);
    const { name, constraints } = node;
    return {
      ...(name && { Name: name }),
      Position: { x: round(numberOr(at.x), 2), y: round(numberOr(at.y), 2) },
      ...(Math.abs(rotation) > 0.001 && { Rotation: rotation }),
      ...(node.flipX && { Flip: { x: -1, y: 1 } }),
      ...this.appearance(node),
      ...(node.hidden && { Hidden: true }),
      ...(constraints && {
        Constraint: {
          horizontal: CONSTRAINTS[constraints.h ?? ""] ?? ConstraintMode.MIN,
          vertical: CONSTRAINTS[constraints.v ?? ""] ?? ConstraintMode.MIN,
        },
      }),
    };
  }

  private size = ({ w, h }: DesignNode) => ({ width: round(numberOr(w), 2), height: round(numberOr(h), 2) });

  /** A layer in front of the children that shows nothing but the stroke. */
  strokeOverlay(parent: number, node: DesignNode, index: number, style: Fields): number {
    const isEllipse = node.kind === "ellipse";
    // Has the size and corners of its parent and lies at its origin, so the stroke follows the
    // same outline. It gets no fill, or it would cover the children behind it.
    const overlay = this.add({
      ...under(parent, index),
      Geometry: isEllipse ? GeometryKind.ELLIPSE : GeometryKind.RECT,
      Name: "Stroke",
      Position: { x: 0, y: 0 },
      Size: this.size(node),
      ...(!isEllipse && this.radius(node)),
      StrokeStyle: style,
    });
    this.strokeChildren(overlay, node);
    return overlay;
  }

  /** Strokes a rectangle, ellipse or frame. The layer that inner shadows go to. */
  strokes(parent: number, node: DesignNode, children: number): number {
    const { stroke, strokes = [] } = node;
    // A stroke may have widths for single sides alone, so one side above 0 is enough.
    const isWide = numberOr(stroke?.weight) > 0 || stroke?.sides?.some((side) => side > 0);
    // Since `paint` refuses pictures for strokes, a node with only those would otherwise end up
    // with a stroke style or an overlay and nothing to draw it with.
    if (!isWide || !strokes.some(({ type }) => type !== "image")) return parent;
    const { align = "center" } = stroke!;
    const stroked = this.rows.get(parent)!;
    // Without children nothing can cover the stroke, and an outside one lies beyond them, so the
    // layer can carry it itself.
    if (children === 0 || align === "outside") {
      this.strokeChildren(parent, node);
      stroked.StrokeStyle = this.strokeStyle(node);
      return parent;
    }
    // The index equals the number of children, which puts the overlay after the last of them.
    // Nothing is cut off in either case: an inside stroke lies within the frame, and a frame that
    // doesn't clip hides nothing.
    if (align === "inside" || !stroked.ClipsContent) {
      return this.strokeOverlay(parent, node, children, this.strokeStyle(node));
    }
    // What the frame clips would hide the inner half of its stroke.
    this.strokeChildren(parent, node);
    // The stroke is split in two halves: a centred weight of 4 becomes 2 outside on the frame
    // itself and 2 inside on the overlay. Both need their own stroke paints, hence
    // `strokeChildren` runs for each. Inner shadows go to the overlay.
    stroked.StrokeStyle = this.strokeStyle(node, true, "outside");
    return this.strokeOverlay(parent, node, children, this.strokeStyle(node, true, "inside"));
  }

  /** Builds a layer; null when there is nothing to show. `place` says where it stands. */
  build(node: DesignNode, place: Fields = {}, isRoot = false): number | null {
    switch (node.kind) {
      case "text":
        return this.text(node, place);
      case "picture":
        return this.picture(node, place);
      case "group":
        return this.group(node, place);
      case "vector":
        return this.vector(node, place);
      default:
        return this.shape(node, place, isRoot);
    }
  }

  private picture(node: DesignNode, place: Fields): number | null {
    const { picture = "" } = node;
    const asset = this.options.assets.get(picture);
    if (asset === undefined) {
      this.missingImages.add(picture);
      // Null keeps the missing picture from using up an index among its siblings.
      return null;
    }
    const size = this.size(node);
    // The ratio gets a copy of the size, so that changing one later leaves the other alone.
    const shape = { Geometry: GeometryKind.RECT, Size: size, KeepAspectRatio: { ...size } };
    const eid = this.add({ ...place, ...this.placement(node), ...shape });
    this.add({ ...under(eid, 0), Paint: PaintKind.IMAGE, AssetId: asset, ScaleMode: ScaleMode.FILL });
    return eid;
  }

  private group(node: DesignNode, place: Fields): number {
    // Only these three are taken over. The group stays at the origin without turn, flip or
    // constraint, as its children already carry their full placement and would be moved twice.
    const { Name, Appearance, Hidden } = this.placement(node);
    const looks = { ...(Appearance ? { Appearance } : {}), ...(Hidden ? { Hidden } : {}) };
    const eid = this.add({
      ...place,
      Group: {},
      ...(Name ? { Name } : {}),
      // Its children are placed in what the group lies in.
      Position: { x: 0, y: 0 },
      ...looks,
    });
    const count = this.children(eid, node.children);
    if (!node.mask) return eid;
    // The mask takes the index after the last child built. If it can't be built, the group stays
    // and shows its children unmasked.
    const mask = this.tryBuild(node.mask.node, under(eid, count));
    const row = mask === null ? undefined : this.rows.get(mask);
    if (row) {
      row.IsMask = {};
      row.MaskMode = node.mask.mode === "alpha" ? 1 : 0;
      // A mask must not be moved by a constraint of its own apart from what it masks.
      delete row.Constraint;
    }
    return eid;
  }

  private vector(node: DesignNode, place: Fields): number | null {
    const { vector, stroke } = node;
    if (!vector) return null;
    const eid = this.add({
      ...place,
      Geometry: GeometryKind.PATH,
      ...this.placement(node),
      Size: this.size(node),
      VectorPath: { paths: vector.paths.map(copyPath), w: vector.w ?? node.w, h: vector.h ?? node.h },
    });
    this.fills(eid, node);
    // The weight is tested first, so a stroke of no width adds no paint rows. A style is written
    // only when at least one paint was added.
    if (numberOr(stroke?.weight) > 0 && this.strokeChildren(eid, node)) {
      this.rows.get(eid)!.StrokeStyle = this.strokeStyle(node);
    }
    this.effects(eid, node);
    return eid;
  }

  private shape(node: DesignNode, place: Fields, isRoot: boolean): number {
    const isEllipse = node.kind === "ellipse";
    const isFrame = node.kind === "frame";
    // Only a frame at the top becomes a scene. `children` never passes `isRoot`, so a frame inside
    // another layer stays a rectangle, which clips only if the node says so.
    const isScene = isFrame && isRoot;
    const placed = this.placement(node);
    // A scene stands upright, so a turn or flip of the copied frame is dropped.
    if (isScene) {
      delete placed.Rotation;
      delete placed.Flip;
    }
    const eid = this.add({
      ...place,
      Geometry: isEllipse ? GeometryKind.ELLIPSE : GeometryKind.RECT,
      ...placed,
      Size: this.size(node),
      ...(!isEllipse && this.radius(node)),
      ...(isScene && { Scene: {}, Playback: {} }),
      ...((isScene || (isFrame && node.clips)) && { ClipsContent: true }),
    });
    this.fills(eid, node);
    // Children come before strokes, because their count gives the overlay its index, and strokes
    // before effects, because `strokes` returns the layer that inner shadows go to.
    const count = this.children(eid, node.children);
    this.effects(eid, node, this.strokes(eid, node, count));
    return eid;
  }

  /** Builds what lies in a layer; how many of them there are. */
  children(parent: number, nodes: readonly DesignNode[] = []): number {
    let index = 0;
    for (const node of nodes) if (this.tryBuild(node, under(parent, index)) !== null) index++;
    return index;
  }

  /** Like `build`; a layer that can't be built costs only itself. */
  tryBuild(node: DesignNode, place: Fields = {}, isRoot = false): number | null {
    const before = this.records.length;
    try {
      return this.build(node, place, isRoot);
    } catch (error) {
      // Cuts off the layer's row and whatever was already built inside it, so no row is left
      // pointing to a half-built parent. A fault deeper down is caught by the inner call and costs
      // only that child. Used ids are not given out again, and noted images and fonts stay noted.
      this.records.length = before;
      this.failed.push(node.name || "A layer");
      const message = error instanceof Error ? error.message : String(error);
      console.warn("[velk] figma paste: a layer could not be rebuilt", node.name, message);
      return null;
    }
  }

  private isMissing = (style: DesignTextStyle): boolean => {
    const { family, weight, italic } = { ...DESIGN_TEXT_DEFAULTS, ...style };
    return !this.options.fontAvailable(family, weight, italic);
  };

  text(node: DesignNode, place: Fields): number | null {
    const text = normalizeDesignText(node);
    // A range may change only the weight or the slant, so it is laid over the text's own style
    // before its font is looked up.
    const styles = [text.style, ...text.ranges.map(({ style }) => ({ ...text.style, ...style }))];
    const missing = new Set(styles.filter(this.isMissing).map(({ family }) => family!));
    // An outline keeps the exact look, so it is preferred to another font, though the letters can
    // no longer be edited. It goes through `build` as a layer of its own kind, under the text's
    // name and constraints.
    if (missing.size && node.outline) {
      for (const family of missing) this.outlinedFonts.add(family);
      const { name, constraints } = node;
      return this.build({ ...node.outline, name, constraints }, place);
    }
    for (const family of missing) this.substitutedFonts.add(family);
    const { fallbackFamily = "Inter" } = this.options;
    // Replacement goes by family: if only its bold is missing, the regular parts get the fallback
    // too, and the text doesn't mix two families. A style without a family is left as it is.
    const withFont = (style: DesignTextStyle) =>
      style.family && missing.has(style.family) ? { ...style, family: fallbackFamily } : style;
    const { path, grow } = text;
    // Spacings of 0 are left out: a paragraph spacing of 12 with no indent and no list spacing
    // gives just that one field.
    const spacing = Object.fromEntries(
      (["paragraphSpacing", "paragraphIndent", "listSpacing"] as const).flatMap((name) =>
        text[name] === 0 ? [] : [[name, round(text[name], 2)]],
      ),
    );
    // Text that grows both ways gets no Size. With growing height the size is kept along with
    // AutoHeight, and text on a path has a Size but no AutoHeight, whatever `grow` says.
    const eid = this.add({
      ...place,
      Geometry: GeometryKind.TEXT,
      ...this.placement(node),
      Chars: text.chars,
      TextStyle: {
        ...designTextStyleFields(withFont(text.style)),
        textAlign: ALIGNMENTS[text.align],
        textBaseline: BASELINES[text.valign],
        lineHeightUnit: 2,
        ...spacing,
        ...(text.hangingList && { hangingList: 1 }),
      },
      ...((grow !== "auto" || path) && { Size: this.size(node) }),
      ...(grow === "height" && !path && { AutoHeight: true }),
      ...(path && {
        TextPath: {
          path: { paths: path.paths.map(({ d }) => ({ d })), w: path.w ?? node.w, h: path.h ?? node.h },
          start: numberOr(path.start),
          offset: 0,
        },
      }),
    });
    const { color } = text.style;
    const plain: DesignPaint[] = color === undefined ? [] : [{ type: "solid", color }];
    // Fills on the node win; the colour of the text style only serves when there are none.
    this.fills(eid, node, node.fills?.length ? node.fills : plain);
    this.effects(eid, node);
    if (node.stroke && this.strokeChildren(eid, node)) {
      const row = this.rows.get(eid)!;
      // Text strokes are centred, whatever alignment was copied.
      row.StrokeStyle = this.strokeStyle(node, false, "center");
    }
    for (const [index, { start, end, style }] of text.ranges.entries()) {
      const fields = designTextStyleFields(withFont(style));
      const range = this.add({
        ...under(eid, index),
        TextRange: { start, end },
        ...(Object.keys(fields).length > 0 && { TextStyle: fields }),
      });
      // A range's own colour hangs as a solid fill on the range's row, not on the text.
      if (style.color !== undefined) this.paint(range, 0, { type: "solid", color: style.color }, node);
    }
    return eid;
  }
}

export interface DesignRoot {
  root: number;
  scene: boolean;
  x: number;
  y: number;
  w: number;
  h: number;
  records: EntityRow[];
}

/** Turns copied layers into rows of the document, each root apart, and tells what did not come along. */
export function buildDesignRoots({ roots }: Pick<DesignClipboardPayload, "roots">, options: DesignOptions) {
  const built = {
    roots: [] as DesignRoot[],
    outlinedFonts: new Set<string>(),
    missingImages: new Set<string>(),
    substitutedFonts: new Set<string>(),
    failed: [] as string[],
  };
  for (const node of roots) {
    const builder = new DesignRecordBuilder(options);
    const root = builder.tryBuild(node, {}, true);
    const { records } = builder;
    const { x, y, w, h } = node;
    // A root that gave nothing is skipped, but its notes are still merged below. `scene` matches
    // the test in `shape`, as each node here is built with `isRoot` set. Position and size are
    // passed on unrounded.
    if (root !== null) built.roots.push({ root, scene: node.kind === "frame", x, y, w, h, records });
    for (const name of ["outlinedFonts", "missingImages", "substitutedFonts"] as const) {
      for (const item of builder[name]) built[name].add(item);
    }
    // A plain list rather than a set: two failed layers of the same name count twice.
    built.failed.push(...builder.failed);
  }
  return built;
}
