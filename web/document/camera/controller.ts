/*
 * Turns wheel, pointer and key input and the framing commands into changes of `world.camera`, and
 * has the view saved afterwards. The controller does nothing with input until `init` gives it a
 * canvas; `dispose` takes the listeners off again and allows another `init`. A press is offered
 * first to the touch gesture, then to the middle-button pan and last to the hand pan, so that one
 * gesture at a time moves the view. Framing goes another way: a rectangle is measured, fitted into
 * the free area and passed to `lookAt`.
 */
import {
  EditorTool,
  type EditorWorld,
  saveWorldState,
  selectedLayers,
  stackingOrderOf,
} from "@document/world/core";
import { type Box, clamp } from "@ground/basics";
import { activeSceneRect, boundsOfEntities } from "./framing";
import { createHandPan } from "./hand-pan";
import { withoutMargin } from "./keep-view";
import { endMiddlePan, startMiddlePan } from "./middle-pan";
import { lookAt, panView, SMALLEST_ZOOM, zoomLevel, zoomView } from "./moves";
import { createTouchView } from "./touch-view";
import { takesAltWheel } from "./view-rules";

/**
 * Indexed by `WheelEvent.deltaMode`: pixels, lines, pages. Three lines thus count as 48 pixels.
 */
const WHEEL_UNIT_PX = [1, 16, 600];
/**
 * Bounds one wheel event's zoom to a factor between exp(-0.5), about 0.61, and exp(0.5), about
 * 1.65, however large its delta is.
 */
const LARGEST_WHEEL_ZOOM = 50;
export interface Framing {
  above: number;
  below: number;
  beside: number;
  /** 100 % unless it says something else. */
  largestZoom?: number;
}

/** What stays free around a framed scene, in CSS pixels: its name stands above, its size and the tools below. */
const EDITOR_MARGINS: Framing = { above: 48, below: 132, beside: 80 };

/** How far a wheel moves the view; with Shift it does so sideways. */
function wheelPanDelta({ shiftKey, deltaX, deltaY }: WheelEvent, unit: number): [dx: number, dy: number] {
  // Some browsers already turn the wheel sideways while Shift is held. Such an event has a
  // `deltaX` and is left as it is.
  return shiftKey && deltaX === 0 ? [deltaY * unit, 0] : [deltaX * unit, deltaY * unit];
}

