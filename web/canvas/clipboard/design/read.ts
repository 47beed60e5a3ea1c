/*
 * Turns a decoded clipboard message into layers, pictures, fonts and notes. The flat node list is
 * first tied into a tree, which one reader then walks depth first, resolving component copies and
 * their overrides before it describes each layer. Pictures and failure counts gather in that
 * reader during the walk, so images and notes can be made only once the roots have been read.
 * Passing a limit on nodes, letters or depth throws a refusal and ends the whole read, while an
 * unreadable path costs only its drawing.
 */
import { type Affine, applyAffine, multiplyAffine, transformedRectBounds } from "@document/world/geometry";
import { toBase64 } from "@ground/basics";
import { pictureTypeOf } from "@picture/media/import";
import type {
  DesignClipboardPayload,
  DesignNode,
  DesignPaint,
  DesignPath,
  DesignShadow,
  DesignStroke,
} from "./nodes";
import { affineOf, blendName, colourNumber, pictureId, readPaint } from "./paints";
import { type Blobs, readGeometry, readGlyphs, readNetwork } from "./paths";
import { idOf, type RawLink, type RawNode, type RawPaint, readLink, readNode } from "./raw";
import { readText } from "./read-text";
import { CopyRefusal } from "./refusal";
import type { RawRecord } from "./schema";

/**
 * Holds for the raw list and again for the layers read, because each copy of a component reads the
 * component's children anew and a short list can grow far beyond its length.
 */
const MOST_NODES = 20_000;
/** Laying out more would hold the page for many seconds. */
const MOST_LETTERS = 300_000;
/**
 * Also ends the recursion when a component holds a copy of itself.
 */
const MOST_LEVELS = 80;

interface Linked {
  raw: RawRecord;
  link: RawLink;
  id: string;
  /** By what a component's copies know it. */
  key: string;
  children: Linked[];
}
/** What a copy of a component changes, by the keys that lead to each changed layer. */
type Overrides = readonly { path: readonly string[]; fields: RawRecord }[];

const IDENTITY: Affine = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
/**
 * A type without an entry, such as CANVAS or SLICE, gives no layer, and its children are not read
 * either. The kind found here is not final: kindOf turns some frames into groups and some ellipses
 * into vectors.
 */
const KINDS: Record<string, string> = {
  FRAME: "frame",
  SECTION: "frame",
  SYMBOL: "frame",
  INSTANCE: "frame",
  GROUP: "group",
  TEXT: "text",
  ELLIPSE: "ellipse",
  RECTANGLE: "rectangle",
  ROUNDED_RECTANGLE: "rectangle",
  VECTOR: "vector",
  STAR: "vector",
  REGULAR_POLYGON: "vector",
  BOOLEAN_OPERATION: "vector",
  LINE: "vector",
};
/**
 * Holds just the names that lower-casing would not give; describe turns the others, such as MIN,
 * into "min" by itself.
 */
const CONSTRAINTS: Record<string, string> = { FIXED_MIN: "min", FIXED_MAX: "max" };

/**
 * Anything but an array counts as empty, so a message that lacks the field reads like one with no
 * entries.
 */
const listOf = (value: unknown): RawRecord[] => (Array.isArray(value) ? (value as RawRecord[]) : []);

/** Ties the flat list of changed nodes into a tree. The topmost, and each by its id. */
function linkNodes(changes: readonly RawRecord[]): { roots: Linked[]; byId: Map<string, Linked> } {
  if (changes.length > MOST_NODES) throw new CopyRefusal("The copied layers are too many.");
  const byId = new Map<string, Linked>();
  // The map must be full before parents are looked up, since a child may stand before its parent
  // in the list.
  for (const raw of changes) {
    const link = readLink(raw);
    // Children of a node skipped here find no parent below and so become roots themselves.
    if (!link.guid || link.phase === "REMOVED") continue;
    const id = idOf(link.guid);
    // If an id comes twice, the later record replaces the earlier one.
    byId.set(id, { raw, link, id, key: link.overrideKey ? idOf(link.overrideKey) : id, children: [] });
  }
  const roots: Linked[] = [];
  const parentOf = ({ link }: Linked) => byId.get(link.parentIndex?.guid ? idOf(link.parentIndex.guid) : "");
  for (const node of byId.values()) {
    const parent = parentOf(node);
    parent?.children.push(node);
    const { type } = node.link;
    // Pages and the document have already been given their children's links but are never layers
    // themselves.
    if (type === "DOCUMENT" || type === "CANVAS") continue;
    // Components that the copied layers are made of lie on a page that nobody sees.
    if (!parent || (parent.link.type === "CANVAS" && !parent.link.internalOnly)) roots.push(node);
  }
  // Positions are strings and compare by code units, not as numbers or by locale. Siblings with
  // equal positions keep their order in the list, as the sort is stable.
  const order = ({ link }: Linked) => link.parentIndex?.position ?? "";
  const byOrder = (a: Linked, b: Linked) => (order(a) < order(b) ? -1 : order(a) > order(b) ? 1 : 0);
  for (const { children } of byId.values()) children.sort(byOrder);
  return { roots: roots.sort(byOrder), byId };
}

