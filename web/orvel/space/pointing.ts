import type { Point, Size } from "@ground/basics";
import type { MediaItem } from "../client";
import { screenToWorld, wheelDeltaScale, wheelZoomFactor } from "./camera";
import type { SpaceController } from "./controller";
import { inOpenArea, type MarkedTile, showsOpenTag } from "./mark";
import { hitTestWrappedGrid } from "./wrapped-grid";

/** A press that moves less is a click. */
const CLICK_WAY_PX = 5;
/** The share of the newest movement in a throw's velocity. */
const NEWEST = 0.72;
/** Whoever holds the plane this long before letting go doesn't throw it. */
const HELD_MS = 80;
const LEAST_STEP_MS = 8;
const KEY_STEP_PX = 82;
const [KEY_ZOOM_IN, KEY_ZOOM_OUT] = [1.22, 0.82];
const ARROWS: Record<string, readonly [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

interface Gesture {
  /** The middle of all fingers, and how far they are apart. */
  middle: Point;
  spread: number;
  way: Point;
  isClick: boolean;
  velocity: Point;
  movedAt: number;
  /** The tile that was marked when it began. */
  marked: MarkedTile | null;
}

/** Everything that hands, wheels and keys do to the plane. Answers how to look again at what lies under the pointer. */
export function listenToSpace(
  canvas: HTMLCanvasElement,
  space: SpaceController,
  {
    hover,
    setHover,
    onOpen,
    onPrewarm,
    signal,
  }: {
    hover: () => MarkedTile | null;
    setHover: (place: MarkedTile | null) => void;
    onOpen: (item: MediaItem) => void;
    onPrewarm: (item: MediaItem) => void;
    signal: AbortSignal;
  },
): () => void {
  const { camera } = space;
  const fingers = new Map<number, Point>();
  let gesture: Gesture | null = null;
  /** Where a mouse or pen is, or a finger was that pressed a tile. */
  let resting: Point | null = null;
  const size = (): Size => ({ width: canvas.clientWidth, height: canvas.clientHeight });
  const pointOf = ({ clientX, clientY }: MouseEvent): Point => {
    const { left, top } = canvas.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };

  function hitTarget(point: Point): { hit: MarkedTile; isOpening: boolean } | null {
    const view = camera.view();
    const at = screenToWorld(view, size(), point);
    const found = hitTestWrappedGrid(space.layout(), at.x, at.y);
    if (!found || space.isGone(found.tile.item.id)) return null;
    const hit = { ...found, hasOpenTag: showsOpenTag(found.tile, view.scale) };
    return { hit, isOpening: hit.hasOpenTag && inOpenArea(hit, view.scale, at) };
  }
  /** Marks what lies under the pointer, and loads what a press there would need. */
  function look(): void {
    if (gesture || !resting || space.transition()) return;
    const found = hitTarget(resting);
    if (found?.isOpening) onPrewarm(found.hit.tile.item);
    if (found && !found.isOpening) space.hoverPrewarm(found.hit.tile.item.id);
    else space.cancelHoverPrewarm();
    setHover(found?.hit ?? null);
  }

  function measure(): Pick<Gesture, "middle" | "spread"> {
    const points = [...fingers.values()];
    const mean = (axis: "x" | "y") => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
    const middle = { x: mean("x"), y: mean("y") };
    const apart = points.map(({ x, y }) => Math.hypot(x - middle.x, y - middle.y));
    return { middle, spread: Math.max(1, ...apart) };
  }

  canvas.addEventListener(
    "pointerdown",
    (event) => {
      if (event.pointerType === "mouse" && event.button !== 0) return;
      camera.stopCameraAnimation();
      space.cancelHoverPrewarm();
      canvas.setPointerCapture(event.pointerId);
      fingers.set(event.pointerId, pointOf(event));
      gesture = {
        way: { x: 0, y: 0 },
        isClick: !gesture,
        velocity: { x: 0, y: 0 },
        movedAt: event.timeStamp,
        marked: gesture?.marked ?? hover(),
        ...measure(),
      };
      setHover(null);
      if (event.pointerType === "touch") resting = null;
      canvas.dataset.dragging = "true";
    },
    { signal },
  );

  canvas.addEventListener(
    "pointermove",
    (event) => {
      if (event.pointerType !== "touch") resting = pointOf(event);
      if (!gesture) return look();
      if (!fingers.has(event.pointerId)) return;
      fingers.set(event.pointerId, pointOf(event));
      const { middle, spread } = measure();
      const [dx, dy] = [middle.x - gesture.middle.x, middle.y - gesture.middle.y];
      const view = camera.view();
      gesture.way.x += dx;
      gesture.way.y += dy;
      if (Math.abs(gesture.way.x) + Math.abs(gesture.way.y) > CLICK_WAY_PX) gesture.isClick = false;
      const stepMs = Math.max(LEAST_STEP_MS, event.timeStamp - gesture.movedAt);
      const blend = (old: number, way: number) => (1 - NEWEST) * old - (NEWEST * way) / view.scale / stepMs;
      gesture.velocity = { x: blend(gesture.velocity.x, dx), y: blend(gesture.velocity.y, dy) };
      gesture.movedAt = event.timeStamp;
      // First along with the fingers, then apart with them: what they hold stays under them.
      camera.applyView({ ...view, x: view.x - dx / view.scale, y: view.y - dy / view.scale });
      if (fingers.size > 1) camera.zoomAt(spread / gesture.spread, size(), middle);
      Object.assign(gesture, { middle, spread });
    },
    { signal },
  );

  /** A press on the plane: opens a picture, or brings what is similar to it. */
  function press(event: PointerEvent, before: MarkedTile | null): void {
    const point = pointOf(event);
    const found = hitTarget(point);
    if (!found) return;
    const { hit, isOpening } = found;
    // A finger doesn't hover: only the tile that it pressed last shows its button.
    const isTouch = event.pointerType === "touch";
    if (isOpening && (!isTouch || before?.tile === hit.tile)) onOpen(hit.tile.item);
    else {
      resting = point;
      void space.explore(hit);
    }
  }

  function lift(event: PointerEvent): void {
    if (!fingers.delete(event.pointerId) || !gesture) return;
    if (fingers.size > 0) {
      // Fingers never leave together: what the last one does alone is no throw of the others.
      Object.assign(gesture, { ...measure(), velocity: { x: 0, y: 0 } });
      return;
    }
    const { isClick, velocity, movedAt, marked } = gesture;
    gesture = null;
    delete canvas.dataset.dragging;
    if (isClick && event.type === "pointerup") press(event, marked);
    else if (event.timeStamp - movedAt < HELD_MS) camera.startMomentum(velocity.x, velocity.y);
  }
  canvas.addEventListener("pointerup", lift, { signal });
  canvas.addEventListener("pointercancel", lift, { signal });
  canvas.addEventListener(
    "pointerleave",
    ({ pointerType }) => {
      if (pointerType === "touch") return;
      resting = null;
      space.cancelHoverPrewarm();
      if (!gesture) setHover(null);
    },
    { signal },
  );

  canvas.addEventListener(
    "wheel",
    (event) => {
      // Otherwise Ctrl and the wheel zoom the page.
      event.preventDefault();
      const unit = wheelDeltaScale(event.deltaMode, size().height);
      if (event.ctrlKey || event.metaKey) {
        const factor = wheelZoomFactor(event.deltaY * unit, event.ctrlKey, event.deltaMode);
        return camera.glideZoomAt(factor, size(), pointOf(event));
      }
      camera.stopCameraAnimation();
      const view = camera.view();
      const way = unit / view.scale;
      camera.applyView({ ...view, x: view.x + event.deltaX * way, y: view.y + event.deltaY * way });
    },
    { signal, passive: false },
  );

  canvas.addEventListener(
    "keydown",
    (event) => {
      // With these the browser zooms its page.
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      const arrow = ARROWS[event.key];
      if (arrow) {
        camera.stopCameraAnimation();
        const view = camera.view();
        const step = KEY_STEP_PX / view.scale;
        camera.applyView({ ...view, x: view.x + arrow[0] * step, y: view.y + arrow[1] * step });
      } else if (event.key === "+" || event.key === "=") camera.animateZoom(KEY_ZOOM_IN);
      else if (event.key === "-" || event.key === "_") camera.animateZoom(KEY_ZOOM_OUT);
      else if (event.key === "0") space.resetView();
      else return;
      event.preventDefault();
    },
    { signal },
  );
  return look;
}
