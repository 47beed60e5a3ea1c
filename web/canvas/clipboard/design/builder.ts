/*
 * Turns copied design layers into flat rows for the document, in which a child names its parent
 * and its place among the siblings. Each root gets a builder of its own; the builder picks a
 * method by the kind of layer, adds the layer's row first and then hangs paints, children, strokes
 * and effects on it. Children go through tryBuild, so a failure is caught at the innermost layer
 * and its parent goes on. Fonts, images and layers that did not come along are gathered on the way
 * and returned with the rows.
 */
import { GeometryKind, PaintKind, ScaleMode } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { type Fields, placement, radius, sizeOf, strokeStyle } from "./fields";
import { DesignLooks } from "./looks";
import type { DesignClipboardPayload, DesignNode, DesignPaint, DesignPath, DesignTextStyle } from "./nodes";
import { numberOr } from "./numbers";
import { DesignRecords, under } from "./records";
import { DESIGN_TEXT_DEFAULTS, designTextFields, designTextStyleFields, normalizeDesignText } from "./text";

const copyPath = ({ d, rule }: DesignPath) => ({ d, ...(rule && { rule }) });

export interface DesignOptions {
  /** Assets of the project, by the ids of the pictures. */
  assets: ReadonlyMap<string, string>;
  /**
   * Asked for the base style of a text and for each of its ranges, with defaults filled in.
   */
  fontAvailable(family: string, weight: number, italic: boolean): boolean;
  fallbackFamily?: string;
}

