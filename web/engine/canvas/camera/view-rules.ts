import type { EditorWorld } from "@engine/world/core";

/** What other features may do to the view: hold it still, keep it near something, or take the wheel. */

type WheelTaker = (world: EditorWorld, point: { x: number; y: number }, event: WheelEvent) => boolean;

const locks = new Set<(world: EditorWorld) => boolean>();
const clamps = new Set<(world: EditorWorld) => void>();
const wheelTakers = new Set<WheelTaker>();
const altWheelTakers = new Set<WheelTaker>();

const joining =
  <T>(set: Set<T>) =>
  (member: T): (() => void) => {
    set.add(member);
    return () => set.delete(member);
  };

/** A lock answers true while the view must not move. */
export const registerCameraLock = joining(locks);
/** A clamp corrects `world.camera` after the person moved it. */
export const registerCameraClamp = joining(clamps);
/** A taker answers true when it used the wheel; the point is in device pixels. */
export const registerWheelTaker = joining(wheelTakers);
/** Asked only with Alt held, and only while the view is free. */
export const registerAltWheelTaker = joining(altWheelTakers);

export const isCameraLocked = (world: EditorWorld) => [...locks].some((isLocked) => isLocked(world));

export function clampCamera(world: EditorWorld): void {
  for (const clamp of clamps) clamp(world);
}

export const takesWheel: WheelTaker = (world, point, event) =>
  [...wheelTakers].some((take) => take(world, point, event));

export const takesAltWheel: WheelTaker = (world, point, event) =>
  [...altWheelTakers].some((take) => take(world, point, event));
