import { layerChildren } from "@canvas/snap";
import { isRecord } from "@contracts/values";
import { acceptGroupPlaces } from "@document/transforms";
import { lengthProperties } from "@document/world/animation";
import {
  ChildOf,
  type Component,
  type ComponentData,
  type ComponentStores,
  type EditorWorld,
  EffectType,
  entityExists,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  suspend,
  TextMotion,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { STORED_COMPONENTS, writeStored } from "@document/world/rows";
import { getEffectByKey, getEffectForPaintId, parseShaderChannel } from "@picture/effects";
import type { DragWriter } from "./drag-writer";

/**
 * The Scale tool enlarges layers with everything measured in pixels about them: radii, strokes, shadows, blurs and
 * the keyframes of all these; in a scene also the places, sizes and type of what it holds. Each step starts from
 * what was captured when the drag began.
 */

const LOOK_TRACKS = new Set(lengthProperties("look"));
/** Of the scaled layer itself, whoever resizes it writes the rest. */
const ALL_TRACKS = new Set([...lengthProperties("box"), ...LOOK_TRACKS]);
const BLURS = new Set<number>([EffectType.LAYER_BLUR, EffectType.BACKGROUND_BLUR]);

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
const PIXEL_CHANNELS = ["x", "y", "blur", "tracking"];

const SMALLEST_FACTOR = 0.01;
const oneDecimal = (value: number) => Math.round(value * 10) / 10;

type Apply = (factor: number, writer: DragWriter) => void;

export interface ScalableContent {
  sizes: { eid: number; width: number; height: number }[];
  values: Apply[];
  /** Last, as new sizes may have moved what is pinned to an edge. */
  positions: Apply[];
}

/** What a layer's own size and place leave to be scaled; of a scene also all that it holds. */
export function collectScalableContent(world: EditorWorld, eid: number): ScalableContent {
  const content: ScalableContent = { sizes: [], values: [], positions: [] };
  collectLook(world, eid, content.values, LOOK_TRACKS);
  const { Scene, TypeReel } = world.components;
  // A type reel scales as a whole also where it is a layer of another frame.
  if (hasComponent(world, eid, Scene) || hasComponent(world, eid, TypeReel))
    for (const child of contentOf(world, eid)) collectLayer(world, child, content);
  return content;
}

/** The adjustment layers in a group, which have no box in it that could be resized. */
export const adjustmentLayersIn = (world: EditorWorld, eid: number): readonly number[] =>
  queryEntities(world, [world.components.AdjustmentLayer, noneOf(world.components.Deleted), ChildOf(eid)]);

/**
 * All that is measured in pixels about a layer and what it holds, its own size and place, too. For an adjustment layer
 * that is the way by which it moves its targets.
 */
export function collectWhole(world: EditorWorld, eid: number): ScalableContent {
  const content: ScalableContent = { sizes: [], values: [], positions: [] };
  collectLayer(world, eid, content);
  return content;
}

const contentOf = (world: EditorWorld, eid: number): readonly number[] => [
  ...new Set([...layerChildren(world, eid), ...adjustmentLayersIn(world, eid)]),
];

function collectLayer(world: EditorWorld, eid: number, content: ScalableContent): void {
  const { Position, Size } = world.components;
  if (hasComponent(world, eid, Position)) {
    const x = Position.x[eid] ?? 0;
    const y = Position.y[eid] ?? 0;
    content.positions.push((factor, writer) =>
      writer.set(eid, Position, { x: Math.round(x * factor), y: Math.round(y * factor) }),
    );
  }
  if (hasComponent(world, eid, Size))
    content.sizes.push({ eid, width: Size.width[eid] ?? 0, height: Size.height[eid] ?? 0 });
  collectValues(world, eid, content.values);
  collectLook(world, eid, content.values, ALL_TRACKS);
  for (const child of contentOf(world, eid)) collectLayer(world, child, content);
}

/** What hangs on a layer at any depth, such as shadows, tracks and keyframes, but no other layer. */
function partsOf(world: EditorWorld, eid: number): number[] {
  const { AdjustmentLayer, Deleted, Geometry, Group } = world.components;
  const parts = queryEntities(world, [noneOf(AdjustmentLayer, Deleted, Geometry, Group), ChildOf(eid)]);
  return parts.flatMap((part) => [part, ...partsOf(world, part)]);
}

function collectValues(world: EditorWorld, eid: number, values: Apply[]): void {
  const c = world.components;
  const capture = captureInto(world, values);
  const { TextStyle, Pivot, Offset } = c;
  const fontSize = TextStyle.fontSize[eid] ?? 16;
  const paragraphSpacing = TextStyle.paragraphSpacing[eid] ?? 0;
  const paragraphIndent = TextStyle.paragraphIndent[eid] ?? 0;
  capture(eid, TextStyle, (factor) => ({
    fontSize: Math.max(1, oneDecimal(fontSize * factor)),
    paragraphSpacing: oneDecimal(paragraphSpacing * factor),
    paragraphIndent: oneDecimal(paragraphIndent * factor),
  }));
  for (const component of [Pivot, Offset]) capturePoint(eid, component, capture);
  for (const range of c.Cache.textRanges[eid] ?? []) {
    const size = TextStyle.fontSize[range];
    if (size !== undefined)
      capture(range, TextStyle, (factor) => ({ fontSize: Math.max(1, oneDecimal(size * factor)) }));
  }
}

function collectLook(world: EditorWorld, eid: number, values: Apply[], tracks: ReadonlySet<string>): void {
  const c = world.components;
  const capture = captureInto(world, values);
  const { Effect } = c;
  const parts = partsOf(world, eid);
  for (const part of parts) {
    capturePoint(part, c.Offset, capture);
    if (BLURS.has(Effect.type[part])) {
      const value = Effect.value[part] ?? 0;
      capture(part, Effect, (factor) => ({ value: oneDecimal(value * factor) }));
    }
    captureShader(world, part, capture);
    const isOwn = parentOf(world, part) === eid;
    if (hasComponent(world, part, c.KeyframeTrack))
      captureTrack(world, part, capture, isOwn ? tracks : ALL_TRACKS);
  }
  for (const owner of [eid, ...parts]) {
    captureLengths(world, owner, capture);
    captureAnimator(world, owner, capture);
  }
}

type Capture = <C extends Component>(
  owner: number,
  component: C,
  scaled: (factor: number) => ComponentData<C> | null,
) => void;

const captureInto =
  (world: EditorWorld, values: Apply[]): Capture =>
  (owner, component, scaled) => {
    if (!hasComponent(world, owner, component)) return;
    values.push((factor, writer) => {
      const data = scaled(factor);
      if (data === null || !entityExists(world, owner)) return;
      if (!hasComponent(world, owner, world.components.Deleted)) writer.set(owner, component, data);
    });
  };

function capturePoint(eid: number, component: ComponentStores["Offset"], capture: Capture): void {
  const [x, y] = [component.x[eid] ?? 0, component.y[eid] ?? 0];
  capture(eid, component, (factor) => ({ x: oneDecimal(x * factor), y: oneDecimal(y * factor) }));
}

/** The parameters of an effect or shader paint that are lengths. */
function captureShader(world: EditorWorld, eid: number, capture: Capture): void {
  const { Shader } = world.components;
  const uniforms = Shader.uniforms[eid];
  const lengths = getEffectForPaintId(Shader.code[eid])?.params.filter(({ isLength }) => isLength) ?? [];
  if (!uniforms || lengths.length === 0) return;
  capture(eid, Shader, (factor) => ({
    uniforms: {
      ...uniforms,
      ...Object.fromEntries(
        lengths.flatMap(({ key }) => {
          const value = uniforms[key];
          return typeof value === "number" ? [[key, oneDecimal(value * factor)]] : [];
        }),
      ),
    },
  }));
}

/** Whether the keyframes of a channel are lengths that an effect is given. */
function isShaderLength(channel: string): boolean {
  const shader = parseShaderChannel(channel);
  const params = shader ? getEffectByKey(shader.effectKey)?.params : undefined;
  return params?.some(({ key, isLength }) => isLength && key === shader?.paramKey) ?? false;
}

const withLengths = STORED_COMPONENTS.filter(({ lengths }) => lengths);

/** What components hold in pixels, as the table of stored ones says. */
function captureLengths(world: EditorWorld, eid: number, capture: Capture): void {
  const enlarged = (value: unknown, factor: number): unknown => {
    if (typeof value === "number") return oneDecimal(value * factor);
    return Array.isArray(value) ? value.map((item) => enlarged(item, factor)) : value;
  };
  for (const stored of withLengths) {
    const { name, lengths } = stored;
    const component = world.components[name] as Component;
    if (!hasComponent(world, eid, component)) continue;
    const data = writeStored(world, eid, stored);
    capture(eid, component, (factor) => {
      if (!isRecord(data)) return enlarged(data, factor) as never;
      const fields = lengths === true ? Object.keys(data) : lengths!.filter((field) => field in data);
      return Object.fromEntries(fields.map((field) => [field, enlarged(data[field], factor)])) as never;
    });
  }
}

function captureAnimator(world: EditorWorld, eid: number, capture: Capture): void {
  const { TextAnimator } = world.components;
  const amount = TextAnimator.amount[eid];
  const channels = TextAnimator.channels[eid];
  const scalesAmount = PIXEL_MOTIONS.has(TextAnimator.motion[eid]);
  if (!channels && !scalesAmount) return;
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

function captureTrack(
  world: EditorWorld,
  track: number,
  capture: Capture,
  tracks: ReadonlySet<string>,
): void {
  const { KeyframeTrack, Keyframe, Cache, Deleted, Effect, TextRange, TextStyle } = world.components;
  const keyframes = Cache.keyframes[track] ?? [];
  const property = KeyframeTrack.property[track];
  const isBlur = property === "effect.value" && BLURS.has(Effect.type[parentOf(world, track)!]);
  if (isBlur || tracks.has(property) || isShaderLength(property)) {
    for (const keyframe of keyframes) {
      const value = Keyframe.value[keyframe] ?? 0;
      capture(keyframe, Keyframe, (factor) => ({ value: oneDecimal(value * factor) }));
    }
  }
  if (property !== "chars") return;
  // Every keyed text has styled runs of its own.
  for (const keyframe of keyframes) {
    for (const range of queryEntities(world, [TextRange, noneOf(Deleted), ChildOf(keyframe)])) {
      const size = TextStyle.fontSize[range];
      if (size !== undefined)
        capture(range, TextStyle, (factor) => ({ fontSize: Math.max(1, oneDecimal(size * factor)) }));
    }
  }
}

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
      if (!entityExists(world, eid) || hasComponent(world, eid, world.components.Deleted)) continue;
      const side = (length: number) => (length === 0 ? 0 : Math.max(1, Math.round(length * scale)));
      resizeEntity(world, eid, { width: side(width), height: side(height) });
    }
    for (const apply of content.values) apply(scale, writer);
    for (const apply of content.positions) apply(scale, writer);
    acceptGroupPlaces(world);
  });
}
