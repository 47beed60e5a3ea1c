import { draftStep, isScenePlaying } from "@engine/render/loop";
import { adjustmentLayers } from "@engine/transforms";
import { owningLayerOf } from "@engine/world/animation";
import {
  anyOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  pictureChanges,
  queryEntities,
} from "@engine/world/core";

/** What of the document has to be worked out and drawn again: all of it, or what some layers show. */
export type FrameScope = "all" | readonly number[];

/** What follows from a change may itself change something, such as a group's size: each is seen to twice. */
const ROUNDS = 2;
/** With more changed layers, one look at everything is cheaper. */
const MANY_LAYERS = 500;
/** Everything is looked at again after this time, as something may have changed without telling. */
const LASTS_MS = 1000;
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
  let times: readonly unknown[] = [];
  let dragged: readonly number[] = [];
  let rounds = 0;
  let place: readonly unknown[] = [];
  /** The same for a view that was moved and nothing else. */
  let moves = 0;
  let hasOnlyMoved = false;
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

  return {
    /** Asked once a frame, when its input has been handled. */
    next(now: number, resting: boolean): FrameScope {
      const state = surroundings(world);
      if (!same(state, known)) rounds = ROUNDS;
      known = state;
      const { e, f } = world.camera;
      if (!same([e, f], place)) moves = ROUNDS;
      place = [e, f];
      const shown = clocksOf(world).map((clock) => world.components.Computed.localTime[clock]);
      // While a scene plays, the next frame follows soon: one look at each is enough, as in a film.
      if (!same(shown, times)) rounds = isScenePlaying() ? Math.max(1, rounds) : ROUNDS;
      times = shown;
      collectChanged();
      const patienceMs = tookMs / (resting ? RESTING_SHARE : ACTIVE_SHARE);
      if (now - lookedAt >= Math.max(LASTS_MS, patienceMs)) rounds ||= 1;

      const layers = [...changed.keys()];
      for (const [layer, due] of changed) {
        if (due > 1) changed.set(layer, due - 1);
        else changed.delete(layer);
      }
      const hasMoved = moves > 0;
      if (hasMoved) moves--;
      hasOnlyMoved = hasMoved && rounds === 0 && layers.length === 0;
      if (hasOnlyMoved) return "all";
      if (rounds === 0 && !hasMoved) return layers;
      rounds = Math.max(0, rounds - 1);
      lookedAt = now;
      return "all";
    },
    /** Whether the layers have to be worked out only because the view was moved: what was drawn of them holds. */
    get hasOnlyMoved(): boolean {
      return hasOnlyMoved;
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