/** Turns one copied layer, with all inside it, into rows of the document. */
export class DesignRecordBuilder {
  /**
   * Shared with `looks`, so layers and their paints land in one list.
   */
  readonly records = new DesignRecords();
  readonly looks: DesignLooks;
  readonly outlinedFonts = new Set<string>();
  readonly substitutedFonts = new Set<string>();
  readonly failed: string[] = [];
  constructor(private readonly options: DesignOptions) {
    this.looks = new DesignLooks(this.records, options.assets);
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
      // Rectangles, ellipses and frames end up here, and so does any kind not named above.
      default:
        return this.shape(node, place, isRoot);
    }
  }

  private picture(node: DesignNode, place: Fields): number | null {
    const { picture = "" } = node;
    const asset = this.looks.findAsset(picture);
    // Leaves before a row is added, so a picture without an asset takes no place among its
    // siblings.
    if (asset === undefined) return null;
    const size = sizeOf(node);
    const shape = { Geometry: GeometryKind.RECT, Size: size, KeepAspectRatio: { ...size } };
    const eid = this.records.add({ ...place, ...placement(node), ...shape });
    this.records.add({ ...under(eid, 0), Paint: PaintKind.IMAGE, AssetId: asset, ScaleMode: ScaleMode.FILL });
    return eid;
  }

  private group(node: DesignNode, place: Fields): number {
    // Only these three are taken from the placement. A position of the group's own would be added
    // to that of its children: with the group at 40, a child at 50 would land at 90.
    const { Name, Appearance, Hidden } = placement(node);
    const looks = { ...(Appearance ? { Appearance } : {}), ...(Hidden ? { Hidden } : {}) };
    const eid = this.records.add({
      ...place,
      Group: {},
      ...(Name ? { Name } : {}),
      // Its children are placed in what the group lies in.
      Position: { x: 0, y: 0 },
      ...looks,
    });
    const count = this.children(eid, node.children);
    if (!node.mask) return eid;
    // The mask comes after the children: with three of them built at 0 to 2, it gets index 3. If
    // it can't be built, the group stays, unmasked.
    const mask = this.tryBuild(node.mask.node, under(eid, count));
    if (mask === null) return eid;
    // The mask is built like any other layer, and its stored row is changed afterwards.
    const row = this.records.get(mask);
    row.IsMask = {};
    row.MaskMode = node.mask.mode === "alpha" ? 1 : 0;
    delete row.Constraint;
    return eid;
  }

  private vector(node: DesignNode, place: Fields): number | null {
    const { vector, stroke } = node;
    if (!vector) return null;
    const eid = this.records.add({
      ...place,
      Geometry: GeometryKind.PATH,
      ...placement(node),
      Size: sizeOf(node),
      VectorPath: { paths: vector.paths.map(copyPath), w: vector.w ?? node.w, h: vector.h ?? node.h },
    });
    this.looks.fills(eid, node);
    // The style is written only when there is a weight and strokeChildren has reported a result,
    // so a stroke without either leaves no StrokeStyle on the row.
    if (numberOr(stroke?.weight) > 0 && this.looks.strokeChildren(eid, node)) {
      this.records.get(eid).StrokeStyle = strokeStyle(node);
    }
    this.looks.effects(eid, node);
    return eid;
  }

  private shape(node: DesignNode, place: Fields, isRoot: boolean): number {
    const isEllipse = node.kind === "ellipse";
    const isFrame = node.kind === "frame";
    // Children are built without isRoot, so a frame inside another layer stays a plain rectangle.
    const isScene = isFrame && isRoot;
    const placed = placement(node);
    if (isScene) {
      delete placed.Rotation;
      delete placed.Flip;
    }
    // Spreading false adds nothing, so a field whose condition fails is absent from the row, not
    // undefined. A scene clips in any case, an inner frame only when it says so.
    const eid = this.records.add({
      ...place,
      Geometry: isEllipse ? GeometryKind.ELLIPSE : GeometryKind.RECT,
      ...placed,
      Size: sizeOf(node),
      ...(!isEllipse && radius(node)),
      ...(isScene && { Scene: {}, Playback: {} }),
      ...((isScene || (isFrame && node.clips)) && { ClipsContent: true }),
    });
    this.looks.fills(eid, node);
    // The order matters: strokes needs the number of children to place a layer in front of them,
    // and effects is given what strokes returns.
    const count = this.children(eid, node.children);
    this.looks.effects(eid, node, this.looks.strokes(eid, node, count));
    return eid;
  }

  /** Builds what lies in a layer; how many of them there are. */
  children(parent: number, nodes: readonly DesignNode[] = []): number {
    let index = 0;
    // The index moves on only when a layer was built. Of three children with a broken second, the
    // others get 0 and 1, without a gap.
    for (const node of nodes) if (this.tryBuild(node, under(parent, index)) !== null) index++;
    return index;
  }

  /** Like `build`; a layer that can't be built costs only itself. */
  tryBuild(node: DesignNode, place: Fields = {}, isRoot = false): number | null {
    const before = this.records.all.length;
    try {
      return this.build(node, place, isRoot);
    } catch (error) {
      // Cuts the list back to its length before this layer, which also removes the children and
      // paints it had already added. With 4 rows before and 7 at the error, 4 remain.
      this.records.all.length = before;
      this.failed.push(node.name || "A layer");
      const message = error instanceof Error ? error.message : String(error);
      console.warn("[velk] figma paste: a layer could not be rebuilt", node.name, message);
      return null;
    }
  }

  /**
   * An arrow function, because it is handed to filter as it is and still needs `this`.
   */
  private isMissing = (style: DesignTextStyle): boolean => {
    const { family, weight, italic } = { ...DESIGN_TEXT_DEFAULTS, ...style };
    return !this.options.fontAvailable(family, weight, italic);
  };

  text(node: DesignNode, place: Fields): number | null {
    const text = normalizeDesignText(node);
    // Each range is laid over the base style before the check. A range that only sets the weight
    // to 700 is thus looked up as the base family at 700.
    const styles = [text.style, ...text.ranges.map(({ style }) => ({ ...text.style, ...style }))];
    // One missing style is enough for its whole family to count as missing.
    const missing = new Set(styles.filter(this.isMissing).map(({ family }) => family!));
    // A single missing family turns the whole text into its outline, which is no longer editable
    // as text. The name and constraints still come from the text layer.
    if (missing.size && node.outline) {
      for (const family of missing) this.outlinedFonts.add(family);
      const { name, constraints } = node;
      return this.build({ ...node.outline, name, constraints }, place);
    }
    for (const family of missing) this.substitutedFonts.add(family);
    const { fallbackFamily = "Inter" } = this.options;
    // A range that names no family is returned as it is, so it goes on without one of its own.
    const withFont = (style: DesignTextStyle) =>
      style.family && missing.has(style.family) ? { ...style, family: fallbackFamily } : style;
    const eid = this.records.add({
      ...place,
      Geometry: GeometryKind.TEXT,
      ...placement(node),
      ...designTextFields(node, text, withFont(text.style)),
    });
    const { color } = text.style;
    // The colour of the text style is used only when the layer has no fills, so the two never add
    // up.
    const plain: DesignPaint[] = color === undefined ? [] : [{ type: "solid", color }];
    this.looks.fills(eid, node, node.fills?.length ? node.fills : plain);
    this.looks.effects(eid, node);
    if (node.stroke && this.looks.strokeChildren(eid, node)) {
      this.records.get(eid).StrokeStyle = strokeStyle(node, false, "center");
    }
    // Ranges become children of the text, in order. One that changes only the colour has no
    // TextStyle field; the colour follows as a paint under the range.
    for (const [index, { start, end, style }] of text.ranges.entries()) {
      const fields = designTextStyleFields(withFont(style));
      const range = this.records.add({
        ...under(eid, index),
        TextRange: { start, end },
        ...(Object.keys(fields).length > 0 && { TextStyle: fields }),
      });
      if (style.color !== undefined) this.looks.paint(range, 0, { type: "solid", color: style.color }, node);
    }
    return eid;
  }
}

export interface DesignRoot {
  /**
   * The entity at the top of `records`. The position and size beside it are those of the copied
   * node, not read back from its row.
   */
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
    // A new builder for each root, so that its rows form a list of their own.
    const builder = new DesignRecordBuilder(options);
    const root = builder.tryBuild(node, {}, true);
    const records = builder.records.all;
    const { x, y, w, h } = node;
    // A root that came to nothing is left out, but its fonts, images and failures are still
    // gathered below. The sets name a font once however many roots lack it, while `failed` keeps
    // repeated names.
    if (root !== null) built.roots.push({ root, scene: node.kind === "frame", x, y, w, h, records });
    for (const font of builder.outlinedFonts) built.outlinedFonts.add(font);
    for (const font of builder.substitutedFonts) built.substitutedFonts.add(font);
    for (const image of builder.looks.missingImages) built.missingImages.add(image);
    built.failed.push(...builder.failed);
  }
  return built;
}
