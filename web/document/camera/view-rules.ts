import type { EditorWorld } from "@document/world/core";

/** What other features may do to the view: keep it near something, or take the wheel. */

type WheelTaker = (world: EditorWorld, point: { x: number; y: number }, event: WheelEvent) => boolean;

const clamps = new Set<(world: EditorWorld) => void>();
const altWheelTakers = new Set<WheelTaker>();

const joining =
  <T>(set: Set<T>) =>
  (member: T): (() => void) => {
    set.add(member);
    return () => set.delete(member);
  };

/** A clamp corrects `world.camera` after the person moved it. */
export const registerCameraClamp = joining(clamps);
/** Asked only with Alt held; answers true when it used the wheel. The point is in device pixels. */
export const registerAltWheelTaker = joining(altWheelTakers);

export function clampCamera(world: EditorWorld): void {
  for (const clamp of clamps) clamp(world);
}

export const takesAltWheel: WheelTaker = (world, point, event) =>
  [...altWheelTakers].some((take) => take(world, point, event));
