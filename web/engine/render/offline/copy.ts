import { getClipMediaDurationFrames, TRIM_TO_END } from "@engine/world/animation";
import {
  anyOf,
  ChildOf,
  createEditorWorld,
  createInertStore,
  DEFAULT_CLIP_LENGTH,
  type EditorWorld,
  hasComponent,
  noneOf,
  queryEntities,
  setComponent,
} from "@engine/world/core";
import { type EntityRow, serializeEntityRow } from "@engine/world/rows";

/** An entity and all below it that is not deleted, parents first. What is omitted takes its content along. */
export function liveSubtree(world: EditorWorld, root: number, omit?: ReadonlySet<number>): number[] {
  const found = [root];
  for (let at = 0; at < found.length; at++) {
    for (const child of queryEntities(world, [noneOf(world.components.Deleted), ChildOf(found[at])])) {
      if (!omit?.has(child)) found.push(child);
    }
  }
  return found;
}

/** The rows of a subtree, with its root free of its old place: visible, at the top level, from time 0. */
function copyableRows(world: EditorWorld, entities: readonly number[]): EntityRow[] {
  return entities.map((eid, index) => {
    const { velkEntityId: _, ...row } = serializeEntityRow(world, eid);
    if (index > 0) return row as EntityRow;
    const { ChildOf: _parent, Delay: _delay, Hidden: _hidden, ...root } = row;
    return root as EntityRow;
  });
}

/** A subtree as it was at one moment. */
export interface SubtreeCopy {
  /** The root comes first. */
  rows: readonly EntityRow[];
  /** What its times are counted in. */
  frameRate: number;
}

export const copySubtree = (world: EditorWorld, root: number, omit?: ReadonlySet<number>): SubtreeCopy => ({
  rows: copyableRows(world, liveSubtree(world, root, omit)),
  frameRate: world.frameRate,
});

/** A world beside the open project: it shares its media and fonts, and stores nothing. */
export function createOfflineWorld(
  source: EditorWorld,
  audio: BaseAudioContext,
  settings: Pick<EditorWorld, "mode" | "frameRate">,
): EditorWorld {
  const world = createEditorWorld(source.projectId, audio as AudioContext, createInertStore());
  Object.assign(world, settings, { resolution: 1, assets: source.assets, fonts: [...source.fonts] });
  world.promises = [];
  return world;
}

/**
 * Converts all times that are stored in frames. They stay unrounded: a clip's place is rounded once, from the
 * sum of its times, so clips that touch go on touching at every rate.
 */
export function rescaleFrameTimestamps(world: EditorWorld, fromRate: number, toRate: number): void {
  if (fromRate === toRate) return;
  const factor = toRate / fromRate;
  const { Animation, Delay, Keyframe, TextAnimator, Transition, Trim } = world.components;
  pinDefaultLengths(world);
  const columns = [
    Delay,
    Trim.start,
    Trim.end,
    Transition.duration,
    Keyframe.time,
    Animation.duration,
    Animation.delay,
    TextAnimator.unit,
  ];
  for (const column of columns) {
    column.forEach((frames, eid) => {
      if (Number.isFinite(frames) && frames !== TRIM_TO_END) column[eid] = frames * factor;
    });
  }
}

/** Clips whose length nothing tells last a fixed number of frames, which now has to become a time. */
function pinDefaultLengths(world: EditorWorld): void {
  const { Audio, Cache, Geometry, Group, PlaybackRate, Scene, Sequential, Trim } = world.components;
  const untrimmed = queryEntities(world, [anyOf(Geometry, Group, Audio), noneOf(Trim)]);
  for (const eid of untrimmed) {
    const spansChildren = [Group, Scene, Sequential].some((kind) => hasComponent(world, eid, kind));
    const hasLength = spansChildren
      ? Cache.children[eid]?.some((child) => Trim.end[child] !== TRIM_TO_END)
      : getClipMediaDurationFrames(world, eid) !== null;
    if (hasLength) continue;
    const rate = (hasComponent(world, eid, PlaybackRate) && PlaybackRate[eid]) || 1;
    setComponent(world, eid, Trim, { start: 0, end: DEFAULT_CLIP_LENGTH * rate }, false);
  }
}