const overridesOf = (changes: readonly RawRecord[] | undefined): Overrides =>
  (changes ?? []).flatMap((fields) => {
    // The ids take the same form as a node's key, so that a path can be matched against it. A
    // change without a path leads to no layer and is dropped.
    const path = readLink(fields).guidPath?.guids.map(idOf);
    return path?.length ? [{ path, fields }] : [];
  });

/**
 * A path of one key ends at the layer itself; longer ones are meant for layers inside a nested
 * copy and must not be merged here.
 */
const fieldsOf = (overrides: Overrides) =>
  overrides.filter(({ path }) => path.length === 1).map(({ fields }) => fields);
/**
 * Later records win, field by field and without merging nested values, so the order of arguments
 * decides. The null prototype keeps a field called __proto__ plain data.
 */
const merge = (...records: readonly RawRecord[]): RawRecord => Object.assign(Object.create(null), ...records);

/** Places a layer that turns about its middle. */
function placeOf(matrix: Affine, w: number, h: number) {
  // The result's x and y are the corner of the box before it turns, so they are found from the
  // middle, which a turn about itself leaves in place.
  const middle = applyAffine(matrix, w / 2, h / 2);
  // A negative determinant means mirroring. The angle is taken from c and d, which a flip in x
  // leaves alone: a = -1, d = 1 gives a flip and no turn, while c = -1, d = 0 gives 90 degrees.
  const flipX = matrix.a * matrix.d - matrix.b * matrix.c < 0;
  return {
    x: middle.x - w / 2,
    y: middle.y - h / 2,
    rotation: (Math.atan2(-matrix.c, matrix.d) * 180) / Math.PI,
    ...(flipX && { flipX }),
  };
}

/**
 * One instance must serve all roots of a clipboard, since its limits and counts add up across
 * them.
 */
class LayerReader {
  /**
   * Filled while paints are read. A picture used by several layers has one entry, as the key is
   * its id.
   */
  readonly pictures = new Map<string, NonNullable<RawPaint["image"]>>();
  /** Copies of components that are not on the clipboard. */
  emptied = 0;
  /** Drawings whose paths make no sense. */
  unreadable = 0;
  private count = 0;
  private letters = 0;

  constructor(
    private readonly blobs: Blobs,
    private readonly byId: ReadonlyMap<string, Linked>,
  ) {}

