import type { Size } from "@ground/basics";
import { clamp } from "@ground/basics/numbers";
import type { SpaceView } from "./camera";

const [LONGEST_STEP_MS, PAUSE_MS] = [64, 120];
const KEPT = 0.55;
const LEAD_MS = 900;
const SLOWEST_LEAD = 0.2;

/** How fast the plane moves on the screen, in pixels a millisecond, and where to. */
export function createCameraMotionTracker() {
  let before: { view: SpaceView; time: number } | null = null;
  let [speed, zoomSpeed, velocityX, velocityY] = [0, 0, 0, 0];
  return {
    speed: () => speed,
    sample(view: SpaceView, time: number): number {
      const elapsed = before ? time - before.time : 0;
      if (before && elapsed > 0) {
        const step = Math.min(elapsed, LONGEST_STEP_MS);
        const [x, y] = [(view.x - before.view.x) / step, (view.y - before.view.y) / step];
        const zoom = (Math.abs(Math.log(view.scale / before.view.scale)) / step) * 900;
        const kept = elapsed > PAUSE_MS ? 0 : KEPT;
        const blend = (old: number, now: number) => old * kept + now * (1 - kept);
        speed = blend(speed, Math.hypot(x, y) * view.scale + zoom);
        zoomSpeed = blend(zoomSpeed, zoom);
        [velocityX, velocityY] = [blend(velocityX, x), blend(velocityY, y)];
      }
      before = { view, time };
      return speed;
    },
    /** How far the plane will have gone in a moment; null while it rests or is zoomed. */
    lead({ scale }: SpaceView, { width, height }: Size): { x: number; y: number } | null {
      if (speed < SLOWEST_LEAD || zoomSpeed > speed / 2) return null;
      const [farX, farY] = [(2 * width) / scale, (2 * height) / scale];
      return {
        x: clamp(velocityX * LEAD_MS, -farX, farX),
        y: clamp(velocityY * LEAD_MS, -farY, farY),
      };
    },
  };
}