/** Moves the view over the canvas: by wheel, pinch, drag and the framing commands. */
export function createCameraController(world: EditorWorld) {
  // Null before `init` and after `dispose`; `zoomBy` and `centerRect` then return without touching
  // the view.
  let canvas: HTMLCanvasElement | null = null;
  let listening: AbortController | null = null;

  const pointOnCanvas = (event: MouseEvent) => {
    // Measured for each event, because layout or page scrolling can move the canvas between two of
    // them.
    const box = canvas?.getBoundingClientRect();
    return { x: event.clientX - (box?.left ?? 0), y: event.clientY - (box?.top ?? 0) };
  };
  const saveView = () => saveWorldState(world);

  const pan = (dx: number, dy: number): void => panView(world, dx, dy);
  const zoom = (x: number, y: number, factor: number): void => zoomView(world, x, y, factor);
  // Touch and hand get the save callback too, as they know themselves when a gesture is over.
  const touch = createTouchView({ pan, zoom, saveView });
  const hand = createHandPan(world, saveView);

  function zoomBy(factor: number): void {
    const box = canvas?.getBoundingClientRect();
    if (!box) return;
    zoom(box.width / 2, box.height / 2, factor);
    saveView();
  }

  function resetZoom(): void {
    // Zooming by the inverse leads back to 1: at level 4 the factor is 0.25, around the middle of
    // the canvas. A level of 0 has no inverse.
    const level = zoomLevel(world.camera);
    if (level > 0) zoomBy(1 / level);
  }

  /** Frames a rectangle of the canvas. */
  function centerRect(rect: Box, framing = EDITOR_MARGINS): void {
    const { above, below, beside, largestZoom = 1 } = framing;
    // The room is that of the element around the canvas, not of the canvas itself.
    const box = canvas?.parentElement?.getBoundingClientRect();
    // Written as a negated comparison so that NaN is turned away along with zero.
    if (!box || !(box.width > 0 && box.height > 0)) return;
    const [width, height] = [withoutMargin(box.width, 2 * beside), withoutMargin(box.height, above + below)];
    // The tighter side decides, and `largestZoom` keeps small things from being blown up. A
    // rectangle 3200 wide with 640 pixels free gets 0.2. The lower limit is applied last and so
    // wins over all of these.
    const scale = Math.max(SMALLEST_ZOOM, Math.min(width / rect.width, height / rect.height, largestZoom));
    // What is free lies above and below in the same proportion, however much that is.
    const y = ((box.height - height) * above) / (above + below || 1) + height / 2;
    // With 600 pixels of height and the editor's margins, 420 stay free and `y` is 48 + 210 = 258.
    // The `|| 1` avoids 0 / 0 when both margins are 0.
    lookAt(world, rect, scale, { x: box.width / 2, y });
  }

  function focusEntities(entities: readonly number[]): void {
    // Null for an empty list and for bounds without width or height; the view then stays.
    const rect = boundsOfEntities(world, entities);
    if (rect) centerRect(rect);
  }

  /** Without an open scene all that stands on the canvas is framed. */
  function fitToActiveScene(): void {
    // Also null for an open scene without a size. The check below keeps that case from framing the
    // whole canvas instead.
    const rect = activeSceneRect(world);
    if (rect) centerRect(rect);
    else if (world.selection.scene === null) focusEntities(stackingOrderOf(world, null));
  }

  function onWheel(event: WheelEvent): void {
    const point = pointOnCanvas(event);
    // CSS pixels become device pixels here, while `zoom` below takes the CSS point.
    const devicePoint = { x: point.x * world.resolution, y: point.y * world.resolution };
    // Comes before the Alt branch, so the page doesn't scroll or zoom even when something else
    // takes the wheel.
    event.preventDefault();
    if (event.altKey && takesAltWheel(world, devicePoint, event)) return;
    const unit = WHEEL_UNIT_PX[event.deltaMode] ?? 1;
    // Browsers report a trackpad pinch as a wheel event with `ctrlKey` set.
    if (event.ctrlKey || event.metaKey) {
      const pinch = clamp(event.deltaY * unit, -LARGEST_WHEEL_ZOOM, LARGEST_WHEEL_ZOOM);
      // The exponential makes equal turns in opposite directions cancel out: exp(-0.5) * exp(0.5)
      // = 1. Turning down zooms out.
      zoom(point.x, point.y, Math.exp(-pinch * 0.01));
    } else pan(...wheelPanDelta(event, unit));
    saveView();
  }

  /** Lets two fingers hold the view on an element that covers the canvas, too. */
  function followFingers(element: HTMLElement): void {
    element.addEventListener("pointerdown", (event) => void touch.press(event, pointOnCanvas(event)));
    element.addEventListener("pointermove", (event) => touch.move(event, pointOnCanvas(event)));
    for (const type of ["pointerup", "pointercancel"] as const) element.addEventListener(type, touch.release);
  }

  function onPointerDown(event: PointerEvent): void {
    // Once the touch gesture takes the press, a hand drag already running must let go, or both
    // would write the offset. `leave` drops it without saving.
    if (touch.press(event, pointOnCanvas(event))) hand.leave();
    else if (canvas && !startMiddlePan(world, { pan, saveView }, event, canvas))
      hand.press(event, pointOnCanvas(event), canvas);
  }

  function onPointerMove(event: PointerEvent): void {
    const point = pointOnCanvas(event);
    touch.move(event, point);
    // Can be called for every move: it ignores pointers other than the one that started its drag.
    hand.move(event, point);
  }

  function onPointerEnd(event: PointerEvent): void {
    touch.release(event);
    hand.release(event);
  }

  function onKeyUp(event: KeyboardEvent): void {
    // Ends the pan even while the button is still down; later moves then find no drag.
    if (event.key === " ") hand.end();
    // A page that is still being loaded may have taken its canvas away for a moment.
    if (canvas?.isConnected && world.selection.tool !== EditorTool.HAND) world.cursor.update("default");
  }

  // A window without focus may never get the `keyup` or `pointerup`, which would leave a gesture
  // hanging.
  function onBlur(): void {
    touch.end();
    hand.end();
  }

  function init(element: HTMLCanvasElement): void {
    // A second call is ignored until `dispose` has cleared the canvas, so listeners are never
    // doubled.
    if (canvas) return;
    canvas = element;
    listening = new AbortController();
    const options = { signal: listening.signal };
    // `onWheel` calls `preventDefault`, which a passive listener cannot do.
    element.addEventListener("wheel", onWheel, { ...options, passive: false });
    element.addEventListener("pointerdown", onPointerDown, options);
    element.addEventListener("pointermove", onPointerMove, options);
    element.addEventListener("pointerup", onPointerEnd, options);
    element.addEventListener("pointercancel", onPointerEnd, options);
    // Keys go to the focused element, which need not be the canvas, so they are caught at the
    // window.
    window.addEventListener("keyup", onKeyUp, options);
    window.addEventListener("blur", onBlur, options);
  }

  function dispose(): void {
    endMiddlePan();
    touch.end();
    // Unlike `end`, this asks for no save.
    hand.leave();
    // Removes all the listeners that `init` added with this signal.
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
  const canvas = overlay.parentElement?.querySelector("canvas");
  // Without a canvas beside it the overlay keeps the browser's own scrolling.
  if (!canvas) return;
  event.preventDefault();
  const { deltaX, deltaY, deltaZ, deltaMode, clientX, clientY, screenX, screenY } = event;
  const { ctrlKey, metaKey, shiftKey, altKey } = event;
  // An event can't be passed on while it is being dispatched, so a copy is sent. The client
  // coordinates keep the zoom under the pointer, and `cancelable` lets `onWheel` prevent the
  // default.
  canvas.dispatchEvent(
    new WheelEvent("wheel", {
      cancelable: true,
      bubbles: false,
      ...{ deltaX, deltaY, deltaZ, deltaMode, clientX, clientY, screenX, screenY },
      ...{ ctrlKey, metaKey, shiftKey, altKey },
    }),
  );
}
