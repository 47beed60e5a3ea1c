import { type EditorWorld, hasComponent, runAsyncTransaction, setComponent } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import type { Size } from "@ground/basics";
import { easeThrough, evaluateEasing } from "@templates/draw/easing";
import { onCleanup } from "solid-js";

const GLIDE_MS = 400;
const GLIDE = easeThrough(0.33, 0, 0, 1);

/** Gives a frame a size, with everything in it following its constraints. */
const startResize =
  (world: EditorWorld, frame: number) =>
  (size: Size): void => {
    const { KeepAspectRatio } = world.components;
    if (hasComponent(world, frame, KeepAspectRatio)) setComponent(world, frame, KeepAspectRatio, size);
    resizeEntity(world, frame, { ...size });
  };

/**
 * Brings a frame to another size in a moment that one can follow, as one undo step. `start` begins each change and
 * answers what sets the sizes on the way.
 */
export function useGlidingSize(
  world: EditorWorld,
  frame: number,
  start: typeof startResize = startResize,
): (size: Size) => void {
  const { Deleted, Size } = world.components;
  let wanted: Size | null = null;
  let isClosed = false;
  let stop = () => {};
  let finish = () => {};
  // Whoever goes on with something else gets the size that they chose.
  onCleanup(() => {
    isClosed = true;
    finish();
  });

  async function glide(): Promise<void> {
    const target = wanted;
    wanted = null;
    if (!target || hasComponent(world, frame, Deleted)) return;
    // A side of 0 has no shape to come from.
    const width = Math.round(Size.width[frame]) || target.width;
    const height = Math.round(Size.height[frame]) || target.height;
    const set = start(world, frame);
    if (isClosed || matchMedia("(prefers-reduced-motion: reduce)").matches) return set(target);
    const started = performance.now();
    await new Promise<void>((done) => {
      let request = requestAnimationFrame(function next(now) {
        const time = Math.min(1, Math.max(0, now - started) / GLIDE_MS);
        const share = evaluateEasing(time, GLIDE);
        const between = (from: number, to: number) => Math.round(from + (to - from) * share);
        set({ width: between(width, target.width), height: between(height, target.height) });
        if (time === 1) done();
        else request = requestAnimationFrame(next);
      });
      stop = () => {
        cancelAnimationFrame(request);
        finish = () => {};
        done();
      };
      finish = () => {
        set(target);
        stop();
      };
    });
    finish = () => {};
  }
  return function resizeFrameAnimated(size: Size): void {
    // The size that it has reached is where the next one starts from.
    stop();
    const isAsked = wanted !== null;
    wanted = size;
    if (!isAsked) void runAsyncTransaction(world.history, "Resize frame", glide);
  };
}