  /** A layer as the builder takes it; null for what shows nothing. */
  read(linked: Linked, outer = IDENTITY, overrides: Overrides = [], level = 0): DesignNode | null {
    if (level > MOST_LEVELS || ++this.count > MOST_NODES)
      throw new CopyRefusal("The copied layers are too many, or nested too deeply.");
    // Changes whose path starts at this layer, whether they end here or lead on into a nested
    // copy.
    const own = overrides.filter(({ path }) => path[0] === linked.key);
    // Merged before copyOf looks for the component, so a change from an outer copy can swap the
    // component that a nested copy shows.
    const changed = merge(linked.raw, ...fieldsOf(own));
    // Below a plain layer the overrides pass on whole, because a path names keys only at copies
    // and its first key may lie at any depth. A copy hands its children a list of its own.
    const { raw, children, inner } =
      linked.link.type === "INSTANCE"
        ? this.copyOf(linked, changed, own)
        : { raw: changed, children: linked.children, inner: overrides };
    // The node's own type is put back last, so neither the component's record nor a change can
    // replace it.
    const node = readNode(merge(raw, { type: linked.link.type }));
    this.letters += node.textData?.characters?.length ?? 0;
    if (this.letters > MOST_LETTERS) throw new CopyRefusal("The copied layers hold too much text.");
    const kind = this.kindOf(node);
    if (!kind) return null;
    const { x: w = 0, y: h = 0 } = node.size ?? {};
    // Children of a group are placed in the space around the group, so its matrix is carried down
    // to them: a group at x 10 with a child at x 5 puts the child at 15. Frames start afresh from
    // the identity.
    const matrix = multiplyAffine(outer, node.transform ? affineOf(node.transform) : IDENTITY);
    const read = (child: Linked) => this.read(child, kind === "group" ? matrix : IDENTITY, inner, level + 1);
    const layer = this.describe(node, kind, matrix, w, h);
    // Other kinds keep no children. A BOOLEAN_OPERATION, for one, is drawn from its own geometry.
    if (kind === "group" || kind === "frame") layer.children = this.masked(children, read);
    return layer;
  }

  /** The copy of a component looks like it and holds what lies in it, but for the copy's own changes. */
  private copyOf(linked: Linked, changed: RawRecord, own: Overrides) {
    const { symbolData, derivedSymbolData, overriddenSymbolID } = readLink(changed);
    // A swapped component takes precedence over the one that the copy was made from.
    const id = overriddenSymbolID ?? symbolData?.symbolID;
    const component = id && this.byId.get(idOf(id));
    if (!component) {
      // Without its component the copy keeps only its own fields and children, and is counted for
      // the notes.
      this.emptied++;
      return { raw: changed, children: linked.children, inner: [] };
    }
    // The order settles conflicts, as later changes win: the copy's own, then the derived data,
    // then those of outer copies. An outer path loses the key that led here, so [A, B] at copy A
    // becomes [B].
    const inner = [
      ...overridesOf(symbolData?.symbolOverrides),
      ...overridesOf(derivedSymbolData),
      ...own.flatMap(({ path, fields }) => (path.length > 1 ? [{ path: path.slice(1), fields }] : [])),
    ];
    // A path may also name the component itself; such changes apply to the copy and win over its
    // other fields.
    const ofItself = fieldsOf(inner.filter(({ path }) => path[0] === component.key));
    return { raw: merge(component.raw, changed, ...ofItself), children: component.children, inner };
  }

  private kindOf(node: RawNode): string | null {
    const kind = KINDS[node.type ?? ""] ?? null;
    // Such a frame then follows the rules for groups: its matrix passes to its children and its
    // box comes from the transformed bounds.
    if (kind === "frame" && node.resizeToFit) return "group";
    const { startingAngle = 0, endingAngle = 2 * Math.PI, innerRadius = 0 } = node.arcData ?? {};
    // A full turn is about 6.2832, so the slightly lower bound lets rounded angles pass. Half an
    // ellipse, from 0 to 3.14, or any ring becomes a vector.
    const isWhole = innerRadius === 0 && Math.abs(endingAngle - startingAngle) > 6.28;
    return kind === "ellipse" && !isWhole ? "vector" : kind;
  }

  /** Masks hold for the layers in front of them: those become a group of their own. */
  private masked(children: readonly Linked[], read: (child: Linked) => DesignNode | null): DesignNode[] {
    const layers: DesignNode[] = [];
    // Points at the list that takes the next unmasked layer. For A, mask M, B, C the result is A
    // and then a group of B and C masked by M. A further mask starts a new group beside the first,
    // not within it.
    let inside = layers;
    for (const child of children) {
      const layer = read(child);
      if (!layer) continue;
      const { mask, maskType, maskIsOutline } = child.link;
      if (!mask) {
        inside.push(layer);
        continue;
      }
      // The group pushed below holds this same array, so layers met later still land in it.
      inside = [];
      const mode = maskIsOutline || maskType === "OUTLINE" ? "outline" : "alpha";
      const { x, y, w, h } = layer;
      layers.push({
        kind: "group",
        name: "Mask group",
        x,
        y,
        w,
        h,
        children: inside,
        mask: { node: layer, mode },
      });
    }
    return layers;
  }

