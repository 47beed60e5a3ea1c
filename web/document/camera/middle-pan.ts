import type { EditorWorld } from "@document/world/core";
import { isPanMode } from "./pan-mode";

/** Dragging with the middle button moves the view, whatever tool is on and whatever lies below. */

export const MIDDLE_BUTTON = 1;

interface MiddlePan {
  pointerId: number;
  x: number;
  y: number;
  end: () => void;
}

interface ViewMover {
  pan(dx: number, dy: number): void;
  saveView(): void;
}

let active: MiddlePan | null = null;
let suppressesAutoscroll = false;

export const isMiddlePanning = (): boolean => active !== null;

function installMiddleClickGuard(): void {
  if (suppressesAutoscroll) return;
  suppressesAutoscroll = true;
  document.addEventListener(
    "mousedown",
    (event) => {
      if (active && event.button === MIDDLE_BUTTON) event.preventDefault();
    },
    { capture: true },
  );
}

const PASTE_FOLLOWS_MS = 100;

/**
 * On X11 a middle button that is released pastes what was selected last, in any program, into whatever has the keys, wherever the
 * pointer is.
 */
function refusePasteOfRelease(): void {
  const refusing = new AbortController();
  const refuse = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("paste", refuse, { capture: true, signal: refusing.signal });
  setTimeout(() => refusing.abort(), PASTE_FOLLOWS_MS);
}

/** Answers whether the press was a middle-button one, which nobody else may then use. */
export function startMiddlePan(
  world: EditorWorld,
  view: ViewMover,
  event: PointerEvent,
  element: Element,
): boolean {
  if (event.button !== MIDDLE_BUTTON) return false;
  event.preventDefault();
  installMiddleClickGuard();
  if (active) return true;
  try {
    element.setPointerCapture(event.pointerId);
  } catch {
    // The listeners on the window still see the release.
  }
  const listening = new AbortController();
  const options = { signal: listening.signal };
  const pan: MiddlePan = {
    pointerId: event.pointerId,
    x: event.clientX,
    y: event.clientY,
    end: () => {
      if (active !== pan) return;
      active = null;
      listening.abort();
      world.cursor.update(isPanMode(world) ? "grab" : "default");
      view.saveView();
    },
  };
  active = pan;
  world.cursor.update("grabbing");

  const move = (moved: PointerEvent) => {
    if (moved.pointerId !== pan.pointerId) return;
    const dx = moved.clientX - pan.x;
    const dy = moved.clientY - pan.y;
    pan.x = moved.clientX;
    pan.y = moved.clientY;
    if (dx !== 0 || dy !== 0) view.pan(-dx, -dy);
    world.cursor.update("grabbing");
  };
  const release = (released: PointerEvent) => {
    if (released.pointerId !== pan.pointerId) return;
    pan.end();
    refusePasteOfRelease();
  };
  window.addEventListener("pointermove", move, options);
  window.addEventListener("pointerup", release, options);
  window.addEventListener("pointercancel", release, options);
  window.addEventListener("blur", pan.end, options);
  return true;
}

/** Ends a pan whose view goes away. */
export const endMiddlePan = (): void => active?.end();
