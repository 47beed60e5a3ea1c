import { keysOf, normalizeKeys } from "@document/commands/keys";
import { ENGINE_CANVAS_ID } from "@editor/engine-provider";

/** Marks what may be used while a project is only looked at, with everything in it. */
export const SHARED_VIEW_ALLOW_ATTR = "data-velk-view-allow";
/** Such as the sign-in page, which covers the view. */
const BLOCKING_PANEL = "[data-velk-blocking-panel]";
/** A press that moves further is a drag. */
const DRAG_PX = 3;
const MIDDLE_BUTTON = 1;

/** What the keyboard does here: playing, winding and zooming. */
const VIEW_KEYS = new Set(
  [
    ...[" ", "Home", "End", "Mod+ArrowLeft", "Mod+ArrowRight", "Shift+Mod+ArrowLeft", "Shift+Mod+ArrowRight"],
    ...["Mod++", "Mod+=", "Mod+-", "Mod+0", "Mod+1"],
  ].map(normalizeKeys),
);
/** In a project of a team one can follow the others' view. */
const ENDS_FOLLOWING = normalizeKeys("Escape");
/** The browser's own, which don't concern the project. */
const BROWSER_KEYS = /^(shift\+)?(tab|f5|f11|f12|mod\+r)$/;

/** What else could reach the editor: menus, drops and pastes need no key. */
const OTHER_EVENTS = [
  ...["auxclick", "dblclick", "contextmenu", "dragstart", "dragover", "drop"],
  ...["paste", "cut", "copy", "beforeinput"],
];
/** A link may be opened in a new tab, and a name copied: that is the browser's work. */
const BROWSER_EVENTS = new Set(["auxclick", "contextmenu", "copy"]);

/** Whether the project must not hear of an event, but its target may. */
type Place = "editor" | "canvas" | "allowed" | "elsewhere";

function placeOf({ target }: Event, project: HTMLElement | undefined): Place {
  const element = target instanceof Element ? target : target instanceof Node ? target.parentElement : null;
  if (element?.id === ENGINE_CANVAS_ID) return "canvas";
  if (element?.closest(`[${SHARED_VIEW_ALLOW_ATTR}], [data-sonner-toaster]`)) return "allowed";
  if (project && element && !element.contains(project) && !project.contains(element)) return "elsewhere";
  // What is typed without any focus belongs to the editor, whatever covers it.
  const isCovered = element !== null && element !== document.body && document.querySelector(BLOCKING_PANEL);
  return isCovered && !element.closest("[data-velk-shared-view]") ? "elsewhere" : "editor";
}

/**
 * Keeps a project that is only looked at as it is: until the answer is called, nothing that a person does reaches the
 * editor but playing, winding and moving the view. The canvas must have the hand, with which no press meets a layer.
 * Where `project` is given, only what lies in it is locked.
 */
export function lockSharedViewInput(project?: HTMLElement): () => void {
  const ending = new AbortController();
  /** Where the button went down that presses nothing. */
  let press: { x: number; y: number } | null = null;

  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const listen = <E extends Event>(types: readonly string[], hear: (event: E, place: Place) => void) => {
    for (const type of types) {
      window.addEventListener(type, (event) => hear(event as E, placeOf(event, project)), {
        capture: true,
        passive: false,
        signal: ending.signal,
      });
    }
  };

  listen<PointerEvent>(["pointerdown", "mousedown"], (event, place) => {
    press = null;
    const pans = place === "canvas" && (event.button === 0 || event.button === MIDDLE_BUTTON);
    if (pans || place === "elsewhere" || (place === "allowed" && event.button === 0)) return;
    if (place === "allowed") return event.stopImmediatePropagation();
    if (event.button === 0) press = { x: event.clientX, y: event.clientY };
    swallow(event);
  });
  listen<PointerEvent>(["pointermove", "mousemove"], (event) => {
    if (event.buttons === 0) press = null;
    if (!press) return;
    const isDrag = Math.max(Math.abs(event.clientX - press.x), Math.abs(event.clientY - press.y)) > DRAG_PX;
    if (isDrag) swallow(event);
    else event.stopImmediatePropagation();
  });
  const release = () =>
    queueMicrotask(() => {
      press = null;
    });
  listen(["pointerup", "pointercancel", "blur"], release);
  listen(["click"], (event, place) => place === "editor" && swallow(event));
  listen<KeyboardEvent>(["keydown"], (event, place) => {
    const keys = keysOf(event);
    if (place === "elsewhere" || VIEW_KEYS.has(keys) || (project && keys === ENDS_FOLLOWING)) return;
    // A button or link that may be used still answers to its keys.
    if (place === "allowed" || BROWSER_KEYS.test(keys)) event.stopImmediatePropagation();
    else swallow(event);
  });
  // With Alt it would change the device that the pointer is over.
  listen<WheelEvent>(["wheel"], (event, place) => place !== "elsewhere" && event.altKey && swallow(event));
  listen(OTHER_EVENTS, (event, place) => {
    if (place === "elsewhere") return;
    if (place === "allowed" && BROWSER_EVENTS.has(event.type)) event.stopImmediatePropagation();
    else swallow(event);
  });
  return () => ending.abort();
}
