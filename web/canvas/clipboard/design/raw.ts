/*
 * Checks decoded records of the design tool and keeps just the fields named here, so that the
 * readers of paints, paths and texts can rely on their types. Damage stays local: a bad value
 * unsets the nearest field wrapped in maybe, and the rest of the record survives. Two schemas read
 * the same kind of record, one for how a node looks and one for its place in the tree and its ties
 * to components. The types are inferred from the schemas, so the two can't drift apart.
 */
import * as z from "zod/mini";

/** The fields that are read of the design tool's own records. What isn't as it should be counts as not set. */
const maybe = <T extends z.ZodMiniType>(schema: T) => z.catch(z.optional(schema), undefined);
const number = maybe(z.number());
const text = maybe(z.string());
const flag = maybe(z.boolean());
const bytes = maybe(z.instanceof(Uint8Array));

const point = z.object({ x: z.number(), y: z.number() });
const matrix = z.object({
  m00: z.number(),
  m01: z.number(),
  m02: z.number(),
  m10: z.number(),
  m11: z.number(),
  m12: z.number(),
});
/**
 * A colour without a usable alpha counts as opaque, but one that lacks r, g or b is bad as a
 * whole.
 */
const colour = z.object({ r: z.number(), g: z.number(), b: z.number(), a: z.catch(z.number(), 1) });
const guid = z.object({ sessionID: z.number(), localID: z.number() });
const measure = z.object({ value: z.number(), units: text });

/**
 * A bad opacity costs the paint just that field. A single bad stop unsets the whole list of stops,
 * since its colour and position aren't wrapped themselves.
 */
const paint = z.object({
  type: text,
  color: maybe(colour),
  opacity: number,
  visible: flag,
  blendMode: text,
  stops: maybe(z.array(z.object({ color: colour, position: z.number() }))),
  transform: maybe(matrix),
  image: maybe(z.object({ hash: bytes, name: text, dataBlob: number })),
  imageScaleMode: text,
  originalImageWidth: number,
  originalImageHeight: number,
});
const paints = maybe(z.array(paint));

const effect = z.object({
  type: text,
  color: maybe(colour),
  offset: maybe(point),
  radius: number,
  visible: flag,
  spread: number,
});

/**
 * A plain object and not a schema, because it is spread into NODE for the text as a whole and
 * wrapped again for the styles of its parts. A field added here reaches both, and RawTextStyle
 * too.
 */
const textStyle = {
  styleID: number,
  fontSize: number,
  fontName: maybe(z.object({ family: z.string(), style: text })),
  lineHeight: maybe(measure),
  letterSpacing: maybe(measure),
  textCase: text,
  textDecoration: text,
  toggledOnOTFFeatures: maybe(z.array(z.string())),
  toggledOffOTFFeatures: maybe(z.array(z.string())),
  fillPaints: paints,
};
const textData = z.object({
  characters: text,
  characterStyleIDs: maybe(z.array(z.number())),
  styleOverrideTable: maybe(z.array(z.object(textStyle))),
  lines: maybe(z.array(z.object({ lineType: text, indentationLevel: number }))),
});
/**
 * One bad glyph unsets the whole list, so readGlyphs gives no outline at all, not one with letters
 * missing.
 */
const glyph = z.object({ commandsBlob: z.number(), position: point, fontSize: z.number() });
const geometry = maybe(z.array(z.object({ windingRule: text, commandsBlob: z.number() })));

const NODE = z.object({
  ...textStyle,
  type: text,
  name: text,
  visible: flag,
  opacity: number,
  blendMode: text,
  size: maybe(point),
  transform: maybe(matrix),
  strokePaints: paints,
  strokeWeight: number,
  strokeAlign: text,
  strokeCap: text,
  strokeJoin: text,
  miterLimit: number,
  dashPattern: maybe(z.array(z.number())),
  borderStrokeWeightsIndependent: flag,
  borderTopWeight: number,
  borderRightWeight: number,
  borderBottomWeight: number,
  borderLeftWeight: number,
  effects: maybe(z.array(effect)),
  cornerRadius: number,
  rectangleCornerRadiiIndependent: flag,
  rectangleTopLeftCornerRadius: number,
  rectangleTopRightCornerRadius: number,
  rectangleBottomRightCornerRadius: number,
  rectangleBottomLeftCornerRadius: number,
  cornerSmoothing: number,
  fillGeometry: geometry,
  strokeGeometry: geometry,
  vectorData: maybe(z.object({ vectorNetworkBlob: number, normalizedSize: maybe(point) })),
  arcData: maybe(z.object({ startingAngle: number, endingAngle: number, innerRadius: number })),
  textData: maybe(textData),
  derivedTextData: maybe(z.object({ glyphs: maybe(z.array(glyph)) })),
  textAlignHorizontal: text,
  textAlignVertical: text,
  textAutoResize: text,
  paragraphIndent: number,
  paragraphSpacing: number,
  listSpacing: number,
  hangingList: flag,
  horizontalConstraint: text,
  verticalConstraint: text,
  frameMaskDisabled: flag,
  resizeToFit: flag,
});
export type RawNode = z.infer<typeof NODE>;
export type RawPaint = z.infer<typeof paint>;
export type RawTextStyle = Pick<RawNode, keyof typeof textStyle>;
export type RawMatrix = z.infer<typeof matrix>;

/**
 * With each field wrapped in maybe, an empty object passes with nothing set. This throws only when
 * the node isn't an object at all.
 */
export const readNode = (node: unknown): RawNode => NODE.parse(node);

/** What says where a node stands among the others. */
const LINK = z.object({
  guid: maybe(guid),
  overrideKey: maybe(guid),
  parentIndex: maybe(z.object({ guid, position: z.catch(z.string(), "") })),
  type: text,
  internalOnly: flag,
  mask: flag,
  maskType: text,
  maskIsOutline: flag,
  phase: text,
  symbolData: maybe(z.object({ symbolID: maybe(guid), symbolOverrides: maybe(z.array(z.looseObject({}))) })),
  /** Another component that was chosen for a copy inside a copy. */
  overriddenSymbolID: maybe(guid),
  derivedSymbolData: maybe(z.array(z.looseObject({}))),
  guidPath: maybe(z.object({ guids: z.array(guid) })),
});
export type RawLink = z.infer<typeof LINK>;
/**
 * Gives the links alone; what the node looks like takes a call of readNode on the same record.
 */
export const readLink = (node: unknown): RawLink => LINK.parse(node);

/**
 * Ids become texts such as "3:17" because objects with equal numbers would still be different keys
 * in a Map or Set.
 */
export const idOf = ({ sessionID, localID }: { sessionID: number; localID: number }): string =>
  `${sessionID}:${localID}`;
