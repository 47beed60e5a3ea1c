import { type CopiedEntities, getCopiedEntities } from "@document/commands";
import {
  holdGroups,
  placeAtRest,
  positionAtRest,
  shiftPosition,
  takeOverTransform,
} from "@document/transforms";
import { beginSceneIn, findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entityExists,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  rootOf,
  sceneAround,
  sceneOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { invertAffine, multiplyAffine } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { createCopier, showNew } from "./copies";
import { pushSelectionRestore, selectCopies } from "./duplicate";
import { panToReveal, placeCopiesBeside, placePastedScenes } from "./free-space";
import { boxAround } from "./grouping";
import { rippleSequentialChildren, shiftClip } from "./overlaps";
import { beginAlone, endMasking } from "./reparent";

const isScene = ({ root, records }: CopiedEntities): boolean =>
  records.some((record) => record.eid === root && record.Scene !== undefined);

/** Whether something was copied from among clips that play one after another. */
function isFromSequence(world: EditorWorld, { projectId, root, records }: CopiedEntities): boolean {
  const parent = records.find((record) => record.eid === root)?.ChildOf;
  const isFromHere = projectId === world.projectId && parent !== undefined && entityExists(world, parent);
  return isFromHere && hasComponent(world, parent, world.components.Sequential);
}

/**
 * The selected frame or group that takes what is pasted; not one that is itself being pasted. A sequence takes only
 * clips of sequences: anything else would overwrite what it covers there.
 */
export function selectedContainer(world: EditorWorld, copied: readonly CopiedEntities[] = []): number | null {
  const { Selected, Scene, Group, Sequential, Deleted } = world.components;
  const pasted = new Set(copied.map(({ projectId, root }) => (projectId === world.projectId ? root : -1)));
  const areClips = copied.length > 0 && copied.every((entry) => isFromSequence(world, entry));
  for (const eid of queryEntities(world, [Selected, noneOf(Deleted)])) {
    if (pasted.has(eid)) return null;
    if (hasComponent(world, eid, Sequential) && !areClips) continue;
    if (hasComponent(world, eid, Scene) || hasComponent(world, eid, Group)) return eid;
  }
  return null;
}

/**
 * Where a copied layer goes that no selected frame or group takes: beside its original, where that lies in the open
 * frame, else into this.
 */
function ownPlace(
  world: EditorWorld,
  { projectId, root, records }: CopiedEntities,
  scene: number | null,
): number | null {
  const parent = records.find((record) => record.eid === root)?.ChildOf;
  const isFromHere = projectId === world.projectId;
  if (isFromHere && parent === undefined) return null;
  const open = scene !== null && isLive(world, scene) ? scene : null;
  const stands = isFromHere && isLive(world, parent!) && isLayer(world, parent!);
  return stands && (open === null || rootOf(world, parent!) === rootOf(world, open)) ? parent! : open;
}

/**
 * Puts a copy that has another parent than its original where and when that was: in the same frame over it, in another one
 * as far from its corner. What lay on the canvas itself stays in place there.
 */
function placeInParent(world: EditorWorld, copy: number, target: number, from: number | null): void {
  const oldFrame = sceneAround(world, from);
  const frame = oldFrame === null ? null : sceneAround(world, target);
  const between = (inner: number | null, outer: number | null) =>
    multiplyAffine(invertAffine(placeAtRest(world, outer)), placeAtRest(world, inner));
  takeOverTransform(world, copy, multiplyAffine(between(frame, target), between(from, oldFrame)));
  const { Computed, Delay } = world.components;
  const late = (from === null ? 0 : (Computed.delay[from] ?? 0)) - (Computed.delay[target] ?? 0);
  if (late) setComponent(world, copy, Delay, (Delay[copy] ?? 0) + late);
}

/** Brings a layer that can't be seen in its new frame, wherever it flies, into the middle of that. */
function bringInside(world: EditorWorld, eid: number, frame: number): void {
  const { Computed, Keyframe } = world.components;
  const { x, y, width, height } = boxAround(world, [eid]);
  const now = positionAtRest(world, eid);
  const room = { x: Computed.width[frame] ?? 0, y: Computed.height[frame] ?? 0 };
  const isOutside = (axis: "x" | "y", low: number, length: number) => {
    const track = findKeyframeTrack(world, eid, `position.${axis}`);
    const stops = track === null ? [] : keyframesOf(world, track);
    const ways = [0, ...stops.map((key) => Keyframe.value[key] - now[axis])];
    return low + Math.max(...ways) + length <= 0 || low + Math.min(...ways) >= room[axis];
  };
  if (!isOutside("x", x, width) && !isOutside("y", y, height)) return;
  shiftPosition(world, eid, {
    x: Math.round((room.x - width) / 2) - x,
    y: Math.round((room.y - height) / 2) - y,
  });
}

/** The first frame at which something can be seen in the scenes that lie in the open one. */
function earliestFrame(world: EditorWorld, layer: number): number {
  const { Computed, Scene, Trim } = world.components;
  const begins = ancestorsOf(world, layer)
    .filter((at) => hasComponent(world, at, Scene) && parentOf(world, at) !== null)
    .map((at) => (hasComponent(world, at, Trim) ? Computed.start[at] : Computed.delay[at]) ?? 0);
  return Math.max(-Infinity, ...begins);
}

/** Puts clips of a sequence after the one that plays where they begin. What comes next makes room. */
function insertInTurn(world: EditorWorld, sequence: number, pasted: readonly number[]): void {
  const { Computed } = world.components;
  const start = Math.min(...pasted.map((eid) => Computed.start[eid]));
  const playing = stackingOrderOf(world, sequence).find(
    (eid) => !pasted.includes(eid) && Computed.start[eid] < start && start < Computed.end[eid],
  );
  const begin = playing === undefined ? start : Computed.end[playing];
  for (const clip of pasted) shiftClip(world, clip, begin - start);
  rippleSequentialChildren(world, sequence, pasted);
}

/**
 * Pasted clips that the playhead doesn't meet, and all on a sequence, where they would cover their originals, begin
 * at the playhead.
 */
function bringToPlayhead(world: EditorWorld, pasted: readonly number[], scene: number | null): void {
  const { Computed, Sequential } = world.components;
  if (scene === null) return;
  const clips = pasted.filter((eid) => ancestorsOf(world, eid).includes(scene));
  const now = Math.round(Computed.localTime[scene] ?? 0);
  const startOf = (clip: number) => Computed.start[clip] ?? 0;
  const isMet = (clip: number) => startOf(clip) <= now && now < (Computed.end[clip] ?? 0);
  const parents = new Set(clips.map((clip) => parentOf(world, clip)!));
  const sequences = [...parents].filter((parent) => hasComponent(world, parent, Sequential));
  if (!clips.some(isMet) || sequences.length) {
    const late = now - Math.min(...clips.map(startOf));
    for (const clip of clips) shiftClip(world, clip, late);
  }
  for (const clip of clips) shiftClip(world, clip, Math.max(0, earliestFrame(world, clip) - startOf(clip)));
  for (const sequence of sequences)
    insertInTurn(
      world,
      sequence,
      clips.filter((clip) => parentOf(world, clip) === sequence),
    );
}

export interface PasteTarget {
  container: number | null;
  scene: number | null;
}

/** Where something goes that is pasted now. What comes from elsewhere may take its time, in which others are opened. */
export const pasteTarget = (world: EditorWorld, copied: readonly CopiedEntities[]): PasteTarget => ({
  container: selectedContainer(
    world,
    copied.filter(({ shown }) => !shown),
  ),
  scene: world.selection.scene,
});

/** Pastes layers and frames, by default those that were copied last. Whether there were any. */
export function pasteEntities(
  world: EditorWorld,
  all: readonly CopiedEntities[] = getCopiedEntities(),
  target = pasteTarget(world, all),
): boolean {
  const isHere = ({ shown, projectId }: CopiedEntities) =>
    shown === "elsewhere" && projectId === world.projectId;
  const copied = all.filter((entry) => !isHere(entry));
  if (!copied.length) return false;
  const { container, scene } = [target.container, target.scene].every(
    (eid) => eid === null || isLive(world, eid),
  )
    ? target
    : pasteTarget(world, copied);
  // Only in a frame can another one be played.
  const frameForScenes = container !== null && sceneOf(world, container) !== null ? container : null;
  const copier = createCopier(world);
  const settleGroups = container === null ? () => {} : holdGroups(world, stackingOrderOf(world, container));
  world.history.transaction("Paste", () => {
    pushSelectionRestore(world);
    const targetOf = (entry: CopiedEntities) => {
      if (entry.shown) return null;
      const target = isScene(entry) ? frameForScenes : (container ?? ownPlace(world, entry, scene));
      const isFromHere = entry.projectId === world.projectId;
      // In a scene that it shows a template would show itself, and nothing of it could be seen.
      const isCircle =
        target !== null && isFromHere && templates.wouldShowItself(world, entry.records, target);
      return isCircle ? null : target;
    };
    const copies = copier.insert(copied, targetOf);
    const pasted: number[] = [];
    const frames = new Map<number, number>();
    const framesFromElsewhere: number[] = [];
    const outOfFrames: number[] = [];
    const moved: number[] = [];
    for (const entry of copied) {
      const copy = copies.get(entry.root);
      if (copy === undefined) continue;
      if (!entry.shown) pasted.push(copy);
      const target = parentOf(world, copy);
      const from = entry.records.find(({ eid }) => eid === entry.root)?.ChildOf;
      if (target === null) {
        if (!isScene(entry)) {
          if (from !== undefined || entry.projectId !== world.projectId) outOfFrames.push(copy);
          continue;
        }
        if (from !== undefined) beginAlone(world, copy);
        if (entry.projectId === world.projectId) frames.set(entry.root, copy);
        else framesFromElsewhere.push(copy);
      } else if (from !== target) {
        endMasking(world, copy);
        moved.push(copy);
        const isFromHere = entry.projectId === world.projectId;
        if (isFromHere && (from === undefined || entityExists(world, from)))
          placeInParent(world, copy, target, from ?? null);
        if (isScene(entry) && from === undefined) beginSceneIn(world, copy, target);
      }
    }
    bringToPlayhead(world, pasted, scene);
    for (const copy of moved) {
      const frame = parentOf(world, copy);
      if (!isLive(world, copy) || frame === null || !hasComponent(world, frame, world.components.Scene))
        continue;
      showNew(world, copy);
      bringInside(world, copy, frame);
    }
    settleGroups();
    placeCopiesBeside(world, frames);
    placePastedScenes(world, framesFromElsewhere);
    // Their places come from elsewhere, and may be far from what is looked at.
    panToReveal(
      world,
      outOfFrames.map((eid) => boxAround(world, [eid])),
    );
    selectCopies(world, pasted);
  });
  copier.settle();
  return true;
}
