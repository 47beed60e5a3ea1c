/*
 * Turns wheel, drag, touch and framing commands into changes of `world.camera`, whose `a` to `d`
 * scale the canvas and whose `e` and `f` shift it in CSS pixels. Relative moves go through `pan`
 * and `zoom`, which let the registered clamps correct the result but leave saving to their
 * callers, so a drag is saved once at its end. Framing commands put a new, unrotated camera in
 * place and save at once. Input on the canvas counts between `init` and `dispose`.
 */
import { clamp } from "@engine/basics";
import {
  EditorTool,
  type EditorWorld,
  saveWorldState,
  selectedLayers,
  stackingOrderOf,
} from "@engine/world/core";
import { applyAffine, invertAffine } from "@engine/world/geometry";
import { activeSceneRect, boundsOfEntities, type Rect } from "./framing";
import { endMiddlePan, startMiddlePan } from "./middle-pan";
import { isPanMode } from "./pan-mode";
import { createTouchView } from "./touch-view";
import { clampCamera, takesAltWheel } from "./view-rules";

const SMALLEST_ZOOM = 0.01;
const LARGEST_ZOOM = 10;
/**
 * Pixels for one unit of a wheel event, by its `deltaMode`: pixels, lines, pages. Three lines make
 * 48.
 */
const WHEEL_UNIT_PX = [1, 16, 600];
const LARGEST_WHEEL_ZOOM = 50;
const FIT_MARGIN_PX = 80;
/** More stays free below a framed scene than above: the tools float there. */
const FIT_LIFT_PX = 32;
const FRAME_MARGIN_PX = 96;
const NARROW_MARGIN_PX = 36;

/**
 * Such a matrix has no inverse, so no canvas point can be found under the pointer.
 */
const isSingular = ({ a, b, c, d }: EditorWorld["camera"]) => Math.abs(a * d - b * c) < 1e-12;
const zoomLevel = ({ a, b }: EditorWorld["camera"]) => Math.hypot(a, b);

/**
 * Shows a part of the canvas whole, without coming nearer than the view already is. `covered` pixels at the bottom are
 * hidden by something.
 */
export function zoomToFitRect(world: EditorWorld, { x, y, width, height }: Rect, covered = 0): void {
  const box = (world.canvas as HTMLCanvasElement | null)?.getBoundingClientRect();
  // Written as a negated "greater than 0" so that NaN is turned away, too.
  if (!box || !(box.width > 0 && box.height > 0 && width > 0 && height > 0)) return;
  const room = box.height - covered;
  const margin = covered ? NARROW_MARGIN_PX : FRAME_MARGIN_PX;
  const fitting = Math.min((box.width - 2 * margin) / width, (room - 2 * margin) / height);
  // On a free canvas of 1200 by 800, a rectangle of 1920 by 1080 fits at min(1008 / 1920, 608 /
  // 1080) = 0.525. A view already at 0.3 stays at 0.3.
  const scale = Math.min(world.camera.a || 1, Math.max(0.02, fitting));
  world.camera = {
    a: scale,
    b: 0,
    c: 0,
    d: scale,
    e: box.width / 2 - (x + width / 2) * scale,
    f: room / 2 - (y + height / 2) * scale,
  };
  saveWorldState(world);
}

/** The same for one frame. */
export function zoomToFitFrame(world: EditorWorld, frame: number): void {
  const { Position, Size } = world.components;
  zoomToFitRect(world, {
    x: Position.x[frame] ?? 0,
    y: Position.y[frame] ?? 0,
    width: Size.width[frame] ?? 0,
    height: Size.height[frame] ?? 0,
  });
}

