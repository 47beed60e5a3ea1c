import { holdGroups, settleSubtree } from "@engine/transforms";
import { beginSceneIn } from "@engine/world/animation";
import { type CopiedEntities, getCopiedEntities } from "@engine/world/commands";
import {
  ancestorsOf,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  sceneOf,
  setComponent,
  stackingOrderOf,
} from "@engine/world/core";
import type { Point } from "@engine/world/geometry";
import { createCopier } from "./copies";
import { pushSelectionRestore, selectCopies } from "./duplicate";
import { placeCopiesBeside, placePastedScenes } from "./free-space";
import { positionOf } from "./grouping";
import { resolveClipOverlaps } from "./overlaps";

const isScene = ({ root, records }: CopiedEntities): boolean =>
  records.some((record) => record.eid === root && record.Scene !== undefined);

/** The selected frame or group that takes what is pasted; not one that is itself being pasted. */
export function selectedContainer(world: EditorWorld, copied: readonly CopiedEntities[] = []): number | null {
  const { Selected, Scene, Group, Deleted } = world.components;
  const pasted = new Set(copied.map(({ projectId, root }) => (projectId === world.projectId ? root : -1)));
  for (const eid of queryEntities(world, [Selected, noneOf(Deleted)])) {
    if (pasted.has(eid)) return null;
    if (hasComponent(world, eid, Scene) || hasComponent(world, eid, Group)) return eid;
  }
  return null;
}

/** Where a copied layer goes that no selected frame or group takes: beside its original, else into the open frame. */
function ownPlace(world: EditorWorld, { projectId, root, records }: CopiedEntities): number | null {
  const parent = records.find((record) => record.eid === root)?.ChildOf;
  const isFromHere = projectId === world.projectId;
  if (isFromHere && parent === undefined) return null;
  if (isFromHere && isLive(world, parent!) && isLayer(world, parent!)) return parent!;
  const { scene } = world.selection;
  return scene !== null && isLive(world, scene) ? scene : null;
}

/** Keeps a layer that was copied elsewhere within sight of its new frame. */
function bringInside(world: EditorWorld, eid: number, frame: number, from: Point | null): void {
  const { Computed, Position } = world.components;
  const old = positionOf(world, eid);
  const place = { x: old.x - (from?.x ?? 0), y: old.y - (from?.y ?? 0) };
  const size = { x: Computed.width[eid] ?? 0, y: Computed.height[eid] ?? 0 };
  const room = { x: Computed.width[frame] ?? 0, y: Computed.height[frame] ?? 0 };
  const isOutside = (["x", "y"] as const).some(
    (axis) => place[axis] + size[axis] <= 0 || place[axis] >= room[axis],
  );
  if (isOutside) {
    place.x = Math.round((room.x - size.x) / 2);
    place.y = Math.round((room.y - size.y) / 2);
  }
  if (place.x !== old.x || place.y !== old.y) setComponent(world, eid, Position, place);
}

/**
 * Pasted clips that the playhead doesn't meet, and all on a sequence, where they would cover their originals, begin
 * at the playhead.
 */
function bringToPlayhead(world: EditorWorld, pasted: readonly number[]): void {
  const { Computed, Delay, Sequential } = world.components;
  const { scene } = world.selection;
  if (scene === null) return;
  const clips = pasted.filter((eid) => ancestorsOf(world, eid).includes(scene));
  const now = Math.round(Computed.localTime[scene] ?? 0);
  const startOf = (clip: number) => Computed.start[clip] ?? 0;
  const isMet = (clip: number) => startOf(clip) <= now && now < (Computed.end[clip] ?? 0);
  const isOnSequence = (clip: number) => hasComponent(world, parentOf(world, clip)!, Sequential);
  if (!clips.length || (clips.some(isMet) && !clips.some(isOnSequence))) return;
  const shift = now - Math.min(...clips.map(startOf));
  for (const clip of clips) setComponent(world, clip, Delay, (Delay[clip] ?? 0) + shift);
  resolveClipOverlaps(world, clips);
}

/** Pastes layers and frames, by default those that were copied last. Whether there were any. */
export function pasteEntities(
  world: EditorWorld,
  copied: readonly CopiedEntities[] = getCopiedEntities(),
): boolean {
  if (!copied.length) return false;
  const container = selectedContainer(world, copied);
  // Only in a frame can another one be played.
  const frameAround = container !== null && sceneOf(world, container) !== null ? container : null;
  const copier = createCopier(world);
  const settleGroups = container === null ? () => {} : holdGroups(world, stackingOrderOf(world, container));
  world.history.transaction("Paste", () => {
    pushSelectionRestore(world);
    const targetOf = (entry: CopiedEntities) =>
      isScene(entry) ? frameAround : (container ?? ownPlace(world, entry));
    const copies = copier.insert(copied, targetOf);
    const pasted: number[] = [];
    const frames = new Map<number, number>();
    const framesFromElsewhere: number[] = [];
    for (const entry of copied) {
      const copy = copies.get(entry.root);
      if (copy === undefined) continue;
      pasted.push(copy);
      const target = parentOf(world, copy);
      const from = entry.records.find(({ eid }) => eid === entry.root)?.ChildOf;
      if (target === null) {
        if (!isScene(entry)) continue;
        // A scene that began late in another one is a film of its own now.
        if (from !== undefined) setComponent(world, copy, world.components.Delay, 0);
        if (entry.projectId === world.projectId) frames.set(entry.root, copy);
        else framesFromElsewhere.push(copy);
      } else if (from !== target && hasComponent(world, target, world.components.Scene)) {
        // The size of a group is known only then.
        settleSubtree(world, copy);
        // Layers that lay on the canvas itself stay in place where the frame lies under them.
        bringInside(world, copy, target, from === undefined ? positionOf(world, target) : null);
        if (isScene(entry) && from === undefined) beginSceneIn(world, copy, target);
      }
    }
    for (const copy of pasted) settleSubtree(world, copy);
    settleGroups();
    bringToPlayhead(world, pasted);
    placeCopiesBeside(world, frames);
    placePastedScenes(world, framesFromElsewhere);
    selectCopies(world, pasted);
  });
  copier.settle();
  return true;
}
