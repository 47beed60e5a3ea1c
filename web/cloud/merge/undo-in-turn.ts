import { rippleSequentialChildren } from "@engine/clips";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  isLayer,
  noneOf,
  perWorld,
  queryEntities,
} from "@engine/world/core";

/** Sequences in which a clip begins before the last one ends, but for what plays beside others or grows with them. */
function findOverlapping(world: EditorWorld): number[] {
  const { AdjustmentLayer, Computed, Deleted, Group, IsMask, Sequential } = world.components;
  const isClip = (eid: number) =>
    isLayer(world, eid) && ![AdjustmentLayer, Group, IsMask].some((kind) => hasComponent(world, eid, kind));
  return queryEntities(world, [Sequential, noneOf(Deleted)]).filter((sequence) => {
    const spans = queryEntities(world, [noneOf(Deleted), ChildOf(sequence)])
      .filter(isClip)
      .map((eid) => ({ start: Computed.start[eid] ?? 0, end: Computed.end[eid] ?? 0 }))
      .sort((a, b) => a.start - b.start);
    return spans.some(({ start }, at) => at > 0 && start < spans[at - 1]!.end);
  });
}

/**
 * Others may have moved their clips to where one stood that an undo or redo puts back: they play after it then. To be
 * called when something of others comes into an open project.
 */
export const keepUndoInTurn = perWorld((world) => {
  /** Null where what others did comes in during an undo. */
  let before: ReadonlySet<number> | null = null;
  world.history.velkOnReplaying(() => {
    before = new Set(findOverlapping(world));
  });
  world.history.velkOnReplayed(() => {
    const found = before ? findOverlapping(world).filter((sequence) => !before!.has(sequence)) : [];
    if (found.length === 0) return;
    world.history.untrack(() => {
      for (const sequence of found) rippleSequentialChildren(world, sequence);
    });
  });
  return world;
});
