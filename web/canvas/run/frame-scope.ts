import { draftStep } from "@document/loop";
import { adjustmentLayers } from "@document/transforms";
import { owningLayerOf } from "@document/world/animation";
import {
  anyOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  pictureChanges,
  queryEntities,
  rootOf,
} from "@document/world/core";

/** What of the document has to be worked out and drawn again: all of it, or what some layers show. */
export type FrameScope = "all" | readonly number[];

/** What follows from a change may itself change something, such as a group's size: each is seen to twice. */
const ROUNDS = 2;
/** With more changed layers, one look at everything is cheaper. */
const MANY_LAYERS = 500;
/** Everything is looked at again after this time, as something may have changed without telling. */
const LASTS_MS = 1000;
/** The same while a scene plays, whose frames nobody wants to wait for. */
const PLAYING_LASTS_MS = 5000;
/** In a large project that is done less often: it may take this share of the time. */
const RESTING_SHARE = 0.01;
const ACTIVE_SHARE = 0.05;

/** All that the picture depends on besides the values of its layers and where the view stands. */
function surroundings(world: EditorWorld): unknown[] {
  const { camera, canvas, selection } = world;
  const { Playback } = world.components;
  const state: unknown[] = [pictureChanges(), world.background, world.frameRate, draftStep(world)];
  state.push(camera.a, camera.b, camera.c, camera.d);
  state.push(
    world.entities.parentEpoch,
    world.resolution,
    canvas?.width,
    canvas?.height,
    selection.tool,
    selection.scene,
  );
  for (const clock of clocksOf(world)) state.push(Playback.playing[clock]);
  return state;
}

const clocksOf = (world: EditorWorld) => {
  const { Deleted, Playback, Scene } = world.components;
  return queryEntities(world, [anyOf(Playback, Scene), noneOf(Deleted)]);
};

/** Whether an adjustment layer changes something in another scene than its own. */
const adjustsAcross = (world: EditorWorld) =>
  adjustmentLayers
    .listAdjustmentLayers(world)
    .some((layer) =>
      adjustmentLayers
        .targetsOf(world, layer)
        .some((target) => rootOf(world, target) !== rootOf(world, layer)),
    );

const same = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((value, at) => Object.is(value, b[at]));

/** Whether a layer's look and place follow from more than its own values and its time. */
function isEntangled(world: EditorWorld, layer: number): boolean {
  const { Sequential, TextAnimator } = world.components;
  const parent = parentOf(world, layer);
  if (parent !== null && hasComponent(world, parent, Sequential)) return true;
  return (world.entities.children[layer] ?? []).some((child) => hasComponent(world, child, TextAnimator));
}

/** Knows what changed since the frame before. */
export function createFrameScope(world: EditorWorld) {
  const { Dragging } = world.components;
  /** Changed layers, with the rounds that each is still due. */
  const changed = new Map<number, number>();
  let known: readonly unknown[] = [];
  /** The frame that each clock showed. */
  let times = new Map<number, number>();
  /** Scenes at another time or with other pictures of their films, with the rounds that each is still due. */
  const moved = new Map<number, number>();
  let dragged: readonly number[] = [];
  let rounds = 0;
  let place: readonly unknown[] = [];
  /** The same for a view that was moved and nothing else. */
  let moves = 0;
  let few: readonly number[] | null = null;
  let changing: readonly number[] = [];
  let lookedAt = Number.NEGATIVE_INFINITY;
  let tookMs = 0;

  function noteChanged(eid: number): void {
    const layer = owningLayerOf(world, eid);
    if (layer === null || isEntangled(world, layer)) rounds = ROUNDS;
    else changed.set(layer, ROUNDS);
  }

  function collectChanged(): void {
    const { eids } = world.ownChanges;
    if (eids.size > MANY_LAYERS) rounds = ROUNDS;
    else for (const eid of eids) noteChanged(eid);
    eids.clear();
    // A dragged layer stays in sight outside its time too.
    const nowDragged = queryEntities(world, [Dragging]);
    if (nowDragged !== dragged) for (const eid of [...dragged, ...nowDragged]) noteChanged(eid);
    dragged = nowDragged;
    const adjusts = () => adjustmentLayers.listAdjustmentLayers(world).length > 0;
    if (changed.size > MANY_LAYERS || (changed.size > 0 && adjusts())) rounds = ROUNDS;
  }

  function followClocks(): void {
    const { Computed, Playback } = world.components;
    const shown = new Map(clocksOf(world).map((clock) => [clock, Computed.localTime[clock]]));
    const ticked = [...shown.keys()].filter((clock) => !Object.is(shown.get(clock), times.get(clock)));
    times = shown;
    // While a scene plays, the next frame follows soon: one look at each is enough, as in a film.
    for (const clock of ticked) moved.set(rootOf(world, clock), Playback.playing[clock] === 1 ? 1 : ROUNDS);
    const { renewed } = world.ownChanges;
    for (const root of [...renewed].map((paint) => rootOf(world, paint)))
      moved.set(root, Math.max(1, moved.get(root) ?? 0));
    renewed.clear();
    if (moved.size > 0 && adjustsAcross(world)) rounds = Math.max(1, rounds);
  }

  /** Whose turn it is, each for as many rounds as it is due. */
  function takeTurns(due: Map<number, number>): number[] {
    const layers = [...due.keys()];
    for (const [layer, left] of due) {
      if (left > 1) due.set(layer, left - 1);
      else due.delete(layer);
    }
    return layers;
  }

  return {
    /** Asked once a frame, when its input has been handled. */
    next(now: number, resting: boolean): FrameScope {
      const state = surroundings(world);
      if (!same(state, known)) rounds = ROUNDS;
      known = state;
      const { e, f } = world.camera;
      if (!same([e, f], place)) moves = ROUNDS;
      place = [e, f];
      followClocks();
      collectChanged();
      const lastsMs = moved.size > 0 ? PLAYING_LASTS_MS : LASTS_MS;
      const patienceMs = tookMs / (resting ? RESTING_SHARE : ACTIVE_SHARE);
      if (now - lookedAt >= Math.max(lastsMs, patienceMs)) rounds ||= 1;

      const layers = takeTurns(changed);
      const scenes = takeTurns(moved);
      const hasMoved = moves > 0;
      if (hasMoved) moves--;
      changing = [...new Set([...layers, ...scenes])];
      few = rounds === 0 ? changing : null;
      if (rounds === 0 && !hasMoved && scenes.length === 0) return layers;
      if (rounds === 0) return "all";
      rounds--;
      lookedAt = now;
      return "all";
    },
    /** The layers that may look different, apart from where the view stands; null when any may. */
    get few(): readonly number[] | null {
      return few;
    },
    /** Those that will look different in the next frame, too, as far as anybody can tell. */
    get changing(): readonly number[] {
      const { Playback } = world.components;
      const playing = clocksOf(world).filter((clock) => Playback.playing[clock] === 1);
      return [...new Set([...changing, ...playing.map((clock) => rootOf(world, clock))])];
    },
    /** Whether what was drawn holds in the frame after this one, but for the layers that change and where the view stands. */
    get isSettled(): boolean {
      return rounds === 0;
    },
    /** Hears how long it took to look at everything. */
    took(ms: number): void {
      tookMs = ms;
    },
  };
}
