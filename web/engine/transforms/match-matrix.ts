import { findKeyframeTrack } from "@engine/world/animation";
import {
  type Component,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@engine/world/core";
import { type Affine, twoDecimals } from "@engine/world/geometry";
import { layerParts, readMatrix } from "./local";

type Write = (eid: number, component: Component, data: never) => void;

const ANIMATED = ["rotation", "skew.x", "scale", "scale.x", "scale.y"];

/**
 * Turns, skews and scales a layer as a matrix of its parent's space does: so it looks the same after it has changed
 * its parent. Its place is the caller's matter; an animation stays as it is.
 */
export function matchMatrix(world: EditorWorld, eid: number, matrix: Affine, write?: Write): void {
  const { Computed, LocalTransform, Rotation, Scale, Skew, UniformScale } = world.components;
  if (ANIMATED.some((channel) => findKeyframeTrack(world, eid, channel))) return;
  const set = (component: Component, data: unknown) =>
    write ? write(eid, component, data as never) : setComponent(world, eid, component, data as never);
  const before = layerParts(world, eid, readMatrix(LocalTransform, eid));
  const after = layerParts(world, eid, matrix);
  const differs = (part: keyof typeof after) => Math.abs(after[part] - before[part]) > 0.0001;
  if (differs("rotation")) set(Rotation, twoDecimals(after.rotation));
  if (differs("skewX")) set(Skew, { x: twoDecimals(after.skewX), y: 0 });
  if (!differs("scaleX") && !differs("scaleY")) return;
  const sign = (scale: number | undefined) => ((scale ?? 1) < 0 ? -1 : 1);
  const x = after.scaleX * sign(Computed.scaleX[eid]);
  const y = after.scaleY * sign(Computed.scaleY[eid]);
  if (hasComponent(world, eid, UniformScale) && Math.abs(x - y) < 0.0001) set(UniformScale, x);
  else {
    // Beside a scale of the whole, separate ones would do nothing.
    detachComponent(world, eid, UniformScale);
    set(Scale, { x, y });
  }
}
