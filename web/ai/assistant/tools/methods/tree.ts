import { isSequence, isTextLayer } from "@canvas/edit/kinds";
import { measureTexts } from "@canvas/run/text-pass";
import { layerFillsOf } from "@document/paints";
import { settleSubtree } from "@document/transforms";
import { clipRate, keyframesOf, lastsToEnd, TEXT_ANIMATOR_PROGRESS } from "@document/world/animation";
import {
  childrenInOrder,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  PaintKind,
  parentOf,
  stackingOrderOf,
} from "@document/world/core";
import { firstLetters, toHundredths } from "@ground/basics";
import { textSizingOf } from "@picture/text/style";
import { colorToHex } from "../protocol/arguments";
import { describeSide } from "./animations";
import { describeEffects } from "./effects";
import { isTemplateDrawingSurface } from "./entities";
import { entityKindOf } from "./kind";
import { velkAiTemplateLabel } from "./template";
import { transitionNameOf } from "./transitions";

const LONGEST_CONTENT = 160;
const MOST_KEYFRAMES = 40;

/** A layer as an assistant sees it. What it doesn't have is left out. */
export interface TreeOutlineNode {
  eid: number;
  name: string | null;
  kind: string;
  /** In what it lies in. */
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  fill?: string;
  text?: { content: string; font: string; size: number; color?: string; grow: string };
  template?: { family: string; preset: string };
  media?: { id: string; name: string };
  children?: TreeOutlineNode[];
  [detail: string]: unknown;
}

/** What lies directly in a frame, the rearmost first. */
export const frameChildLayers = (world: EditorWorld, frame: number): number[] =>
  childrenInOrder(world, frame, [world.components.Position]);

/** "#rrggbb" of a layer's rearmost solid fill. */
export function solidFillOf(world: EditorWorld, layer: number): string | undefined {
  const { Color, Paint } = world.components;
  const fill = layerFillsOf(world, layer).find((one) => Paint[one] === PaintKind.SOLID);
  return fill === undefined ? undefined : colorToHex(Color[fill] ?? 0);
}

function mediaOf(world: EditorWorld, layer: number) {
  const { AssetId, Paint } = world.components;
  const id = layerFillsOf(world, layer)
    .filter((fill) => Paint[fill] !== PaintKind.SOLID && hasComponent(world, fill, AssetId))
    .map((fill) => AssetId[fill])
    .find(Boolean);
  if (!id) return undefined;
  return { id, name: world.assets.get(id)?.name ?? id };
}

function textOf(world: EditorWorld, layer: number) {
  const { Chars, TextStyle } = world.components;
  const chars = Chars[layer] ?? "";
  const beginning = chars.length > LONGEST_CONTENT ? firstLetters(chars, LONGEST_CONTENT - 1) : chars;
  return {
    content: beginning.length < chars.length ? `${beginning}…` : chars,
    font: `${TextStyle.fontFamily[layer] ?? ""} ${TextStyle.fontWeight[layer] ?? ""}`.trim(),
    size: TextStyle.fontSize[layer],
    color: solidFillOf(world, layer),
    grow: textSizingOf(world, layer),
    ...(TextStyle.verticalTrim[layer] === 1 && { vertical_trim: true }),
  };
}

function transitionOf(world: EditorWorld, layer: number) {
  const { Transition } = world.components;
  if (!hasComponent(world, layer, Transition)) return undefined;
  const seconds = toHundredths((Transition.duration[layer] ?? 0) / world.frameRate);
  return { type: transitionNameOf(Transition.type[layer]), seconds };
}

