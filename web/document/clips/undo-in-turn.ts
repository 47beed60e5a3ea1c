import {
  ChildOf,
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  perWorld,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { rippleSequentialChildren } from "./overlaps";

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
 * An undo or redo may put a clip back to where others have moved theirs since, or let it play longer media than it had
 * then: the next ones play after it, until the next step takes it away again. To be called when something of others comes
 * into an open project, and when media change for good.
 */
export const keepUndoInTurn = perWorld((world) => {
  const { history } = world;
  const { Delay } = world.components;
  /** The clips that made way, with their delays before and after that. */
  const moved = new Map<number, { from: number | undefined; to: number | undefined }>();
  const delayOf = (clip: number) => (hasComponent(world, clip, Delay) ? Delay[clip] : undefined);
  let newest = history.newestSerial;
  let stop = () => {};
  history.velkOnReplaying(() => {
    // Whoever listens to the history by now may bring back more.
    stop();
    const before = new Set(findOverlapping(world));
    stop = history.velkOnReplayed(() => makeWay(before));
    // The person has gone on from there.
    if (history.newestSerial !== newest) moved.clear();
  });
  const makeWay = (before: ReadonlySet<number>) => {
    newest = history.newestSerial;
    const back = [...moved].filter(([clip, { to }]) => isLive(world, clip) && delayOf(clip) === to);
    moved.clear();
    if (back.length > 0) {
      history.untrack(() => {
        for (const [clip, { from }] of back) {
          if (from === undefined) detachComponent(world, clip, Delay);
          else setComponent(world, clip, Delay, from);
        }
      });
    }
    const found = findOverlapping(world).filter((sequence) => !before.has(sequence));
    if (found.length === 0) return;
    history.untrack(() => {
      for (const sequence of found) {
        const clips = [...queryEntities(world, [noneOf(world.components.Deleted), ChildOf(sequence)])];
        const delays = clips.map(delayOf);
        rippleSequentialChildren(world, sequence);
        for (const [at, clip] of clips.entries()) {
          const [from, to] = [delays[at], delayOf(clip)];
          if (from !== to) moved.set(clip, { from, to });
        }
      }
    });
  };
  return world;
});
