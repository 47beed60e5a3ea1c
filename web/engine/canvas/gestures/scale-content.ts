/*
 * Collects the pixel measures below a layer once and can then apply any factor to them. Collecting
 * walks down the layers and stores sizes as plain numbers, and the rest as closures that remember
 * their starting value. Applying writes sizes first, then values, then positions, each time from
 * the starting numbers, so repeated steps neither compound nor lose precision. The factor is thus
 * the total since collecting, not the change since the last step.
 */
import { layerChildren } from "@engine/canvas/snap";
import {
  ChildOf,
  type Component,
  type ComponentData,
  type EditorWorld,
  entityExists,
  hasComponent,
  noneOf,
  queryEntities,
  suspend,
  TextMotion,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import type { DragWriter } from "./drag-writer";

/**
 * The Scale tool enlarges a scene with everything measured in pixels inside it: places, sizes, type, radii,
 * strokes, blurs and the keyframes of all these. Each step starts from what was captured when the drag began.
 */

const SCALABLE_TRACKS = new Set([
  "position.x",
  "position.y",
  "offset.x",
  "offset.y",
  "width",
  "height",
  "blur",
  "stroke.width",
  "vertexRadius",
  "mixedVertexRadius.topLeft",
  "mixedVertexRadius.topRight",
  "mixedVertexRadius.bottomRight",
  "mixedVertexRadius.bottomLeft",
  "textStyle.fontSize",
]);

/** The animators whose amount is a distance or a blur. `MOVE` keeps its distances in its channels. */
const PIXEL_MOTIONS = new Set<number>([
  TextMotion.SLIDE_UP,
  TextMotion.SLIDE_DOWN,
  TextMotion.SLIDE_LEFT,
  TextMotion.SLIDE_RIGHT,
  TextMotion.BLUR,
  TextMotion.RISE_SOFT,
  TextMotion.TRACK_IN,
]);
/**
 * The other channels of an animator are not lengths and keep their values.
 */
const PIXEL_CHANNELS = ["x", "y", "blur", "tracking"];

/**
 * Keeps the factor above zero: 0.004 is applied as 0.01.
 */
const SMALLEST_FACTOR = 0.01;
/**
 * Rounds only what is written, never the captured number: 12.34 is stored as 12.3, yet the next
 * step starts from 12.34 again.
 */
const oneDecimal = (value: number) => Math.round(value * 10) / 10;

/**
 * The factor counts from the captured state, so calling it twice with 2 still only doubles.
 */
type Apply = (factor: number, writer: DragWriter) => void;

export interface ScalableContent {
  sizes: { eid: number; width: number; height: number }[];
  values: Apply[];
  /** Last, as new sizes may have moved what is pinned to an edge. */
  positions: Apply[];
}

/**
 * Starts at the children: the given layer's own size is the caller's business.
 */
export function collectScalableContent(world: EditorWorld, scene: number): ScalableContent {
  const content: ScalableContent = { sizes: [], values: [], positions: [] };
  for (const child of layerChildren(world, scene)) collectLayer(world, child, content);
  return content;
}

/**
 * Adds to the one shared `content` at each depth, so nested layers end up in the same three lists.
 */
function collectLayer(world: EditorWorld, eid: number, content: ScalableContent): void {
  const { Position, Size } = world.components;
  if (hasComponent(world, eid, Position)) {
    const x = Position.x[eid] ?? 0;
    const y = Position.y[eid] ?? 0;
    // Both coordinates are read before the closure is made. Reading them inside it would scale
    // places that an earlier step had already scaled.
    content.positions.push((factor, writer) =>
      writer.set(eid, Position, { x: Math.round(x * factor), y: Math.round(y * factor) }),
    );
  }
  if (hasComponent(world, eid, Size))
    content.sizes.push({ eid, width: Size.width[eid] ?? 0, height: Size.height[eid] ?? 0 });
  collectValues(world, eid, content.values);
  for (const child of layerChildren(world, eid)) collectLayer(world, child, content);
}

function collectValues(world: EditorWorld, eid: number, values: Apply[]): void {
  const c = world.components;
  // Children with geometry or of the group kind are kept out, as layers get their own turn in
  // `collectLayer`; taking them here too would scale their values as parts as well.
  const parts = queryEntities(world, [noneOf(c.Deleted, c.Geometry, c.Group), ChildOf(eid)]);
  const capture = <C extends Component>(
    owner: number,
    component: C,
    scaled: (factor: number) => ComponentData<C> | null,
  ) => {
    // An owner without the component is skipped, so scaling never adds one, and the fallback
    // values read below have no effect there.
    if (!hasComponent(world, owner, component)) return;
    values.push((factor, writer) => {
      const data = scaled(factor);
      // Checked on each application, since the owner can be removed between collecting and a later
      // step.
      if (data === null || !entityExists(world, owner) || hasComponent(world, owner, c.Deleted)) return;
      writer.set(owner, component, data);
    });
  };

  const { TextStyle, CornerRadius, MixedCornerRadius, Pivot, Blur } = c;
  const fontSize = TextStyle.fontSize[eid] ?? 16;
  const paragraphSpacing = TextStyle.paragraphSpacing[eid] ?? 0;
  const paragraphIndent = TextStyle.paragraphIndent[eid] ?? 0;
  // Type never falls below 1: a size of 16 at the factor 0.01 rounds to 0.2 and is written as 1.
  // Spacing and indent have no such floor.
  capture(eid, TextStyle, (factor) => ({
    fontSize: Math.max(1, oneDecimal(fontSize * factor)),
    paragraphSpacing: oneDecimal(paragraphSpacing * factor),
    paragraphIndent: oneDecimal(paragraphIndent * factor),
  }));
  const radius = CornerRadius[eid] ?? 0;
  capture(eid, CornerRadius, (factor) => oneDecimal(radius * factor));
  const corners = (["topLeft", "topRight", "bottomRight", "bottomLeft"] as const).map(
    (corner) => [corner, MixedCornerRadius[corner][eid] ?? 0] as const,
  );
  capture(eid, MixedCornerRadius, (factor) =>
    Object.fromEntries(corners.map(([corner, value]) => [corner, oneDecimal(value * factor)])),
  );
  const pivot = { x: Pivot.x[eid] ?? 0, y: Pivot.y[eid] ?? 0 };
  capture(eid, Pivot, (factor) => ({ x: oneDecimal(pivot.x * factor), y: oneDecimal(pivot.y * factor) }));

  // Blurs, strokes and animators may sit on the layer itself or on one of its parts, so both are
  // tried.
  for (const owner of [eid, ...parts]) {
    const blur = Blur[owner] ?? 0;
    capture(owner, Blur, (factor) => oneDecimal(blur * factor));
    captureStroke(world, owner, capture);
    captureAnimator(world, owner, capture);
    if (hasComponent(world, owner, c.KeyframeTrack)) captureTrack(world, owner, capture);
  }
  // A range without a font size of its own is left alone; giving it one would detach it from the
  // text's size.
  for (const range of c.Cache.textRanges[eid] ?? []) {
    const size = TextStyle.fontSize[range];
    if (size !== undefined)
      capture(range, TextStyle, (factor) => ({ fontSize: Math.max(1, oneDecimal(size * factor)) }));
  }
}

type Capture = <C extends Component>(
  owner: number,
  component: C,
  scaled: (factor: number) => ComponentData<C> | null,
) => void;

/**
 * Optional lists are written only where they existed, so a plain stroke gains no dashes or
 * separate sides. Each application builds new lists and leaves the captured ones as they were.
 */
function captureStroke(world: EditorWorld, eid: number, capture: Capture): void {
  const { StrokeStyle } = world.components;
  const width = StrokeStyle.width[eid] ?? 1;
  const dash = StrokeStyle.dash[eid];
  const dashOffset = StrokeStyle.dashOffset[eid];
  const sides = StrokeStyle.sides[eid];
  const all = (list: number[], factor: number) => list.map((value) => oneDecimal(value * factor));
  capture(eid, StrokeStyle, (factor) => ({
    width: oneDecimal(width * factor),
    ...(dash && { dash: all(dash, factor) }),
    ...(dashOffset !== undefined && { dashOffset: oneDecimal(dashOffset * factor) }),
    ...(sides && { sides: all(sides, factor) }),
  }));
}

function captureAnimator(world: EditorWorld, eid: number, capture: Capture): void {
  const { TextAnimator } = world.components;
  const amount = TextAnimator.amount[eid];
  const channels = TextAnimator.channels[eid];
  const scalesAmount = PIXEL_MOTIONS.has(TextAnimator.motion[eid]);
  // With no channels and an amount that is not a length, there is nothing to write.
  if (!channels && !scalesAmount) return;
  // The channels are written as one object, so those that do not scale are copied along; otherwise
  // the write would drop them. At a factor of 2, an `x` of 10 becomes 20 beside its unchanged
  // neighbours.
  capture(eid, TextAnimator, (factor) => ({
    ...(scalesAmount && { amount: oneDecimal(amount * factor) }),
    ...(channels && {
      channels: {
        ...channels,
        ...Object.fromEntries(
          PIXEL_CHANNELS.filter((name) => name in channels).map((name) => [
            name,
            oneDecimal(channels[name] * factor),
          ]),
        ),
      },
    }),
  }));
}

function captureTrack(world: EditorWorld, track: number, capture: Capture): void {
  const { KeyframeTrack, Keyframe, Cache, Deleted, TextRange, TextStyle } = world.components;
  const keyframes = Cache.keyframes[track] ?? [];
  // Tracks of other properties keep their values. A `position.x` keyframe of 120 becomes 180 at a
  // factor of 1.5, in step with the position itself.
  if (SCALABLE_TRACKS.has(KeyframeTrack.property[track])) {
    for (const keyframe of keyframes) {
      const value = Keyframe.value[keyframe] ?? 0;
      capture(keyframe, Keyframe, (factor) => ({ value: oneDecimal(value * factor) }));
    }
  }
  if (KeyframeTrack.property[track] !== "chars") return;
  // Every keyed text has styled runs of its own.
  for (const keyframe of keyframes) {
    for (const range of queryEntities(world, [TextRange, noneOf(Deleted), ChildOf(keyframe)])) {
      const size = TextStyle.fontSize[range];
      if (size !== undefined)
        capture(range, TextStyle, (factor) => ({ fontSize: Math.max(1, oneDecimal(size * factor)) }));
    }
  }
}

/**
 * Can be called at each step of a drag with the same content, because nothing captured is altered
 * here.
 */
export function applyScaleToContent(
  world: EditorWorld,
  content: ScalableContent,
  factor: number,
  writer: DragWriter,
): void {
  const scale = Math.max(SMALLEST_FACTOR, factor);
  // The keyframes are scaled themselves; a new one at the playhead would add a stop to the animation.
  suspend(world, ["autoKeyframes"], () => {
    for (const { eid, width, height } of content.sizes) {
      // A layer deleted since the capture is passed over without stopping the others.
      if (!entityExists(world, eid) || hasComponent(world, eid, world.components.Deleted)) continue;
      // A side of 0 stays 0, as a line needs, while any other keeps at least 1: 10 at a factor of
      // 0.02 gives 0.2, which is written as 1.
      const side = (length: number) => (length === 0 ? 0 : Math.max(1, Math.round(length * scale)));
      resizeEntity(world, eid, { width: side(width), height: side(height) });
    }
    for (const apply of content.values) apply(scale, writer);
    for (const apply of content.positions) apply(scale, writer);
  });
}
