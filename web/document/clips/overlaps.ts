import { lacksMediaLength, lastsToEnd, retimedSequences } from "@document/world/animation";
import {
  ancestorsOf,
  ChildOf,
  changeTogether,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  type StepUpkeep,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { setClipEnd, setClipStart } from "./clip-edges";
import { copyEntities, createCopier } from "./copies";
import { cutClipEnd, cutClipStart } from "./end-anchors";
import { isZoomClip } from "./zoom-clips";

/** What happens to the neighbours of clips that were moved, trimmed or lengthened. */

interface Span {
  start: number;
  end: number;
}

function spanOf({ components: { Computed } }: EditorWorld, clip: number): Span {
  const start = Computed.start[clip] ?? 0;
  return { start, end: Computed.end[clip] ?? start };
}

const overlaps = (a: Span, b: Span) => a.start < b.end && a.end > b.start;

const liveClips = (world: EditorWorld, parent: number): number[] =>
  queryEntities(world, [noneOf(world.components.Deleted), ChildOf(parent)]).filter((child) =>
    isLayer(world, child),
  );

/** The clips of sequences that get longer with a clip: itself, and what is around it without a length of its own. */
function clipsOfSequences(world: EditorWorld, edited: number, { inScenes = true } = {}): number[] {
  const { Group, Scene, Sequential, Trim } = world.components;
  const clips: number[] = [];
  let at: number | null = edited;
  for (let parent = parentOf(world, at); parent !== null; parent = parentOf(world, at)) {
    if (hasComponent(world, parent, Sequential)) clips.push(at);
    const isScene = hasComponent(world, parent, Scene);
    const grows = isScene ? inScenes : hasComponent(world, parent, Group);
    if (!grows || hasComponent(world, parent, Trim)) break;
    at = parent;
  }
  return clips;
}

/**
 * Settles the clips around edited ones, inside the caller's undo step. On a sequence the edited clips overwrite
 * what they cover, and so does a group that grew with them; zoom clips of one parent give way to each other. From within
 * a scene nobody sees the clips around that: they make room for it.
 */
export function resolveClipOverlaps(world: EditorWorld, edited: readonly number[]): void {
  if (!edited.length) return;
  slotZoomClips(world, edited);
  const keep = new Set(edited);
  for (const clip of new Set(edited.flatMap((eid) => clipsOfSequences(world, eid, { inScenes: false })))) {
    const { start, end } = spanOf(world, clip);
    // What it covers is a guess while this device doesn't know how long its film is.
    if (end <= start || lacksMediaLength(world, clip)) continue;
    for (const sibling of liveClips(world, parentOf(world, clip)!)) {
      if (sibling !== clip && !keep.has(sibling)) carveSpanFromClip(world, sibling, start, end, keep);
    }
  }
}

/** The frame at which the next clip of its sequence begins, or that of what gets longer with it; Infinity without any. */
export function nextClipStart(world: EditorWorld, clip: number): number {
  const starts = clipsOfSequences(world, clip).flatMap((held) =>
    liveClips(world, parentOf(world, held)!)
      .filter((other) => other !== held)
      .map((other) => spanOf(world, other).start)
      .filter((start) => start > spanOf(world, held).start),
  );
  return Math.min(Infinity, ...starts);
}

/** By how many frames a clip can grow until it meets the next one. */
export const freeFramesAfter = (world: EditorWorld, clip: number): number =>
  Math.max(0, nextClipStart(world, clip) - spanOf(world, clip).end);

/** By how many frames a clip can begin earlier before it meets the clip before it, or that before a group around it. */
export function freeFramesBefore(world: EditorWorld, clip: number): number {
  const ends = clipsOfSequences(world, clip).flatMap((held) =>
    liveClips(world, parentOf(world, held)!)
      .map((other) => spanOf(world, other))
      .filter((other) => other.start < spanOf(world, held).start)
      .map(({ end }) => end),
  );
  return Math.max(0, spanOf(world, clip).start - Math.max(-Infinity, ...ends));
}

export function slotZoomClips(world: EditorWorld, edited: readonly number[]): void {
  const { TrimDragOrigin } = world.components;
  for (const clip of edited) {
    const parent = isZoomClip(world, clip) ? parentOf(world, clip) : null;
    if (parent === null) continue;
    const others = liveClips(world, parent)
      .filter((other) => isZoomClip(world, other) && !edited.includes(other))
      .map((other) => spanOf(world, other));
    const span = spanOf(world, clip);
    if (!others.some((other) => overlaps(span, other))) continue;

    if (hasComponent(world, clip, TrimDragOrigin)) {
      const from = TrimDragOrigin.start[clip] ?? span.start;
      const to = TrimDragOrigin.end[clip] ?? span.end;
      if (span.start !== from) {
        const limit = Math.max(...others.filter((other) => other.start < from).map((other) => other.end));
        if (limit > span.start) setClipStart(world, clip, limit);
      } else {
        const limit = Math.min(...others.filter((other) => other.end > to).map((other) => other.start));
        if (limit < span.end) setClipEnd(world, clip, limit);
      }
      continue;
    }
    const surface = templates.getTemplateDrawingSurface(world, parent);
    const room = surface === null ? { start: 0, end: Infinity } : spanOf(world, surface);
    const free = findNearestFreeSlot(
      others.map(({ start, end }) => ({ startFrame: start - room.start, endFrame: end - room.start })),
      span.start - room.start,
      span.end - span.start,
      room.end - room.start,
    );
    if (free !== null) shiftClip(world, clip, free + room.start - span.start);
  }
}

/** The start nearest to the wanted one at which `length` frames fit between the intervals and below the limit. */
export function findNearestFreeSlot(
  intervals: readonly { startFrame: number; endFrame: number }[],
  wanted: number,
  length: number,
  limit: number,
): number | null {
  const candidates = [
    wanted,
    ...intervals.flatMap(({ startFrame, endFrame }) => [endFrame, startFrame - length]),
  ];
  let nearest: number | null = null;
  for (const start of candidates) {
    if (start < 0 || start + length > limit) continue;
    if (intervals.some(({ startFrame, endFrame }) => start + length > startFrame && start < endFrame))
      continue;
    if (nearest === null || Math.abs(start - wanted) < Math.abs(nearest - wanted)) nearest = start;
  }
  return nearest;
}

/** Cuts a span out of a clip: it is deleted, shortened, or split around the span. `keep` is never touched. */
export function carveSpanFromClip(
  world: EditorWorld,
  clip: number,
  spanStart: number,
  spanEnd: number,
  keep: ReadonlySet<number>,
): void {
  const { start, end } = spanOf(world, clip);
  if (end <= spanStart || start >= spanEnd) return;
  const startsInside = start >= spanStart;
  const endsInside = end <= spanEnd;
  const { Group, Trim } = world.components;
  if (startsInside && endsInside) {
    deleteEntity(world, clip);
  } else if (hasComponent(world, clip, Group) && !hasComponent(world, clip, Trim)) {
    // It spans what is in it.
    for (const child of liveClips(world, clip)) {
      if (!keep.has(child)) carveSpanFromClip(world, child, spanStart, spanEnd, keep);
    }
    if (!liveClips(world, clip).length) deleteEntity(world, clip);
  } else if (startsInside) {
    cutClipStart(world, clip, spanEnd);
  } else if (endsInside) {
    cutClipEnd(world, clip, () => setClipEnd(world, clip, spanStart));
  } else {
    const copier = createCopier(world);
    const copies = copier.insert([copyEntities(world, clip)], () => parentOf(world, clip));
    const rest = copies.get(clip);
    cutClipEnd(world, clip, () => setClipEnd(world, clip, spanStart));
    detachComponent(world, clip, world.components.Transition);
    if (rest !== undefined) cutClipStart(world, rest, spanEnd);
    copier.settle();
  }
}

/** Lets a clip begin so many frames later. */
export function shiftClip(world: EditorWorld, clip: number, frames: number): void {
  const { Delay } = world.components;
  const delay = hasComponent(world, clip, Delay) ? (Delay[clip] ?? 0) : 0;
  if (frames) setComponent(world, clip, Delay, delay + frames);
}

/**
 * Pushes the clips of a sequence apart, so that none begins before the earlier ones end. Of those that begin together the
 * lower one in the layer list comes first, and before it those that are named.
 */
export function rippleSequentialChildren(
  world: EditorWorld,
  parent: number,
  first: readonly number[] = [],
): void {
  if (!hasComponent(world, parent, world.components.Sequential)) return;
  const clips = stackingOrderOf(world, parent)
    // It ends with the sequence, which would go on growing.
    .filter((clip) => !lastsToEnd(world, clip))
    .sort(
      (a, b) =>
        spanOf(world, a).start - spanOf(world, b).start ||
        Number(first.includes(b)) - Number(first.includes(a)),
    );
  let taken = Number.NEGATIVE_INFINITY;
  changeTogether(world, () => {
    for (const clip of clips) {
      const { start, end } = spanOf(world, clip);
      if (end > start && start < taken) shiftClip(world, clip, taken - start);
      // While this device doesn't know how long a film is, nothing has to make way for it.
      if (!lacksMediaLength(world, clip)) taken = Math.max(taken, spanOf(world, clip).end);
    }
  });
}

/**
 * Clips of a sequence play one after another, whatever made one of them longer or put it there. Acts that overwrite on
 * purpose call `resolveClipOverlaps` before their step ends. Overlaps that were stored stay until a step moves a clip
 * beside them.
 */
export const sequenceUpkeep: StepUpkeep = {
  follow(world) {
    const retimed = retimedSequences(world);
    const depthOf = (sequence: number) => ancestorsOf(world, sequence).length;
    // Pushed apart, the clips of one make it longer, and the one around it has to make room for that.
    for (let depth = Math.max(-1, ...[...retimed].map(depthOf)); depth >= 0; depth--) {
      for (const sequence of [...retimed])
        if (depthOf(sequence) === depth && isLive(world, sequence)) rippleSequentialChildren(world, sequence);
    }
    retimed.clear();
  },
  accept: (world) => retimedSequences(world).clear(),
};
