import { type Accessor, createSignal, onCleanup } from "solid-js";
import { capturePointer } from "./events";

export type DragPoint = { x: number; y: number };
type Report = (point: DragPoint, event: PointerEvent) => void;

/** Follows a pressed pointer wherever it goes, until it is released. Text can't be selected meanwhile. */
export function usePointerDrag(options: {
  onDragStart?: Report;
  onDragMove?: Report;
  onDragEnd?: Report;
  disabled?: () => boolean;
}): { isDragging: Accessor<boolean>; onPointerDown: (event: PointerEvent) => void } {
  const [isDragging, setDragging] = createSignal(false);
  let stop: (() => void) | undefined;
  onCleanup(() => stop?.());

  const onPointerDown = (press: PointerEvent) => {
    if (press.button !== 0 || stop || options.disabled?.()) return;
    press.preventDefault();
    const element = press.currentTarget as Element;
    const listeners = new AbortController();
    const { style } = document.body;
    const selectable = style.userSelect;
    stop = () => {
      stop = undefined;
      setDragging(false);
      listeners.abort();
      style.userSelect = selectable;
    };
    const follow =
      (report: () => Report | undefined, last = false) =>
      (event: PointerEvent) => {
        if (event.pointerId !== press.pointerId) return;
        if (last) stop?.();
        report()?.({ x: event.clientX, y: event.clientY }, event);
      };
    capturePointer(element, press.pointerId);
    style.userSelect = "none";
    setDragging(true);
    const { signal } = listeners;
    window.addEventListener(
      "pointermove",
      follow(() => options.onDragMove),
      { signal },
    );
    window.addEventListener(
      "pointerup",
      follow(() => options.onDragEnd, true),
      { signal },
    );
    window.addEventListener(
      "pointercancel",
      follow(() => options.onDragEnd, true),
      { signal },
    );
    options.onDragStart?.({ x: press.clientX, y: press.clientY }, press);
  };
  return { isDragging, onPointerDown };
}
