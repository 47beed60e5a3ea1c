import { layerMotion, moveLayer } from "@document/loop/motion-pass";
import { updateLocalTimes } from "@document/time";
import { adjustmentOf, placeSubtree, readMatrix, settleSubtree, writeMatrix } from "@document/transforms";
import { clipRate } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLayer,
  paintTraits,
  parentOf,
} from "@document/world/core";
import { type Affine, multiplyAffine } from "@document/world/geometry";

/** Media, programs and words can only be shown as they are now. */
export function canShowOtherTimes(world: EditorWorld, layer: number): boolean {
  const { Audio, Caption, KeyframeTrack, Paint, Transition } = world.components;
  return entitySubtree(world, layer).every(
    (eid) =>
      !(hasComponent(world, eid, Paint) && paintTraits(Paint[eid]).moves) &&
      !hasComponent(world, eid, Audio) &&
      !hasComponent(world, eid, Caption) &&
      !hasComponent(world, eid, Transition) &&
      !(hasComponent(world, eid, KeyframeTrack) && KeyframeTrack.property[eid] === "chars"),
  );
}

/** Shows a layer with all it holds at other times, while a frame is drawn. Call `restore` whatever happens. */
export class RepeatTimeSampler {
  private readonly members: readonly number[];
  private readonly layers: readonly number[];
  private readonly columns: readonly unknown[][];
  private readonly values: readonly unknown[][];
  private readonly frame: number;
  /** What an adjustment layer adds to the root's own place. */
  private readonly adjustment: Affine | null;
  private current: number;

  constructor(
    private readonly world: EditorWorld,
    private readonly root: number,
  ) {
    const { Computed, LocalTransform, WorldBounds, WorldTransform } = world.components;
    this.members = entitySubtree(world, root);
    this.layers = this.members.filter((eid) => isLayer(world, eid));
    this.columns = [Computed, LocalTransform, WorldTransform, WorldBounds].flatMap(
      (store) => Object.values(store) as unknown[][],
    );
    this.values = this.columns.map((column) => this.members.map((eid) => column[eid]));
    this.frame = this.current = Computed.localTime[root] ?? 0;
    this.adjustment = adjustmentOf(world, root);
  }

  set(frame: number): void {
    if (frame === this.current) return;
    this.evaluate(frame);
    if (frame === this.frame) this.putBack();
    this.current = frame;
  }

  restore(): void {
    this.set(this.frame);
  }

  private evaluate(frame: number): void {
    const { world, root, layers } = this;
    const { Computed, TextAnimator } = world.components;
    const clock = ancestorsOf(world, root).at(-1);
    if (clock === undefined) {
      Computed.localTime[root] = frame;
      updateLocalTimes(world, root, root);
    } else {
      // The layers within begin and end on the same clock as this one.
      const now = Computed.localTime[clock] ?? 0;
      Computed.localTime[clock] = now + (frame - this.frame) / clipRate(world, root);
      updateLocalTimes(world, clock, root);
      Computed.localTime[clock] = now;
      Computed.localTime[root] = frame;
    }
    Computed.visibility[root] = 1;
    for (const layer of layers) {
      layerMotion.evaluation?.clearLayerTilts(world, layer);
      moveLayer(world, layer);
    }
    for (const eid of this.members) {
      if (hasComponent(world, eid, TextAnimator)) layerMotion.evaluation?.applyLayerTextAnimator(world, eid);
    }
    settleSubtree(world, root);
    if (this.adjustment) {
      const { LocalTransform } = world.components;
      writeMatrix(LocalTransform, root, multiplyAffine(this.adjustment, readMatrix(LocalTransform, root)));
    }
    placeSubtree(world, root, parentOf(world, root));
    this.keepColours();
  }

  /** Colours change with what lies around the copies: in those of another time, words would vanish before a new ground. */
  private keepColours(): void {
    const { color, stopColor } = this.world.components.Computed;
    for (const column of [color, stopColor]) {
      const values = this.values[this.columns.indexOf(column)];
      for (const [index, eid] of this.members.entries()) column[eid] = values[index] as number;
    }
  }

  /** Whatever else had a say in what the layer shows now, such as a drag, is no matter of time. */
  private putBack(): void {
    for (const [at, column] of this.columns.entries()) {
      for (const [index, eid] of this.members.entries()) column[eid] = this.values[at][index];
    }
  }
}
