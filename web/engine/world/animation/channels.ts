import type { Column, Component, ComponentStores } from "../core/components";
import { hasComponent, isLayer, parentOf, queryEntities } from "../core/entities";
import { ChildOf, noneOf } from "../core/store";
import type { EditorWorld } from "../core/world";

/** An animatable property: what the user set, and what is shown at the current time. */
export interface Channel {
  /** The component that holds the authored value. */
  readonly component: Component;
  readonly authored: Column<unknown>;
  readonly computed: Column<unknown>;
}
export type ChannelTable = Readonly<Record<string, Channel>>;

const tables = new WeakMap<ComponentStores, ChannelTable>();

/** The channels by name, bound to the world's columns. */
export function getChannelTable(world: EditorWorld): ChannelTable {
  const known = tables.get(world.components);
  if (known) return known;
  const c = world.components;
  const { Computed: shown } = c;
  const channel = (component: Component, authored: unknown, computed: unknown): Channel => ({
    component,
    authored: authored as Column<unknown>,
    computed: computed as Column<unknown>,
  });
  const table: ChannelTable = {
    "position.x": channel(c.Position, c.Position.x, shown.positionX),
    "position.y": channel(c.Position, c.Position.y, shown.positionY),
    "anchor.x": channel(c.Anchor, c.Anchor.x, shown.anchorX),
    "anchor.y": channel(c.Anchor, c.Anchor.y, shown.anchorY),
    "offset.x": channel(c.Offset, c.Offset.x, shown.offsetX),
    "offset.y": channel(c.Offset, c.Offset.y, shown.offsetY),
    rotation: channel(c.Rotation, c.Rotation, shown.rotation),
    "scale.x": channel(c.Scale, c.Scale.x, shown.scaleX),
    "scale.y": channel(c.Scale, c.Scale.y, shown.scaleY),
    scale: channel(c.UniformScale, c.UniformScale, shown.scaleX),
    "skew.x": channel(c.Skew, c.Skew.x, shown.skewX),
    "skew.y": channel(c.Skew, c.Skew.y, shown.skewY),
    width: channel(c.Size, c.Size.width, shown.width),
    height: channel(c.Size, c.Size.height, shown.height),
    opacity: channel(c.Appearance, c.Appearance.opacity, shown.opacity),
    color: channel(c.Color, c.Color, shown.color),
    blur: channel(c.Blur, c.Blur, shown.blur),
    volume: channel(c.Volume, c.Volume, shown.volume),
    "effect.value": channel(c.Effect, c.Effect.value, shown.value),
    "stroke.width": channel(c.StrokeStyle, c.StrokeStyle.width, shown.strokeWidth),
    "stroke.dash": channel(c.StrokeStyle, c.StrokeStyle.dashLength, shown.dash),
    "stroke.dashGap": channel(c.StrokeStyle, c.StrokeStyle.dashGap, shown.dashGap),
    "stroke.dashOffset": channel(c.StrokeStyle, c.StrokeStyle.dashOffset, shown.dashOffset),
    path: channel(c.VectorPath, c.VectorPath, shown.path),
    "trim.start": channel(c.PathTrim, c.PathTrim.start, shown.trimStart),
    "trim.end": channel(c.PathTrim, c.PathTrim.end, shown.trimEnd),
    "trim.offset": channel(c.PathTrim, c.PathTrim.offset, shown.trimOffset),
    "textPath.offset": channel(c.TextPath, c.TextPath.offset, shown.textPathOffset),
    vertexRadius: channel(c.CornerRadius, c.CornerRadius, shown.cornerRadius),
    "mixedVertexRadius.topLeft": channel(
      c.MixedCornerRadius,
      c.MixedCornerRadius.topLeft,
      shown.cornerRadiusTopLeft,
    ),
    "mixedVertexRadius.topRight": channel(
      c.MixedCornerRadius,
      c.MixedCornerRadius.topRight,
      shown.cornerRadiusTopRight,
    ),
    "mixedVertexRadius.bottomRight": channel(
      c.MixedCornerRadius,
      c.MixedCornerRadius.bottomRight,
      shown.cornerRadiusBottomRight,
    ),
    "mixedVertexRadius.bottomLeft": channel(
      c.MixedCornerRadius,
      c.MixedCornerRadius.bottomLeft,
      shown.cornerRadiusBottomLeft,
    ),
    "stop.offset": channel(c.ColorStop, c.ColorStop.offset, shown.stopOffset),
    "stop.color": channel(c.ColorStop, c.ColorStop.color, shown.stopColor),
    "stop.opacity": channel(c.ColorStop, c.ColorStop.opacity, shown.stopOpacity),
    chars: channel(c.Chars, c.Chars, shown.chars),
    "textAnimator.progress": channel(c.TextAnimator, c.TextAnimator.progress, c.TextAnimator.progress),
    "textStyle.fontSize": channel(c.TextStyle, c.TextStyle.fontSize, shown.fontSize),
    "textStyle.letterSpacing": channel(c.TextStyle, c.TextStyle.letterSpacing, shown.letterSpacing),
    "textStyle.leading": channel(c.TextStyle, c.TextStyle.leading, shown.leading),
  };
  tables.set(c, table);
  return table;
}

