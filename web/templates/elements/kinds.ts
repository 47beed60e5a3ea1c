/*
 * Maps each element tag to the geometry, paint, color and marker components that its entity starts
 * with, and creates that entity. Three tables merge into one lookup, whose keys are also the tags
 * the host accepts. The host checks a tag against them first, then has the entity made here, and
 * adds further paints when a drawing asks for one. The entity itself is returned without a parent;
 * only paints added to a layer are attached at once.
 */
import { NEW_SHADOW } from "@canvas/edit/shadows";
import { uniqueLayerName } from "@document/commands";
import {
  appendChild,
  attachComponent,
  type Component,
  createEntity,
  type EditorWorld,
  EffectType,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { isHtmlInCanvasSupported } from "./html-paint";

const FONT = "Inter";

interface Kind {
  geometry?: GeometryKind;
  paint?: PaintKind;
  color?: number;
  tags?: readonly ("Group" | "Sequential" | "Audio" | "Stroke" | "Shadow")[];
}

const LAYERS: Readonly<Record<string, Kind>> = {
  Group: { geometry: GeometryKind.RECT, tags: ["Group"] },
  Rect: { geometry: GeometryKind.RECT },
  Ellipse: { geometry: GeometryKind.ELLIPSE },
  Sequence: { tags: ["Group", "Sequential"] },
  Video: { geometry: GeometryKind.RECT },
  Image: { geometry: GeometryKind.RECT },
  Audio: { geometry: GeometryKind.RECT, tags: ["Audio"] },
  Text: { geometry: GeometryKind.TEXT },
  Captions: { geometry: GeometryKind.TEXT },
  Html: { geometry: GeometryKind.RECT },
  Surface: { geometry: GeometryKind.RECT },
};
const PAINTS: Readonly<Record<string, Kind>> = {
  SolidPaint: { paint: PaintKind.SOLID, color: 0xe0e0e0 },
  LinearGradientPaint: { paint: PaintKind.LINEAR_GRADIENT },
  RadialGradientPaint: { paint: PaintKind.RADIAL_GRADIENT },
  AngularGradientPaint: { paint: PaintKind.ANGULAR_GRADIENT },
  ShaderPaint: { paint: PaintKind.SHADER },
  HtmlPaint: { paint: PaintKind.HTML },
  SurfacePaint: { paint: PaintKind.SURFACE },
};
/** What else hangs on layers. A node is whatever its components make of it. */
const PARTS: Readonly<Record<string, Kind>> = {
  ColorStop: {},
  Stroke: { tags: ["Stroke"], color: 0 },
  Shadow: { tags: ["Shadow"], color: 0 },
  Effect: {},
  Node: {},
};
/**
 * A tag must stand in only one of the three tables, since a later spread would replace an earlier
 * entry.
 */
const KINDS = { ...LAYERS, ...PAINTS, ...PARTS };
export const ELEMENT_TAGS: readonly string[] = Object.keys(KINDS);

/**
 * Returns the id of the new paint, not of the layer it is appended to. Without a color, no Color
 * component is set here.
 */
export function addPaint(world: EditorWorld, eid: number, kind: PaintKind, color?: number): number {
  const paint = createEntity(world);
  setComponent(world, paint, world.components.Paint, kind);
  if (color !== undefined) setComponent(world, paint, world.components.Color, color);
  appendChild(world, paint, eid);
  return paint;
}

/** Makes what an element begins as, before it has any property. */
export function createEntityForTag(world: EditorWorld, tag: string): number {
  const { Appearance, Blur, Caption, Color, ColorStop, Effect, Geometry, Name, Offset, Paint, TextStyle } =
    world.components;
  // Checked before anything is created, so that a refusal leaves no entity behind.
  if ((tag === "Html" || tag === "HtmlPaint") && !isHtmlInCanvasSupported())
    throw new Error(`<${tag}> requires the html-in-canvas API; enable chrome://flags/#canvas-draw-element`);
  const eid = createEntity(world);
  const { geometry, paint, color, tags = [] } = KINDS[tag]!;
  if (geometry !== undefined) setComponent(world, eid, Geometry, geometry);
  for (const name of tags) attachComponent(world, eid, world.components[name] as Component);
  // Paints and parts get no name, and neither does Text. Membership in the layer table decides
  // this, so a new layer tag is named without further code.
  if (tag in LAYERS && tag !== "Text")
    setComponent(world, eid, Name, uniqueLayerName(world, tag === "Html" ? "HTML" : tag));
  if (paint !== undefined) setComponent(world, eid, Paint, paint);
  // Compared with undefined because Stroke and Shadow begin with color 0, which a plain truth test
  // would skip.
  if (color !== undefined) setComponent(world, eid, Color, color);
  if (tag === "ColorStop") setComponent(world, eid, ColorStop, {});
  if (tag === "Effect") setComponent(world, eid, Effect, { type: EffectType.LAYER_BLUR, value: 0 });
  if (tag === "Shadow") {
    setComponent(world, eid, Appearance, { opacity: NEW_SHADOW.opacity });
    setComponent(world, eid, Blur, NEW_SHADOW.blur);
    setComponent(world, eid, Offset, NEW_SHADOW.offset);
  }
  // The white fill is a child entity of its own, so the text's id stays the one returned.
  if (tag === "Text") {
    setComponent(world, eid, TextStyle, { fontFamily: FONT });
    addPaint(world, eid, PaintKind.SOLID, 0xffffff);
  }
  if (tag === "Captions") setComponent(world, eid, Caption, {});
  return eid;
}
