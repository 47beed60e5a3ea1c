import {
  type EditorWorld,
  entityExists,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
} from "@engine/world/core";

/** When a running template program need not draw, and how an offline render waits for what it draws. */

const ROOTS_VALID_MS = 2000;
const MAX_LEVELS = 64;

export interface MountRootCache {
  entities: readonly number[];
  at: number;
}

const hasMount = (world: EditorWorld, eid: number, mountId: string): boolean => {
  const { MountScript } = world.components;
  return hasComponent(world, eid, MountScript) && MountScript.mountId[eid] === mountId;
};

/** The topmost entities that a template program owns. */
export function getMountRoots(world: EditorWorld, mountId: string, cache: MountRootCache): readonly number[] {
  const { MountScript, Deleted } = world.components;
  const now = performance.now();
  const isValid = (eid: number) =>
    entityExists(world, eid) && !hasComponent(world, eid, Deleted) && hasMount(world, eid, mountId);
  if (cache.entities.length && now - cache.at < ROOTS_VALID_MS && cache.entities.every(isValid)) {
    return cache.entities;
  }
  cache.at = now;
  cache.entities = queryEntities(world, [MountScript, noneOf(Deleted)]).filter((eid) => {
    const parent = parentOf(world, eid);
    return MountScript.mountId[eid] === mountId && (parent === null || !hasMount(world, parent, mountId));
  });
  return cache.entities;
}

/** Which templates show which frames. The template runtime keeps it up to date. */
interface FrameUses {
  /** Roots of the templates that show a root's frame. */
  dependants: Map<number, readonly number[]>;
  /** For each key of a frame, how many running programs draw it as a picture now. */
  drawnKeys: Map<string, number>;
}
const uses = new WeakMap<EditorWorld, FrameUses>();

export function frameUsesOf(world: EditorWorld): FrameUses {
  let known = uses.get(world);
  if (!known) uses.set(world, (known = { dependants: new Map(), drawnKeys: new Map() }));
  return known;
}

/** The entity and what it lies in, nearest first. */
function lineage(world: EditorWorld, eid: number): number[] {
  const found: number[] = [];
  for (let at: number | null = eid; at !== null && found.length < MAX_LEVELS; at = parentOf(world, at)) {
    found.push(at);
  }
  return found;
}

const isShownNow = (world: EditorWorld, eid: number): boolean =>
  lineage(world, eid).every((at) => world.components.Computed.visibility[at] !== 0);

function isSeen(world: EditorWorld, root: number, visited = new Set<number>()): boolean {
  visited.add(root);
  const dependants = frameUsesOf(world).dependants.get(root);
  if (!dependants?.length) return isShownNow(world, root);
  return dependants.some((dependant) => !visited.has(dependant) && isSeen(world, dependant, visited));
}

/** Tells whether nothing of a template is in view. */
export function createMountCulledCheck(world: EditorWorld, mountId: string): () => boolean {
  const cache: MountRootCache = { entities: [], at: 0 };
  return () => {
    if (world.mode === "offline-audio") return false;
    const roots = getMountRoots(world, mountId, cache);
    if (!roots.length) return false;
    if (world.mode === "offline-video") return !roots.some((root) => isSeen(world, root));
    const { Culled, Deleted } = world.components;
    return roots.every((root) => hasComponent(world, root, Culled) || hasComponent(world, root, Deleted));
  };
}

/** Tells whether the playhead is outside a template's clip and no other template shows it. */
export function createMountOutsideClipCheck(world: EditorWorld, mountId: string): () => boolean {
  const cache: MountRootCache = { entities: [], at: 0 };
  const { Key } = world.components;
  const isDrawnElsewhere = (root: number) =>
    lineage(world, root).some(
      (eid) => hasComponent(world, eid, Key) && (frameUsesOf(world).drawnKeys.get(Key[eid]) ?? 0) > 0,
    );
  return () => {
    if (world.mode !== "realtime") return false;
    const roots = getMountRoots(world, mountId, cache);
    return roots.length > 0 && roots.every((root) => !isShownNow(world, root) && !isDrawnElsewhere(root));
  };
}

const PAINT_TOLERANCE_S = 1 / 120;
const PAINT_WAIT_MS = 2000;
const SHORT_WAIT_MS = 100;

export interface PaintState {
  /** Seconds of what was painted last. */
  paintedT: number;
  /** Called, and forgotten, after each paint. */
  waiters: { resolve(): void }[];
}

/**
 * Fulfils when a template has painted a time; with `exact` that very time, not a later one. It gives up after
 * two seconds, and sooner for a template that has kept others waiting before.
 */
export function waitForPaintedTime(
  state: PaintState,
  key: string,
  seconds: number,
  slowKeys: Set<string>,
  onTimeout?: (key: string, seconds: number) => void,
  exact = false,
): Promise<void> {
  const isPainted = () => {
    const ahead = state.paintedT - seconds;
    return exact ? Math.abs(ahead) <= PAINT_TOLERANCE_S : ahead >= -PAINT_TOLERANCE_S;
  };
  if (isPainted()) return Promise.resolve();
  return new Promise((fulfil) => {
    let waiting = true;
    const finish = () => {
      waiting = false;
      clearTimeout(timer);
      fulfil();
    };
    const wait = () =>
      state.waiters.push({
        resolve() {
          if (waiting && isPainted()) finish();
          else if (waiting) wait();
        },
      });
    const timer = setTimeout(
      () => {
        if (!slowKeys.has(key)) onTimeout?.(key, seconds);
        slowKeys.add(key);
        finish();
      },
      slowKeys.has(key) ? SHORT_WAIT_MS : PAINT_WAIT_MS,
    );
    wait();
  });
}