  private describe(node: RawNode, kind: string, matrix: Affine, w: number, h: number): DesignNode {
    const size = { w, h };
    const paints = (raws: RawNode["fillPaints"]): DesignPaint[] =>
      (raws ?? []).flatMap((raw) => {
        // Only noted here; the bytes are looked up and encoded after the walk.
        if (raw.type === "IMAGE" && raw.image) this.pictures.set(pictureId(raw), raw.image);
        return readPaint(raw, size) ?? [];
      });
    // An effect that doesn't say whether it is visible counts as shown.
    const shown = (node.effects ?? []).filter(({ visible }) => visible !== false);
    // Of several blurs of one type only the first shown counts.
    const blurOf = (type: string) => shown.find((effect) => effect.type === type)?.radius;
    const { horizontalConstraint: across, verticalConstraint: down } = node;
    const constraint = (name: string) => CONSTRAINTS[name] ?? name.toLowerCase();
    const layer: DesignNode = {
      kind,
      name: node.name,
      ...placeOf(matrix, w, h),
      w,
      h,
      opacity: node.opacity,
      blend: blendName(node.blendMode),
      hidden: node.visible === false,
      fills: paints(node.fillPaints),
      strokes: paints(node.strokePaints),
      stroke: readStroke(node),
      shadows: readShadows(shown),
      blur: blurOf("FOREGROUND_BLUR"),
      backgroundBlur: blurOf("BACKGROUND_BLUR"),
      ...((across || down) && {
        constraints: { h: constraint(across ?? "MIN"), v: constraint(down ?? "MIN") },
      }),
    };
    // A group takes the upright box around its transformed corners.
    if (kind === "group") {
      const { minX, minY, maxX, maxY } = transformedRectBounds(matrix, w, h);
      return { ...layer, x: minX, y: minY, w: maxX - minX, h: maxY - minY };
    }
    if (kind === "frame" || kind === "rectangle") {
      layer.radius = radiusOf(node);
      layer.smoothing = node.cornerSmoothing;
      layer.clips = kind === "frame" && node.frameMaskDisabled !== true;
    }
    if (kind === "vector") this.addVector(layer, node);
    if (kind === "text") {
      layer.text = readText(node);
      const paths = this.paths(() => readGlyphs(node, this.blobs));
      if (paths.length) {
        const { x, y, rotation, flipX, opacity, blend, hidden, fills, shadows, blur } = layer;
        // The outline repeats the place and looks of the text but not its strokes.
        const looks = { x, y, w, h, rotation, flipX, opacity, blend, hidden, fills, shadows, blur };
        layer.outline = { kind: "vector", ...looks, vector: { paths, w, h } };
      }
    }
    return layer;
  }

  /** A path that can't be read costs only its own drawing. */
  private paths(read: () => DesignPath[]): DesignPath[] {
    // A failure looks like an empty list to the callers, so text stays without its outline and
    // addVector goes on to its next source.
    try {
      return read();
    } catch {
      this.unreadable++;
      return [];
    }
  }

  private addVector(layer: DesignNode, node: RawNode): void {
    const { w, h } = layer;
    // Sources are tried from best to last resort, each only if those before gave no path: fill
    // geometry, network, a straight line for LINE, stroke geometry.
    let paths = this.paths(() => readGeometry(node.fillGeometry, this.blobs));
    if (!paths.length) paths = this.paths(() => readNetwork(node, this.blobs));
    if (!paths.length && node.type === "LINE") paths = [{ d: `M0 0L${w} 0` }];
    if (!paths.length) {
      // Only the shape of the stroke itself is known.
      paths = this.paths(() => readGeometry(node.strokeGeometry, this.blobs));
      // The geometry here is the area that the stroke covers, so its paint must fill it; keeping
      // the strokes would draw a stroke around the stroke.
      layer.fills = layer.strokes;
      layer.strokes = [];
    }
    if (paths.length) layer.vector = { paths, w, h };
  }
}

function radiusOf(node: RawNode): number | number[] | undefined {
  const { cornerRadius } = node;
  // With independent corners the list runs clockwise from the top left. A corner without a value
  // falls back to the common radius: 8 with a top left of 0 gives [0, 8, 8, 8].
  if (!node.rectangleCornerRadiiIndependent) return cornerRadius;
  return [
    node.rectangleTopLeftCornerRadius ?? cornerRadius ?? 0,
    node.rectangleTopRightCornerRadius ?? cornerRadius ?? 0,
    node.rectangleBottomRightCornerRadius ?? cornerRadius ?? 0,
    node.rectangleBottomLeftCornerRadius ?? cornerRadius ?? 0,
  ];
}

