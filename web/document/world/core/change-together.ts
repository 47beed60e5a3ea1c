import { refreshTimingAround } from "../animation/clip-timing";
import { refreshLayerLists } from "./caches";
import type { EditorWorld } from "./world";

/** What changed and hasn't been followed yet. */
export interface Unsettled {
  /** Containers whose lists of layers are out of date, and whether layers may have come to share a place. */
  readonly lists: Map<number, boolean>;
  /** Layers whose containers may last longer or shorter. */
  readonly layers: Set<number>;
}

/**
 * Runs `work`, which changes many layers one after another. Their containers are brought up to date once, at the end: with
 * each change all their layers would be looked at. Until then `work` can't rely on what `Cache` lists of a container, nor on
 * when that plays.
 */
export function changeTogether<T>(world: EditorWorld, work: () => T): T {
  if (world.unsettled) return work();
  const { lists, layers } = (world.unsettled = { lists: new Map(), layers: new Set() } as Unsettled);
  try {
    return work();
  } finally {
    world.unsettled = null;
    for (const [container, normalise] of lists) refreshLayerLists(world, container, normalise);
    refreshTimingAround(world, [...lists.keys(), ...layers]);
  }
}
