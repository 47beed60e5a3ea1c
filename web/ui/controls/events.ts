import { keysOf } from "@document/commands/keys";
import { createEffect, type JSX, on } from "solid-js";

/** Calls a handler in either of the shapes that elements take: a function, or one with its first argument. */
export function callHandler<T, E extends Event>(
  handler: JSX.EventHandlerUnion<T, E> | undefined,
  event: E & { currentTarget: T; target: Element },
) {
  if (typeof handler === "function") (handler as (event: E) => void)(event);
  else if (handler) handler[0](handler[1], event);
}

/** Sends the rest of a press to one element, wherever the pointer goes. */
export function capturePointer(element: Element, pointerId: number) {
  try {
    element.setPointerCapture(pointerId);
  } catch {
    // The pointer is up again already; its release is on the way.
  }
}

/**
 * A field that was only stepped into stays selected as a whole while its value moves on, as it does in a playing
 * film: whoever types then replaces it. `field` answers none once something was typed.
 */
export function keepSelected(text: () => unknown, field: () => HTMLInputElement | false | undefined) {
  createEffect(
    on(
      text,
      () => {
        const input = field();
        if (input && input === document.activeElement) input.select();
      },
      { defer: true },
    ),
  );
}

/**
 * For the keys of a field: Tab leads on to the next value, past the diamond that keys this one. Shift+Tab still
 * stops there.
 */
export function skipKeyOnTab(event: KeyboardEvent & { currentTarget: HTMLElement }) {
  if (event.key !== "Tab" || event.shiftKey) return;
  const field = event.currentTarget.closest("[data-slot$=field]");
  const key = field?.querySelector<HTMLElement>("[data-keyframe-slot] button");
  // Only a step from the last value of the field would come to it.
  if (!key || [...field!.querySelectorAll("input")].at(-1) !== event.target) return;
  key.tabIndex = -1;
  setTimeout(() => key.removeAttribute("tabindex"), 0);
}

const DOUBLE_PRESS_MS = 350;
const DOUBLE_PRESS_PX = 6;

/** Answers whether a press follows the one before it closely enough to make a double press. */
export function createDoublePressTest() {
  let before: { time: number; x: number; y: number } | null = null;
  return {
    test(event: PointerEvent) {
      const last = before;
      before = { time: event.timeStamp, x: event.clientX, y: event.clientY };
      return (
        last !== null &&
        event.timeStamp - last.time < DOUBLE_PRESS_MS &&
        Math.hypot(event.clientX - last.x, event.clientY - last.y) < DOUBLE_PRESS_PX
      );
    },
    /** The next press starts anew. */
    forget() {
      before = null;
    },
  };
}

/** Calls back on the second of two quick presses at one place, except in text inputs. */
export function createDoubleClickHandler(callback: (event: PointerEvent) => void) {
  const presses = createDoublePressTest();
  return (event: PointerEvent) => {
    if (!presses.test(event)) return;
    const target = event.target;
    const inText =
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLInputElement && !NOT_TEXT.has(target.type)) ||
      (target instanceof HTMLElement && target.isContentEditable);
    if (!inText) callback(event);
  };
}

const NOT_TEXT = new Set([
  "button",
  "checkbox",
  "color",
  "file",
  "image",
  "radio",
  "range",
  "reset",
  "submit",
]);

/** Whether these are the keys of undo or redo. A field in which nothing was typed leaves them to the document. */
export const isUndoKey = (event: KeyboardEvent): boolean =>
  ["mod+z", "shift+mod+z", "mod+y"].includes(keysOf(event));
