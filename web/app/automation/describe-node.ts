/*
 * Puts an entity of the world into words for the command line: its kind, the list of its parent
 * that it belongs to, and a line of facts. All three look the components up by entity id. An
 * entity may carry several components at once, so the order of the tests decides its kind and its
 * list. Many facts are left out at their usual value, so a missing one often means the default.
 */
import { isAdjustmentLayer, isCaptionLayer, isGroupLayer, isScene, isTextLayer } from "@canvas/edit/kinds";
import { clipRate, lastsToEnd } from "@document/world/animation";
import {
  AnimationPhase,
  AnimationType,
  type Component,
  type EditorWorld,
  EffectType,
  FontStyle,
  GeometryKind,
  hasComponent,
  isLayer,
  PaintKind,
  ScaleMode,
  TextAlign,
  TextBaseline,
} from "@document/world/core";
import { readEffectParams, shaderEffectDefinition } from "@picture/effects";

/**
 * A paint kind that isn't listed here is told as plain "paint".
 */
const PAINT_NAMES: Partial<Record<PaintKind, string>> = {
  [PaintKind.SOLID]: "solidPaint",
  [PaintKind.LINEAR_GRADIENT]: "linearGradientPaint",
  [PaintKind.RADIAL_GRADIENT]: "radialGradientPaint",
  [PaintKind.ANGULAR_GRADIENT]: "angularGradientPaint",
  [PaintKind.IMAGE]: "imagePaint",
  [PaintKind.VIDEO]: "videoPaint",
  [PaintKind.HTML]: "htmlPaint",
  [PaintKind.SURFACE]: "surfacePaint",
  [PaintKind.SHADER]: "shaderPaint",
};

/**
 * The first match wins, so the order counts. The second word is the kind and, with an "s" behind
 * it, also the name of the parent's list, so a new one must take that plural.
 */
const PARTS = [
  ["Stroke", "stroke"],
  ["Shadow", "shadow"],
  ["Effect", "effect"],
  ["TextRange", "textRange"],
  ["KeyframeTrack", "keyframeTrack"],
  ["Keyframe", "keyframe"],
  ["Animation", "animation"],
] as const;

/** What the command line calls an entity. */
export function nodeKindOf(world: EditorWorld, eid: number): string {
  const { components } = world;
  const { AssetId, Cache, ColorStop, Paint } = components;
  const has = (component: Component) => hasComponent(world, eid, component);
  if (has(ColorStop)) return "colorStop";
  if (has(Paint)) return PAINT_NAMES[Paint[eid]!] ?? "paint";
  const part = PARTS.find(([name]) => has(components[name]));
  if (part) return part[1];
  if (isScene(world, eid)) return "scene";
  if (isAdjustmentLayer(world, eid)) return "adjustmentLayer";
  if (isGroupLayer(world, eid)) return "group";
  if (isCaptionLayer(world, eid)) return "caption";
  if (isTextLayer(world, eid)) return "text";
  const sources = [eid, ...(Cache.fills[eid] ?? [])].map((one) => world.assets.get(AssetId[one] ?? "")?.type);
  // With mixed sources an image comes before a video, and a video before a sound.
  for (const type of ["IMAGE", "VIDEO", "AUDIO"] as const)
    if (sources.includes(type)) return type.toLowerCase();
  // Ellipses and paths without media land here too; describeEntity tells their shape.
  return "rect";
}

/** The list of its parent in which an entity is told; null for what isn't told at all. */
export function childListOf(world: EditorWorld, eid: number): string | null {
  const { components } = world;
  // Asked before the layer test, as a mask that is also a layer would otherwise be told among the
  // children.
  if (hasComponent(world, eid, components.IsMask)) return "masks";
  if (isLayer(world, eid)) return "children";
  if (hasComponent(world, eid, components.ColorStop)) return "colorStops";
  if (hasComponent(world, eid, components.Paint)) return "paints";
  const part = PARTS.find(([name]) => hasComponent(world, eid, components[name]));
  return part ? `${part[1]}s` : null;
}