/** Moves the view over the canvas: by wheel, pinch, drag and the framing commands. */
export function createCameraController(world: EditorWorld) {
  let canvas: HTMLCanvasElement | null = null;
  let listening: AbortController | null = null;
  // `x` and `y` are where the pointer went down, `e` and `f` the camera's shift at that moment.
  let drag: { pointerId: number; x: number; y: number; e: number; f: number } | null = null;

  const pointOnCanvas = (event: MouseEvent) => {
    const box = canvas?.getBoundingClientRect();
    return { x: event.clientX - (box?.left ?? 0), y: event.clientY - (box?.top ?? 0) };
  };
  const saveView = () => saveWorldState(world);

  /** Scrolls the view by CSS pixels. */
  function pan(dx: number, dy: number): void {
    if (isSingular(world.camera)) return;
    world.camera.e -= dx;
    world.camera.f -= dy;
    clampCamera(world);
  }

  /** Scales about a CSS-pixel point of the canvas. */
  function zoom(x: number, y: number, factor: number): void {
    const { camera } = world;
    if (isSingular(camera)) return;
    // The canvas point under the pointer, taken before the scale changes. The shift is then solved
    // so that it lands there again: doubling an unshifted view of scale 1 about x = 100 gives e =
    // 100 - 2 * 100 = -100.
    const held = applyAffine(invertAffine(camera), x, y);
    const level = zoomLevel(camera);
    // The limits hold for the resulting level, not the factor: at level 8 a factor of 2 becomes 10
    // / 8 = 1.25.
    const ratio = clamp(level * factor, SMALLEST_ZOOM, LARGEST_ZOOM) / level;
    camera.a *= ratio;
    camera.b *= ratio;
    camera.c *= ratio;
    camera.d *= ratio;
    camera.e = x - camera.a * held.x - camera.c * held.y;
    camera.f = y - camera.b * held.x - camera.d * held.y;
    clampCamera(world);
  }

  const touch = createTouchView({ pan, zoom, saveView });

  function zoomBy(factor: number): void {
    const box = canvas?.getBoundingClientRect();
    if (!box) return;
    zoom(box.width / 2, box.height / 2, factor);
    saveView();
  }

  function resetZoom(): void {
    const level = zoomLevel(world.camera);
    // Multiplying by the inverse of the level brings it to 1, about the middle of the canvas; a
    // level of 0 has no inverse.
    if (level > 0) zoomBy(1 / level);
  }

  /** Frames a rectangle of the canvas, never nearer than 100 %. */
  function centerRect(rect: Rect, marginPx = FIT_MARGIN_PX): void {
    const box = canvas?.parentElement?.getBoundingClientRect();
    if (!box || !(box.width > 0 && box.height > 0)) return;
    // The lift belongs to the default margin; with another margin the rectangle sits in the exact
    // middle.
    const lift = marginPx === FIT_MARGIN_PX ? FIT_LIFT_PX : 0;
    // The lower limit is applied last, so a box smaller than its margins, whose room is negative,
    // still gives a positive scale.
    const scale = Math.max(
      SMALLEST_ZOOM,
      Math.min((box.width - 2 * marginPx) / rect.width, (box.height - 2 * marginPx) / rect.height, 1),
    );
    world.camera = {
      a: scale,
      b: 0,
      c: 0,
      d: scale,
      e: box.width / 2 - (rect.x + rect.width / 2) * scale,
      f: box.height / 2 - lift - (rect.y + rect.height / 2) * scale,
    };
    saveView();
  }

  function focusEntities(entities: readonly number[]): void {
    const rect = boundsOfEntities(world, entities);
    if (rect) centerRect(rect);
  }

  /** Without an open scene all that stands on the canvas is framed. */
  function fitToActiveScene(): void {
    const rect = activeSceneRect(world);
    // An open scene without a measurable box leaves the view alone; all layers are framed only
    // when no scene is open.
    if (rect) centerRect(rect);
    else if (world.selection.scene === null) focusEntities(stackingOrderOf(world, null));
  }

  function onWheel(event: WheelEvent): void {
    const point = pointOnCanvas(event);
    const devicePoint = { x: point.x * world.resolution, y: point.y * world.resolution };
    // Comes before the branches, so that the page itself neither scrolls nor zooms, whoever uses
    // the wheel.
    event.preventDefault();
    if (event.altKey && takesAltWheel(world, devicePoint, event)) return;
    const unit = WHEEL_UNIT_PX[event.deltaMode] ?? 1;
    // Browsers report a trackpad pinch as a wheel event with `ctrlKey` set.
    if (event.ctrlKey || event.metaKey) {
      const pinch = clamp(event.deltaY * unit, -LARGEST_WHEEL_ZOOM, LARGEST_WHEEL_ZOOM);
      // The exponential makes equal turns cancel out: 50 down gives 0.61, 50 up gives 1.65,
      // together 1. Because of the limit, one event does no more than that.
      zoom(point.x, point.y, Math.exp(-pinch * 0.01));
    } else if (event.shiftKey && event.deltaX === 0) {
      // A plain wheel with Shift scrolls sideways. Where the browser has already swapped the axes,
      // `deltaX` is set and the next branch does it.
      pan(event.deltaY * unit, 0);
    } else {
      pan(event.deltaX * unit, event.deltaY * unit);
    }
    saveView();
  }

  /** Lets two fingers hold the view on an element that covers the canvas, too. */
  function followFingers(element: HTMLElement): void {
    element.addEventListener("pointerdown", (event) => void touch.press(event, pointOnCanvas(event)));
    element.addEventListener("pointermove", (event) => touch.move(event, pointOnCanvas(event)));
    for (const type of ["pointerup", "pointercancel"] as const) element.addEventListener(type, touch.release);
  }

  function onPointerDown(event: PointerEvent): void {
    // Touch is asked first; once it takes the press, a drag under way is dropped so that the two
    // do not both move the view.
    if (touch.press(event, pointOnCanvas(event))) {
      drag = null;
      return;
    }
    if (!canvas || startMiddlePan(world, { pan, saveView }, event, canvas)) return;
    if (!isPanMode(world)) return;
    try {
      canvas.setPointerCapture(event.pointerId);
    } catch {
      // Without capture the drag still follows the pointer over the canvas.
    }
    const { e, f } = world.camera;
    drag = { pointerId: event.pointerId, ...pointOnCanvas(event), e, f };
  }

  function onPointerMove(event: PointerEvent): void {
    touch.move(event, pointOnCanvas(event));
    // Ignores other pointers, and moves without a drag.
    if (drag?.pointerId !== event.pointerId) return;
    const point = pointOnCanvas(event);
    // Counted from the press, not from the last move, so a clamp's correction does not add up:
    // with e = 20 at the press, 30 pixels to the right give 50.
    world.camera.e = drag.e + point.x - drag.x;
    world.camera.f = drag.f + point.y - drag.y;
    clampCamera(world);
  }

  function onPointerEnd(event: PointerEvent): void {
    touch.release(event);
    if (drag?.pointerId !== event.pointerId) return;
    drag = null;
    saveView();
  }

  function onKeyUp(event: KeyboardEvent): void {
    if (event.key === " ") drag = null;
    // A page that is still being loaded may have taken its canvas away for a moment.
    if (canvas?.isConnected && world.selection.tool !== EditorTool.HAND) world.cursor.update("default");
  }

  // A window that loses focus may miss the release, so gestures end here and the view is saved as
  // far as the drag got.
  function onBlur(): void {
    touch.end();
    if (!drag) return;
    drag = null;
    saveView();
  }

  function init(element: HTMLCanvasElement): void {
    // A second call changes nothing until `dispose` has run.
    if (canvas) return;
    canvas = element;
    listening = new AbortController();
    // One signal for all these listeners, so a single abort in `dispose` removes them.
    const options = { signal: listening.signal };
    // `onWheel` calls `preventDefault`, which a passive listener could not do.
    element.addEventListener("wheel", onWheel, { ...options, passive: false });
    element.addEventListener("pointerdown", onPointerDown, options);
    element.addEventListener("pointermove", onPointerMove, options);
    element.addEventListener("pointerup", onPointerEnd, options);
    element.addEventListener("pointercancel", onPointerEnd, options);
    window.addEventListener("keyup", onKeyUp, options);
    window.addEventListener("blur", onBlur, options);
  }

  function dispose(): void {
    endMiddlePan();
    touch.end();
    drag = null;
    listening?.abort();
    listening = null;
    canvas = null;
  }

  return {
    init,
    dispose,
    pan,
    zoom,
    zoomBy,
    resetZoom,
    centerRect,
    focusEntities,
    followFingers,
    fitToSelection: () => focusEntities(selectedLayers(world)),
    fitToActiveScene,
  };
}

export type CameraController = ReturnType<typeof createCameraController>;

/** Hands a wheel turned over an element that covers the canvas to that canvas. */
export function forwardWheelToCanvas(event: WheelEvent, overlay: Element): void {
  // The canvas has to lie under the same parent as the overlay; without one the wheel keeps its
  // normal effect.
  const canvas = overlay.parentElement?.querySelector("canvas");
  if (!canvas) return;
  event.preventDefault();
  // Read by name, because an event's properties are inherited getters, which spreading the event
  // would miss.
  const { deltaX, deltaY, deltaZ, deltaMode, clientX, clientY, screenX, screenY } = event;
  const { ctrlKey, metaKey, shiftKey, altKey } = event;
  // It does not bubble, so listeners on shared parents do not get the same wheel twice; cancelable
  // matches the original's handling in `onWheel`.
  canvas.dispatchEvent(
    new WheelEvent("wheel", {
      cancelable: true,
      bubbles: false,
      ...{ deltaX, deltaY, deltaZ, deltaMode, clientX, clientY, screenX, screenY },
      ...{ ctrlKey, metaKey, shiftKey, altKey },
    }),
  );
}
