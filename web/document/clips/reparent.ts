import { updateLocalTimes } from "@document/time";
import { notePlaced, surroundingsAtRest, takeOverTransform } from "@document/transforms";
import {
  beginSceneIn,
  getClipFrameRange,
  lastsToEnd,
  shownRootFrame,
  TRIM_TO_END,
} from "@document/world/animation";
import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  moveToParent,
  parentOf,
  rootOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { invertAffine, multiplyAffine } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { keepLength, setClipEnd, shiftKeyframes } from "./clip-edges";
import { cutClipStart, trimToSpan } from "./end-anchors";
import { shiftClip } from "./overlaps";
import { keepStackingOrder } from "./stacking";

/** The moment that a layer shows, with what it takes to show that in another scene. */
export interface ShownMoment {
  root: number;
  /** The frame of the scene around it; null on the canvas itself, where no time passes. */
  frame: number | null;
  /** When it begins there, untrimmed. */
  delay: number;
  trim: { start: number; end: number } | null;
  /** The last frame of its own that it shows, also where it lasts as long as what it lies in. */
  end: number;
}

export function shownMomentOf(world: EditorWorld, layer: number): ShownMoment {
  const { Computed, Scene, Trim } = world.components;
  const root = rootOf(world, layer);
  const isTimed = hasComponent(world, root, Scene);
  return {
    root,
    frame: isTimed ? shownRootFrame(world, layer) : null,
    delay: Computed.delay[layer] ?? 0,
    trim: hasComponent(world, layer, Trim) ? { start: Trim.start[layer], end: Trim.end[layer] } : null,
    end: getClipFrameRange(world, layer).end,
  };
}

/** Lets a layer show a moment at the playhead of the scene in which it lies now. */
function showMoment(world: EditorWorld, layer: number, moment: ShownMoment): void {
  const { root, frame, delay, trim } = moment;
  const { Computed, Delay, Scene, Trim } = world.components;
  const home = rootOf(world, layer);
  const now = hasComponent(world, home, Scene) ? shownRootFrame(world, layer) : null;
  const begin = (at: number) => {
    const late = at - (Computed.delay[layer] ?? 0);
    if (late) setComponent(world, layer, Delay, (Delay[layer] ?? 0) + late);
  };
  // On the canvas itself nothing ends that it could last to.
  const isEndless = trim?.end === TRIM_TO_END && parentOf(world, layer) === null;
  if (trim) setComponent(world, layer, Trim, isEndless ? { ...trim, end: moment.end } : trim);
  else detachComponent(world, layer, Trim);
  begin(home === root || now === null || frame === null ? delay : delay + now - frame);
  if (home === root || now === null) return;
  const [start, end] = [Computed.start[layer] ?? 0, Computed.end[layer] ?? 0];
  if (frame === null && (now < start || now >= end)) begin(delay + now - start);
  // Nothing plays before the scene does.
  else if (start < 0 && end > 0) cutClipStart(world, layer, 0);
}

/**
 * Makes a scene that began in another one a film of its own, which begins at 0. What was put before its beginning would be
 * out of reach there: the film begins with that.
 */
export function beginAlone(world: EditorWorld, scene: number): void {
  const { Cache, Computed, Delay, Trim } = world.components;
  setComponent(world, scene, Delay, 0);
  const layers = [...(Cache.children[scene] ?? []), ...(Cache.masks[scene] ?? [])];
  const isTrimmed = hasComponent(world, scene, Trim);
  const first = isTrimmed ? Trim.start[scene] : Math.min(...layers.map((layer) => Computed.start[layer]));
  if (!(first < 0) || first === -Infinity) return;
  for (const layer of layers) if (!lastsToEnd(world, layer)) shiftClip(world, layer, -first);
  if (isTrimmed) setComponent(world, scene, Trim, { start: 0, end: Trim.end[scene] - first });
  shiftKeyframes(world, scene, -first);
}

/** What masked a group is an ordinary layer elsewhere: there it would mask all that is around it. */
export function endMasking(world: EditorWorld, layer: number): void {
  detachComponent(world, layer, world.components.IsMask);
  detachComponent(world, layer, world.components.MaskMode);
}