/**
 * Looks a code up backwards and gives its name in lower case. A code without a name is told as the
 * bare number.
 */
const nameOf = (codes: Record<string, number>, value: number | undefined) =>
  Object.entries(codes)
    .find(([, code]) => code === value)?.[0]
    .toLowerCase() ?? String(value);

/**
 * Only the lower 24 bits count, padded to six digits: 255 becomes #0000ff. A missing colour is
 * told as black.
 */
const colorText = (color: number | undefined) =>
  `#${((color ?? 0) & 0xffffff).toString(16).padStart(6, "0")}`;
const LONGEST_CHARS = 80;

/** What there is to know of an entity, in one line. */
export function describeEntity(world: EditorWorld, eid: number): string {
  const c = world.components;
  const has = (component: Component) => hasComponent(world, eid, component);
  // Frames as seconds, rounded to hundredths: 50 frames at 30 a second are 1.67s.
  const time = (frames: number) => `${Math.round((frames / world.frameRate) * 100) / 100}s`;
  const facts: string[] = [];
  // The fact is a function so that it is worked out only when it is told; several of them use
  // values that may be missing otherwise. Zero, undefined and an empty text count as not told.
  const add = (isTold: unknown, fact: () => string) => {
    if (isTold) facts.push(fact());
  };
  const pair = ({ x, y }: { x: (number | undefined)[]; y: (number | undefined)[] }) =>
    `${x[eid] ?? 0},${y[eid] ?? 0}`;

  add(has(c.Hidden), () => "hidden");
  add(has(c.Size), () => `size: ${c.Size.width[eid] ?? 0}x${c.Size.height[eid] ?? 0}`);
  add(has(c.Position) && pair(c.Position) !== "0,0", () => `pos: ${pair(c.Position)}`);
  add(has(c.Offset) && pair(c.Offset) !== "0,0", () => `offset: ${pair(c.Offset)}`);
  add(has(c.Rotation) && c.Rotation[eid], () => `rotation: ${c.Rotation[eid]}°`);
  add(has(c.CornerRadius) && c.CornerRadius[eid], () => `cornerRadius: ${c.CornerRadius[eid]}`);
  const opacity = has(c.Appearance) ? (c.Appearance.opacity[eid] ?? 1) : 1;
  add(opacity !== 1, () => `opacity: ${opacity}`);

  const delay = has(c.Delay) ? (c.Delay[eid] ?? 0) : 0;
  const from = has(c.Trim) ? c.Trim.start[eid] : undefined;
  const to = has(c.Trim) && !lastsToEnd(world, eid) ? c.Trim.end[eid] : undefined;
  // Trim counts in the clip's own frames, so they are divided by the rate and set behind the
  // delay. At 30 frames a second, a delay of 30, a trim from 90 and a rate of 2 give 30 + 45 = 75,
  // told as start 2.5s, while sourceIn is 3s.
  const seenAt = (own: number) => Math.round(delay + own / clipRate(world, eid));
  add(seenAt(from ?? 0), () => `start: ${time(seenAt(from ?? 0))}`);
  add(to !== undefined, () => `end: ${time(seenAt(to!))}`);
  add(from, () => `sourceIn: ${time(from!)}`);
  add(from && to !== undefined, () => `sourceOut: ${time(to!)}`);
  add(has(c.Volume), () => {
    // Minus infinity gets a word of its own; other volumes are rounded to a tenth, and a missing
    // one reads as 0 dB.
    const volume = c.Volume[eid] ?? 0;
    return `volume: ${volume === Number.NEGATIVE_INFINITY ? "-inf" : Math.round(volume * 10) / 10} dB`;
  });
  add(has(c.AssetId), () => `asset: ${c.AssetId[eid]}`);
  const verticalAlign = has(c.Caption) ? c.Caption.verticalAlign[eid] : undefined;
  // Tested against undefined rather than for truth, so that a code of 0 is told as well.
  add(verticalAlign !== undefined, () => `verticalAlign: ${nameOf(TextBaseline, verticalAlign)}`);
  if (has(c.TextStyle)) {
    const size = c.TextStyle.fontSize[eid];
    const font = [c.TextStyle.fontFamily[eid], size === undefined ? "" : `${size}px`].filter(Boolean);
    add(font.length, () => `font: ${font.join(" ")}`);
  }
  add(has(c.Color), () => `color: ${colorText(c.Color[eid])}`);
  if (has(c.ColorStop)) {
    const { offset, color, opacity: clearness } = c.ColorStop;
    facts.push(`offset: ${offset[eid]}`, `color: ${colorText(color[eid])}`);
    add((clearness[eid] ?? 1) !== 1, () => `opacity: ${clearness[eid]}`);
  }
  add(
    has(c.StrokeStyle) && c.StrokeStyle.width[eid] !== undefined,
    () => `width: ${c.StrokeStyle.width[eid]}`,
  );
  add(has(c.Shadow) && has(c.Blur), () => `blur: ${c.Blur[eid]}`);
  add(has(c.Shadow) && c.ShadowSpread[eid], () => `spread: ${c.ShadowSpread[eid]}`);
  add(has(c.InnerShadow), () => "inner");
  if (has(c.Effect)) {
    const definition = shaderEffectDefinition(world, eid);
    // A shader effect goes by its key and tells its parameters. Any other goes by the name of its
    // type, with hyphens for underscores, and tells a single value.
    const name = definition?.key ?? nameOf(EffectType, c.Effect.type[eid]).replaceAll("_", "-");
    facts.push(`type: ${name}`);
    add(!definition, () => `value: ${c.Effect.value[eid]}`);
    add(definition, () => `params: ${JSON.stringify(readEffectParams(world, eid, definition!))}`);
  }
  add(has(c.KeyframeTrack), () => `property: ${c.KeyframeTrack.property[eid]}`);
  if (has(c.Keyframe)) {
    facts.push(`time: ${time(c.Keyframe.time[eid] ?? 0)}`, `value: ${c.Keyframe.value[eid]}`);
    add(c.Keyframe.easing[eid], () => `easing: ${c.Keyframe.easing[eid]}`);
  }
  if (has(c.Animation)) {
    const { type, phase, duration, delay: wait } = c.Animation;
    facts.push(
      `type: ${nameOf(AnimationType, type[eid])}`,
      `phase: ${phase[eid] === AnimationPhase.OUT ? "out" : "in"}`,
      `duration: ${time(duration[eid] ?? 0)}`,
    );
    add(wait[eid], () => `delay: ${time(wait[eid]!)}`);
  }
  add(has(c.TextRange), () => `range: ${c.TextRange.start[eid] ?? 0}–${c.TextRange.end[eid] ?? "end"}`);
  // What it takes besides to build the same.
  const shape = has(c.Geometry) ? c.Geometry[eid] : GeometryKind.RECT;
  // Only ellipses and paths are told. An entity without geometry counts as a rectangle and goes
  // without a shape.
  add(
    shape === GeometryKind.ELLIPSE || shape === GeometryKind.PATH,
    () => `shape: ${nameOf(GeometryKind, shape)}`,
  );
  if (has(c.TextStyle)) {
    const { fontStyle, fontWeight, textAlign } = c.TextStyle;
    add((fontWeight[eid] ?? "400") !== "400", () => `weight: ${fontWeight[eid]}`);
    add(fontStyle[eid], () => `style: ${nameOf(FontStyle, fontStyle[eid])}`);
    add(textAlign[eid], () => `align: ${nameOf(TextAlign, textAlign[eid])}`);
  }
  const fit = has(c.ScaleMode) ? c.ScaleMode[eid] : undefined;
  add(fit !== undefined && fit !== ScaleMode.COVER, () => `objectFit: ${nameOf(ScaleMode, fit)}`);
  if (isTextLayer(world, eid)) {
    const chars = c.Chars[eid] ?? "";
    // A text of more than 80 characters is cut to 79 and an ellipsis, which makes 80 again.
    facts.push(`text: ${chars.length > LONGEST_CHARS ? `${chars.slice(0, LONGEST_CHARS - 1)}…` : chars}`);
  }
  return facts.join("; ");
}
