import { owningLayerOf } from "@document/world/animation";
import {
  anyOf,
  type Component,
  childrenInOrder,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
} from "@document/world/core";
import type { PathGeometry } from "@document/world/geometry";
import type { EntityRow } from "@document/world/rows";
import { templates } from "@document/world/templates";
import { ENTITY_CLIPBOARD_MARKER } from "./clipboard-marker";

/**
 * What was copied last. Layers, keyframes and easing curves each have a place of their own, shared by all
 * projects of the page; the kind tells which of them a paste means.
 */
export type ClipboardKind = "entities" | "keyframes" | "ease";

let kind: ClipboardKind | null = null;
export const getClipboardKind = (): ClipboardKind | null => kind;
export function setClipboardKind(copied: ClipboardKind): void {
  kind = copied;
}

export async function markSystemClipboard(): Promise<void> {
  try {
    await navigator.clipboard.writeText(ENTITY_CLIPBOARD_MARKER);
  } catch {
    // Without leave to write there, copying still works within the page.
  }
}

/** A copied layer with everything below it. */
export interface CopiedEntities {
  projectId: string;
  root: number;
  records: EntityRow[];
  /**
   * A frame that a copied template shows, which nobody selected: it brought it itself, or another project has none to
   * show.
   */
  shown?: "own" | "elsewhere";
}
let copiedEntities: readonly CopiedEntities[] = [];
export const getCopiedEntities = (): readonly CopiedEntities[] => copiedEntities;
export function setCopiedEntities(copied: readonly CopiedEntities[]): void {
  copiedEntities = copied;
  kind = "entities";
}

/** Parts of a layer that carry keyframes of their own, in the order in which they are looked for. */
export const KEYFRAME_HOLDER_COMPONENTS = ["Paint", "Stroke", "Shadow", "Effect"] as const;

/**
 * Where a track hangs: on the layer itself, or on which of its fills, strokes, shadows or effects. With `stop` it is
 * that colour stop of the gradient.
 */
export type KeyframeHolder =
  | { kind: "node" }
  | {
      kind: "sub";
      comp: (typeof KEYFRAME_HOLDER_COMPONENTS)[number];
      index: number;
      of?: string;
      stop?: number;
    };

export interface KeyframeClipboardEntry {
  property: string;
  holder: KeyframeHolder;
  /** Frames after the earliest copied keyframe. */
  relFrame: number;
  /** How many of these frames make a second: another layer may play slower, another project have more. */
  fps: number;
  value: number;
  easing: string;
  /** Only keyframes of a path have one. */
  path?: PathGeometry;
  /** Of a text's keyframe: the text with its styles, the keyframe first. */
  text?: readonly EntityRow[];
  /** Of an animation's keyframe: the animation itself, which goes with its last one, and the project that it is in. */
  animation?: EntityRow;
  projectId: string;
  /** It keeps its distance from the end of its clip. */
  isAnchored?: boolean;
}
let copiedKeyframes: readonly KeyframeClipboardEntry[] = [];
export const getCopiedKeyframes = (): readonly KeyframeClipboardEntry[] => copiedKeyframes;
export const hasKeyframesOnClipboard = (): boolean => copiedKeyframes.length > 0;
export function setCopiedKeyframes(copied: readonly KeyframeClipboardEntry[]): void {
  copiedKeyframes = copied;
  kind = "keyframes";
}

function holdersOf(world: EditorWorld, layer: number, comp: (typeof KEYFRAME_HOLDER_COMPONENTS)[number]) {
  const { Paint } = world.components;
  const found = childrenInOrder(world, layer, [world.components[comp] as Component]);
  return comp === "Paint" ? found.filter((fill) => Paint[fill] !== PaintKind.SURFACE) : found;
}

const stopsOf = (world: EditorWorld, fill: number) =>
  childrenInOrder(world, fill, [world.components.ColorStop]);

export function describeKeyframeHolder(world: EditorWorld, track: number): KeyframeHolder {
  const parent = parentOf(world, track);
  const isStop = parent !== null && hasComponent(world, parent, world.components.ColorStop);
  const holder = isStop ? parentOf(world, parent) : parent;
  const layer = holder === null ? null : owningLayerOf(world, holder);
  if (holder === null || layer === null) return { kind: "node" };
  for (const comp of KEYFRAME_HOLDER_COMPONENTS) {
    if (!hasComponent(world, holder, world.components[comp] as Component)) continue;
    const of = kindOfPart(world, holder);
    const alike = holdersOf(world, layer, comp).filter((part) => kindOfPart(world, part) === of);
    const index = alike.indexOf(holder);
    if (index < 0) continue;
    return {
      kind: "sub",
      comp,
      index,
      ...(of !== undefined && { of }),
      ...(isStop && { stop: stopsOf(world, holder).indexOf(parent) }),
    };
  }
  return { kind: "node" };
}

/** Each kind of effect and shader has parameters of its own. */
function kindOfPart(world: EditorWorld, part: number): string | undefined {
  const { Effect, Shader } = world.components;
  if (hasComponent(world, part, Shader)) return Shader.code[part];
  return hasComponent(world, part, Effect) ? String(Effect.type[part]) : undefined;
}

/** The part of another layer that answers to a holder; the last one where that layer has fewer of its kind. */
export function resolveKeyframeHolder(
  world: EditorWorld,
  target: number,
  holder: KeyframeHolder,
): number | null {
  if (holder.kind === "node") return target;
  const found = holdersOf(world, target, holder.comp).filter((part) => kindOfPart(world, part) === holder.of);
  const part = found[holder.index] ?? found.at(-1) ?? null;
  if (part === null || holder.stop === undefined) return part;
  const stops = stopsOf(world, part);
  return stops[holder.stop] ?? stops.at(-1) ?? null;
}

/** The layer or text animator that pasted keyframes go to. */
export function keyframePasteTarget(world: EditorWorld): number | null {
  const { Selected, Keyframe, TextAnimator, Deleted, Geometry, Group } = world.components;
  // What was cut stays selected until something else is.
  const [keyframe] = queryEntities(world, [Selected, Keyframe, noneOf(Deleted)]);
  if (keyframe !== undefined) {
    const track = parentOf(world, keyframe);
    const holder = track === null ? null : parentOf(world, track);
    if (holder === null || hasComponent(world, holder, TextAnimator)) return holder;
    return owningLayerOf(world, holder) ?? holder;
  }
  const [layer] = queryEntities(world, [Selected, anyOf(Geometry, Group), noneOf(Deleted)]);
  return layer === undefined ? null : (templates.getTemplateDrawingSurface(world, layer) ?? layer);
}