/**
 * Moves a layer to another parent, or to the canvas. It looks as before, on its whole path, and plays at the same time. In
 * another scene, with a playhead of its own, it shows there what it showed, or `moment`. Throws where it can't lie there.
 */
export function reparentInPlace(
  world: EditorWorld,
  layer: number,
  parent: number | null,
  moment: ShownMoment = shownMomentOf(world, layer),
): void {
  const from = parentOf(world, layer);
  if (from === parent) return;
  const root = rootOf(world, layer);
  const isLeaving = parent !== null && rootOf(world, parent) !== root;
  if (isLeaving && templates.wouldShowItself(world, layer, parent))
    throw new Error("A template can't lie in a scene that it shows");
  const { AdjustmentLayer, Computed, Playback, Scene, Sequential } = world.components;
  const end = Computed.end[layer] ?? 0;
  const before = surroundingsAtRest(world, layer);
  const isScene = hasComponent(world, layer, Scene);
  if (parent === null ? isScene : hasComponent(world, parent, Sequential)) keepLength(world, layer);
  moveToParent(world, layer, parent);
  // Beside the scenes it may have been playing by itself.
  if (parent !== null && !isScene && hasComponent(world, layer, Playback))
    setComponent(world, layer, Playback, { playing: 0 }, false);
  endMasking(world, layer);
  if (rootOf(world, layer) !== root) {
    if (isScene && parent === null) beginAlone(world, layer);
    else if (isScene) beginSceneIn(world, layer, parent);
    else showMoment(world, layer, moment);
    updateLocalTimes(world, rootOf(world, layer), layer);
  } else if (lastsToEnd(world, layer) && !hasComponent(world, layer, AdjustmentLayer)) {
    // What it lies in now may end elsewhere.
    if (Computed.end[layer] !== end) setClipEnd(world, layer, end);
  }
  // Out of the reach of an adjustment layer it keeps what that did to it.
  const after = surroundingsAtRest(world, layer);
  takeOverTransform(world, layer, multiplyAffine(invertAffine(after), before));
  notePlaced(world, layer);
}

/** Clips of a sequence play one after another: what is to play with one of them stands above the sequence. */
export function liftOutOfSequences(world: EditorWorld, layers: Iterable<number>): void {
  const { Computed, Sequential, Trim } = world.components;
  for (const layer of layers) {
    let inner = layer;
    let holder = parentOf(world, layer);
    let [start, end] = [-Infinity, Infinity];
    while (holder !== null && hasComponent(world, holder, Sequential)) {
      if (hasComponent(world, holder, Trim))
        [start, end] = [Math.max(start, Computed.start[holder]), Math.min(end, Computed.end[holder])];
      inner = holder;
      holder = parentOf(world, holder);
    }
    // What a trimmed sequence doesn't show stays out of sight.
    if (inner === layer || !trimToSpan(world, layer, start, end)) continue;
    reparentInPlace(world, layer, holder);
    const others = stackingOrderOf(world, holder).filter((eid) => eid !== layer);
    keepStackingOrder(
      world,
      others.flatMap((eid) => (eid === inner ? [eid, layer] : eid)),
    );
  }
}

/**
 * Lets those of some layers go on playing when they did that lie over other clips of their sequence: they stand above it. Of
 * the layers themselves the rearmost stay.
 */
export function liftOverlapping(world: EditorWorld, layers: readonly number[]): void {
  const { Computed, Sequential } = world.components;
  const given = new Set(layers);
  for (const parent of new Set(layers.map((eid) => parentOf(world, eid)))) {
    if (parent === null || !hasComponent(world, parent, Sequential)) continue;
    const siblings = stackingOrderOf(world, parent);
    const clips = siblings.filter((eid) => !given.has(eid));
    const over = siblings.filter((eid) => {
      if (!given.has(eid)) return false;
      const isFree = clips.every(
        (clip) => Computed.end[clip] <= Computed.start[eid] || Computed.start[clip] >= Computed.end[eid],
      );
      if (isFree) clips.push(eid);
      return !isFree;
    });
    liftOutOfSequences(world, over.reverse());
  }
}