/** What a channel shows on an entity without an authored value. Channels left out are not reset. */
const RESET: Record<string, unknown> = {
  "position.x": 0,
  "position.y": 0,
  "anchor.x": 0.5,
  "anchor.y": 0.5,
  "offset.x": 0,
  "offset.y": 0,
  rotation: 0,
  "skew.x": 0,
  "skew.y": 0,
  opacity: 1,
  color: 0,
  blur: 0,
  volume: 0,
  "textStyle.fontSize": 16,
  "textStyle.letterSpacing": 0,
  "textStyle.leading": 1,
  "stroke.width": 1,
  "stroke.dash": 0,
  "stroke.dashGap": 0,
  "stroke.dashOffset": 0,
  "trim.start": 0,
  "trim.end": 1,
  "trim.offset": 0,
  "textPath.offset": 0,
  vertexRadius: 0,
  "mixedVertexRadius.topLeft": 0,
  "mixedVertexRadius.topRight": 0,
  "mixedVertexRadius.bottomRight": 0,
  "mixedVertexRadius.bottomLeft": 0,
  "stop.offset": 0,
  "stop.color": 0,
  "stop.opacity": 1,
  chars: "",
};

interface ResetField {
  readonly authored: Column<unknown>;
  readonly computed: Column<unknown>;
  readonly fallback: unknown;
}
const resetFields = new WeakMap<ComponentStores, readonly ResetField[]>();

function resetFieldsOf(world: EditorWorld): readonly ResetField[] {
  let fields = resetFields.get(world.components);
  if (!fields) {
    const table = getChannelTable(world);
    fields = Object.entries(RESET).map(([name, fallback]) => ({ ...table[name], fallback }));
    resetFields.set(world.components, fields);
  }
  return fields;
}

/** Shows an entity as it was authored, before animation. */
export function resetComputedFromAuthored(world: EditorWorld, eid: number | null): void {
  if (eid === null) return;
  // A component that was removed left nothing in its columns.
  for (const { authored, computed, fallback } of resetFieldsOf(world)) {
    computed[eid] = authored[eid] ?? fallback;
  }
  const { Computed, Scale, UniformScale } = world.components;
  if (hasComponent(world, eid, UniformScale)) {
    Computed.scaleX[eid] = Computed.scaleY[eid] = UniformScale[eid] ?? 1;
  } else {
    const has = hasComponent(world, eid, Scale);
    Computed.scaleX[eid] = (has ? Scale.x[eid] : undefined) ?? 1;
    Computed.scaleY[eid] = (has ? Scale.y[eid] : undefined) ?? 1;
  }
  Computed.textKey[eid] = -1;
  Computed.path[eid] = undefined;
}

/** The layer on whose clock a track, a keyframe, a fill or the like runs; a layer is its own. */
export function owningLayerOf(world: EditorWorld, eid: number): number | null {
  let at: number | null = eid;
  while (at !== null && !isLayer(world, at)) at = parentOf(world, at);
  return at;
}

/** Where a layer stands on its own clock, in frames. */
export const layerLocalFrame = (world: EditorWorld, layer: number): number =>
  world.components.Computed.localTime[layer] ?? 0;

/** The live track that drives a channel of an entity. */
export function findKeyframeTrack(world: EditorWorld, eid: number, channel: string): number | null {
  const { KeyframeTrack, Deleted } = world.components;
  // Asked for every text animator in every frame: a query would cost more than the walk.
  for (const child of world.entities.children[eid] ?? []) {
    if (KeyframeTrack.property[child] !== channel || !hasComponent(world, child, KeyframeTrack)) continue;
    if (!hasComponent(world, child, Deleted)) return child;
  }
  return null;
}

/** A track's live keyframes in time order. */
export function trackKeyframes(world: EditorWorld, track: number): number[] {
  const { Keyframe, Deleted } = world.components;
  return [...queryEntities(world, [Keyframe, noneOf(Deleted), ChildOf(track)])].sort(
    (a, b) => Keyframe.time[a] - Keyframe.time[b] || a - b,
  );
}

/**
 * Collects the tracks that drive the layer of an entity and what belongs to the layer (fills, strokes, their
 * colour stops, effects, text animators), and notes in each track what it drives.
 */
export function refreshTrackCache(world: EditorWorld, eid: number): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const { Cache, KeyframeTrack, Keyframe, Deleted } = world.components;
  const tracks: number[] = [];
  const visit = (holder: number) => {
    for (const child of world.entities.children[holder] ?? []) {
      if (hasComponent(world, child, Deleted)) continue;
      if (hasComponent(world, child, KeyframeTrack)) {
        KeyframeTrack.target[child] = holder;
        tracks.push(child);
      } else if (!hasComponent(world, child, Keyframe) && !isLayer(world, child)) {
        visit(child);
      }
    }
  };
  visit(layer);
  Cache.keyframeTracks[layer] = tracks;
}
