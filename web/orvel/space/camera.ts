import type { Point, Size } from "@ground/basics";
import { clamp } from "@ground/basics/numbers";

/** The point of the plane in the middle of the window, and the screen's pixels for each unit of the plane. */
export interface SpaceView {
  scale: number;
  x: number;
  y: number;
}

export const [MIN_ZOOM, MAX_ZOOM] = [0.3, 4];
const ZOOM_ANIMATION_MS = 260;
const GLIDE_MS = 60;
const GLIDE_STEP_MS = [8, 32] as const;
const GLIDE_END = 0.001;
/** In pixels a millisecond. */
const [SLOWEST_THROW, FASTEST_THROW] = [0.03, 6];
const THROW_DECAY_MS = 325;
const LONGEST_STEP_MS = 32;

const clampScale = (scale: number) => clamp(scale, MIN_ZOOM, MAX_ZOOM);
export const easeSpace = (progress: number): number => 1 - (1 - clamp(progress, 0, 1)) ** 3;

export const screenToWorld = (view: SpaceView, size: Size, at: Point): Point => ({
  x: view.x + (at.x - size.width / 2) / view.scale,
  y: view.y + (at.y - size.height / 2) / view.scale,
});

/** The view at another scale with the same point of the plane under the anchor. */
function zoomAboutAnchor(view: SpaceView, scale: number, size: Size, anchor: Point): SpaceView {
  const kept = screenToWorld(view, size, anchor);
  return {
    scale,
    x: kept.x - (anchor.x - size.width / 2) / scale,
    y: kept.y - (anchor.y - size.height / 2) / scale,
  };
}

/** For elements that stand on the plane. */
export const cameraTransform = ({ scale, x, y }: SpaceView, { width, height }: Size): string =>
  `translate3d(${width / 2}px, ${height / 2}px, 0) scale(${scale}) translate3d(${-x}px, ${-y}px, 0)`;

/** For one that lies on a tile, which is known by its middle. */
export const overlayTransform = ({ tile, x, y }: Point & { tile: { w: number; h: number } }): string =>
  `translate3d(${x - tile.w / 2}px, ${y - tile.h / 2}px, 0)`;

/** The pixels of one unit of a wheel's way, which may be lines or pages. */
export const wheelDeltaScale = (deltaMode: number, viewportHeight: number): number =>
  deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : deltaMode === WheelEvent.DOM_DELTA_PAGE ? viewportHeight : 1;

/** Two fingers on a trackpad tell small steps, as if Ctrl were held. */
export const wheelZoomFactor = (deltaPx: number, hasCtrl: boolean, deltaMode: number): number =>
  clamp(Math.exp(-deltaPx * (hasCtrl && deltaMode === 0 ? 0.0095 : 0.0016)), 0.8, 1.25);

/** Told the time of a frame; false once it has arrived. */
type Motion = (time: number) => boolean;

/** What moves by itself does so only while frames are drawn, and stands still for whoever wants no motion. */
export function createSpaceCamera({
  now = () => performance.now(),
  isStill,
  onChange,
}: {
  now?: () => number;
  isStill: () => boolean;
  onChange: () => void;
}) {
  let view: SpaceView = { scale: 1, x: 0, y: 0 };
  let motion: Motion | null = null;
  /** Where the running motion leads, so that quick steps add up. */
  let target: SpaceView | null = null;
  let glide: { scale: number; size: Size; anchor: Point } | null = null;

  function applyView(next: SpaceView): void {
    view = { ...next, scale: clampScale(next.scale) };
    onChange();
  }
  function stopCameraAnimation(): void {
    motion = null;
    target = null;
    glide = null;
  }
  function start(next: Motion): void {
    motion = next;
    onChange();
  }

  function animateViewTo(to: SpaceView, durationMs = ZOOM_ANIMATION_MS): void {
    stopCameraAnimation();
    if (isStill()) {
      applyView(to);
      return;
    }
    const [from, startedAt] = [view, now()];
    target = to;
    start((time) => {
      const part = clamp((time - startedAt) / durationMs, 0, 1);
      const eased = easeSpace(part);
      const between = (key: keyof SpaceView) => from[key] + (to[key] - from[key]) * eased;
      applyView(part < 1 ? { scale: between("scale"), x: between("x"), y: between("y") } : to);
      return part < 1;
    });
  }

  return {
    view: () => view,
    applyView,
    animateViewTo,
    stopCameraAnimation,
    isMoving: () => motion !== null,
    /** Goes on with what moves by itself. */
    advance(time: number): void {
      const current = motion;
      if (current && !current(time) && motion === current) stopCameraAnimation();
    },
    zoomAt(factor: number, size: Size, anchor: Point): void {
      stopCameraAnimation();
      applyView(zoomAboutAnchor(view, clampScale(view.scale * factor), size, anchor));
    },
    /** A step of the keyboard, about the middle of the window. */
    animateZoom(factor: number): void {
      const from = target ?? view;
      animateViewTo({ ...from, scale: clampScale(from.scale * factor) });
    },
    /** A step of the wheel or trackpad. */
    glideZoomAt(factor: number, size: Size, anchor: Point): void {
      const scale = clampScale((glide?.scale ?? view.scale) * factor);
      if (isStill()) {
        stopCameraAnimation();
        applyView(zoomAboutAnchor(view, scale, size, anchor));
        return;
      }
      if (glide) return void Object.assign(glide, { scale, size, anchor });
      stopCameraAnimation();
      if (scale === view.scale) return;
      const run = { scale, size, anchor };
      glide = run;
      let last = now();
      start((time) => {
        const stepMs = clamp(time - last, ...GLIDE_STEP_MS);
        last = time;
        const left = Math.log(run.scale / view.scale);
        const isThere = Math.abs(left) < GLIDE_END;
        const next = isThere ? run.scale : view.scale * Math.exp(left * (1 - Math.exp(-stepMs / GLIDE_MS)));
        applyView(zoomAboutAnchor(view, next, run.size, run.anchor));
        return !isThere;
      });
    },
    /** Lets the plane go on by itself after a throw. The velocity is in units of the plane a millisecond. */
    startMomentum(velocityX: number, velocityY: number): void {
      stopCameraAnimation();
      const speed = Math.hypot(velocityX, velocityY) * view.scale;
      if (isStill() || speed < SLOWEST_THROW) return;
      const cap = Math.min(1, FASTEST_THROW / speed);
      const velocity = { x: velocityX * cap, y: velocityY * cap };
      let last = now();
      start((time) => {
        const stepMs = clamp(time - last, 0, LONGEST_STEP_MS);
        last = time;
        applyView({ ...view, x: view.x + velocity.x * stepMs, y: view.y + velocity.y * stepMs });
        const decay = Math.exp(-stepMs / THROW_DECAY_MS);
        velocity.x *= decay;
        velocity.y *= decay;
        return Math.hypot(velocity.x, velocity.y) * view.scale >= SLOWEST_THROW;
      });
    },
  };
}
export type SpaceCamera = ReturnType<typeof createSpaceCamera>;