/** The keyframes of the layer itself and of its colour, as set_keyframes takes them. */
function describeKeyframes(world: EditorWorld, layer: number) {
  const { Cache, Keyframe, KeyframeTrack } = world.components;
  const told: Record<string, unknown[]> = {};
  for (const track of Cache.keyframeTracks[layer] ?? []) {
    const property = KeyframeTrack.property[track] ?? "";
    const isColor = property === "color";
    // What moves the settings of a template has a name with a colon, and is told with them.
    const isOwn = KeyframeTrack.target[track] === layer && !property.includes(":");
    if ((!isColor && !isOwn) || told[property]) continue;
    const keys = keyframesOf(world, track);
    const known = keys.slice(0, MOST_KEYFRAMES).map((key) => ({
      frame: Keyframe.time[key],
      value: isColor ? colorToHex(Keyframe.value[key] ?? 0) : Keyframe.value[key],
      easing: Keyframe.easing[key] || undefined,
    }));
    told[property] =
      keys.length > MOST_KEYFRAMES ? [...known, `and ${keys.length - MOST_KEYFRAMES} more`] : known;
  }
  return Object.keys(told).length ? told : undefined;
}

/** The part of a clip's own frames that is seen; null for an end that is the end of what it lies in. */
function trimOf(world: EditorWorld, layer: number) {
  const { Trim } = world.components;
  if (!hasComponent(world, layer, Trim)) return undefined;
  return [Trim.start[layer], lastsToEnd(world, layer) ? null : Trim.end[layer]];
}

/** When a clip at another speed is seen, in frames of what it lies in: its own frames don't tell. */
function speedOf(world: EditorWorld, layer: number) {
  const speed = clipRate(world, layer);
  if (speed === 1) return undefined;
  const { delay, end, start } = world.components.Computed;
  const parent = parentOf(world, layer);
  const origin = parent === null ? 0 : (delay[parent] ?? 0);
  return { speed, seen: [start[layer] - origin, end[layer] - origin] };
}

/** A layer with those in it, so many levels deep. Layers of one parent go from the back to the front. */
export function buildTreeOutline(world: EditorWorld, eid: number, depth: number): Promise<TreeOutlineNode> {
  // A page that nobody sees draws nothing: texts and groups would be as large as when it was seen last.
  measureTexts(world, entitySubtree(world, eid));
  settleSubtree(world, eid);
  return outlineOf(world, eid, depth);
}

async function outlineOf(world: EditorWorld, eid: number, depth: number): Promise<TreeOutlineNode> {
  const { Cache, Computed, Delay, Hidden, KeyframeTrack, Name, Position } = world.components;
  const isPlaced = hasComponent(world, eid, Position);
  const effects = describeEffects(world, eid);
  const tracks = (Cache.keyframeTracks[eid] ?? [])
    .map((track) => KeyframeTrack.property[track])
    .filter((property) => property && property !== TEXT_ANIMATOR_PROGRESS);
  const children =
    depth > 0 ? stackingOrderOf(world, eid).filter((child) => !isTemplateDrawingSurface(world, child)) : [];
  const size = (length: number | undefined) => (length === undefined ? undefined : toHundredths(length));
  return {
    eid,
    name: (hasComponent(world, eid, Name) && Name[eid]) || null,
    kind: entityKindOf(world, eid),
    x: isPlaced ? Position.x[eid] : undefined,
    y: isPlaced ? Position.y[eid] : undefined,
    width: size(Computed.width[eid]),
    height: size(Computed.height[eid]),
    delay: hasComponent(world, eid, Delay) ? Delay[eid] : undefined,
    trim: trimOf(world, eid),
    ...speedOf(world, eid),
    hidden: hasComponent(world, eid, Hidden) || undefined,
    template: (await velkAiTemplateLabel(world, eid)) ?? undefined,
    ...(isTextLayer(world, eid) ? { text: textOf(world, eid) } : { fill: solidFillOf(world, eid) }),
    media: mediaOf(world, eid),
    in: describeSide(world, eid, "in") ?? undefined,
    out: describeSide(world, eid, "out") ?? undefined,
    effects: effects.length ? effects : undefined,
    sequence: isSequence(world, eid) || undefined,
    transition: transitionOf(world, eid),
    tracks: tracks.length ? tracks : undefined,
    keyframes: describeKeyframes(world, eid),
    ...(depth > 0 && {
      children: await Promise.all(children.map((child) => outlineOf(world, child, depth - 1))),
    }),
  };
}
