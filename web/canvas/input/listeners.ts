import { isHeldByFingers, isMiddlePanning, isPanMode, MIDDLE_BUTTON } from "@document/camera";
import type { EditorTool, EditorWorld } from "@document/world/core";
import type { CanvasInputEvent } from "./events";

/** "cancel" ends whatever is held, without a release anywhere: the page lost the pointer. */
export type QueuedInput = QueuedPointer | { type: "cancel" };
export interface QueuedPointer extends CanvasInputEvent {
  /** It belongs to moving the view, as things stood when it happened. */
  pans: boolean;
  /** The tool that was chosen when it happened. */
  tool: EditorTool;
  /** The pointer went away, or the finger was lifted: it is over nothing any more. */
  leaves: boolean;
}

const isTyping = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement || target.isContentEditable);

const isCommandKey = (key: string) => key === "meta" || key === "control";

/** Queues the canvas's pointer events and keeps `world.keys`; returns what stops it. */
export function listenToCanvas(
  world: EditorWorld,
  canvas: HTMLCanvasElement,
  queue: (input: QueuedInput) => void,
): () => void {
  const listening = new AbortController();
  const options = { signal: listening.signal };
  /** The pointer whose press is being followed, and whether its events tell which buttons are down. */
  let pressed: { pointerId: number; tellsButtons: boolean } | null = null;
  /** Whether the last press took hold of the view; then its release is no click either. */
  let pressPans = false;

  const queuePointer = (type: CanvasInputEvent["type"], event: MouseEvent, leaves = false): boolean => {
    if (!canvas.isConnected || isMiddlePanning() || isHeldByFingers()) return false;
    const box = canvas.getBoundingClientRect();
    const follows = pressed !== null || type !== "pointermove";
    queue({
      type,
      pans: isPanMode(world) || (pressPans && follows),
      tool: world.selection.tool,
      leaves,
      clientX: (event.clientX - box.left) * devicePixelRatio,
      clientY: (event.clientY - box.top) * devicePixelRatio,
      button: event.button,
      shiftKey: event.shiftKey,
      altKey: event.altKey,
      metaKey: event.metaKey,
      ctrlKey: event.ctrlKey,
    });
    return true;
  };
  const cancel = () => {
    if (pressed) queue({ type: "cancel" });
    pressed = null;
  };

  canvas.addEventListener("click", (event) => queuePointer("click", event), options);
  canvas.addEventListener("dblclick", (event) => queuePointer("dblclick", event), options);
  canvas.addEventListener(
    "pointerdown",
    (event) => {
      if (event.button === MIDDLE_BUTTON) return;
      // What the first finger began is no drag after all.
      if (isHeldByFingers()) return cancel();
      pressed = { pointerId: event.pointerId, tellsButtons: event.buttons !== 0 };
      pressPans = isPanMode(world);
      queuePointer("pointerdown", event);
    },
    options,
  );
  canvas.addEventListener(
    "pointermove",
    (event) => {
      // The release happened where the page could not see it.
      if (pressed?.pointerId === event.pointerId && pressed.tellsButtons && event.buttons === 0) cancel();
      queuePointer("pointermove", event);
    },
    options,
  );
  canvas.addEventListener(
    "pointerleave",
    (event) => {
      if (!pressed) queuePointer("pointermove", event, true);
    },
    options,
  );
  const release = (event: PointerEvent) => {
    // Presses that began elsewhere on the page end there. Whatever button the release names, a press that was
    // followed must end: with two buttons held there is only one release.
    if (!pressed) return;
    if (!queuePointer("pointerup", event)) cancel();
    pressed = null;
  };
  window.addEventListener("pointerup", release, options);
  window.addEventListener("pointercancel", release, options);

  const forgetKeys = () => {
    world.keys.clear();
    cancel();
  };
  window.addEventListener("blur", forgetKeys, options);
  document.addEventListener(
    "visibilitychange",
    () => {
      if (document.visibilityState === "hidden") forgetKeys();
    },
    options,
  );
  window.addEventListener(
    "keydown",
    (event) => {
      if (isTyping(event.target)) return;
      const key = event.key.toLowerCase();
      world.keys.add(key);
      if (isCommandKey(key)) world.keys.add("mod");
    },
    options,
  );
  window.addEventListener(
    "keyup",
    (event) => {
      const key = event.key.toLowerCase();
      world.keys.delete(key);
      if (isCommandKey(key)) world.keys.delete("mod");
    },
    options,
  );
  return () => listening.abort();
}