function readStroke(node: RawNode): DesignStroke {
  const cap = node.strokeCap?.toLowerCase();
  // Top, right, bottom, left. If the sides aren't independent this is falsy, and the result has no
  // sides at all.
  const sides = node.borderStrokeWeightsIndependent && [
    node.borderTopWeight ?? 0,
    node.borderRightWeight ?? 0,
    node.borderBottomWeight ?? 0,
    node.borderLeftWeight ?? 0,
  ];
  return {
    weight: node.strokeWeight ?? 0,
    align: node.strokeAlign?.toLowerCase(),
    join: node.strokeJoin?.toLowerCase(),
    cap: cap === "round" || cap === "square" ? cap : "butt",
    dash: node.dashPattern,
    miter: node.miterLimit,
    ...(sides && { sides }),
  };
}

/**
 * Expects effects already filtered for visibility. Those without a colour are dropped first, which
 * is what makes the assertions in the mapping hold.
 */
const readShadows = (effects: NonNullable<RawNode["effects"]>): DesignShadow[] =>
  effects
    .filter(({ type, color }) => color && (type === "DROP_SHADOW" || type === "INNER_SHADOW"))
    .map(({ type, color, offset, radius, spread }) => ({
      inner: type === "INNER_SHADOW",
      color: colourNumber(color!),
      opacity: color!.a,
      blur: radius ?? 0,
      x: offset?.x ?? 0,
      y: offset?.y ?? 0,
      spread,
    }));

/** Every style of the texts in some layers. */
function fontsOf(
  layers: readonly DesignNode[],
  fonts = new Map<string, DesignClipboardPayload["fonts"][number]>(),
) {
  for (const { text, children, mask } of layers) {
    // A range may name only what differs, so it is laid over the text's base style: a bold range
    // still yields the family of the whole text.
    for (const style of text
      ? [text.style, ...text.ranges.map((range) => ({ ...text.style, ...range.style }))]
      : []) {
      const { family, weight = 400, italic = false } = style;
      if (family) fonts.set(`${family}|${weight}|${italic}`, { family, weight, italic });
    }
    // A mask's layer isn't among the children, so it has to be visited separately. The shared map
    // removes duplicates.
    fontsOf([...(children ?? []), ...(mask ? [mask.node] : [])], fonts);
  }
  return fonts;
}

/** The layers of an unpacked clipboard, free of how the design tool writes them. */
export async function readDesignLayers(
  message: RawRecord,
  copiedAt: number,
): Promise<DesignClipboardPayload> {
  // Nodes refer to blobs by position, so one without bytes becomes an empty array rather than
  // being left out, which would shift those after it.
  const blobs = listOf(message.blobs).map(({ bytes }) =>
    bytes instanceof Uint8Array ? bytes : new Uint8Array(),
  );
  const { roots, byId } = linkNodes(listOf(message.nodeChanges));
  const reader = new LayerReader(blobs, byId);
  const layers = roots.flatMap((root) => reader.read(root) ?? []);
  const images: Record<string, DesignClipboardPayload["images"][string]> = {};
  for (const [id, { name, dataBlob }] of reader.pictures) {
    const bytes = blobs[dataBlob ?? -1];
    // The type comes from the bytes, not the name. A picture with no blob or no known type is left
    // out of the images.
    const type = bytes && (await pictureTypeOf(new Blob([bytes as Uint8Array<ArrayBuffer>])));
    if (type) images[id] = { data: toBase64(bytes), name: name || "Picture", mime: type };
  }
  const { emptied, unreadable } = reader;
  return {
    roots: layers,
    images,
    fonts: [...fontsOf(layers).values()],
    copiedAt,
    notes: [
      ...(emptied ? [`${emptied} component ${emptied === 1 ? "copy" : "copies"} came without content.`] : []),
      ...(unreadable
        ? [`${unreadable} ${unreadable === 1 ? "drawing" : "drawings"} could not be read.`]
        : []),
    ],
  };
}
