import { type Accessor, createSignal, onCleanup } from "solid-js";
import { capturePointer } from "./events";

interface Following {
  onMove(event: PointerEvent): void;
  /** Comes once: with the release, or without an event when something else ends it. */
  onEnd?(release?: PointerEvent): void;
  /** What the pointer belongs to meanwhile; its look then stays that of the element. Null leaves it free. */
  capture?: Element | null;
}

/** Follows one pressed pointer at a time wherever it goes, for as long as the component is there. */
export function usePointerFollower() {
  let stop: ((release?: PointerEvent) => void) | undefined;
  onCleanup(() => stop?.());
  return {
    isFollowing: () => stop !== undefined,
    stop: () => stop?.(),
    follow(press: PointerEvent, { onMove, onEnd, capture }: Following): void {
      stop?.();
      const element = capture === undefined ? (press.currentTarget as Element) : capture;
      const listeners = new AbortController();
      const { signal } = listeners;
      stop = (release) => {
        stop = undefined;
        listeners.abort();
        if (element?.hasPointerCapture(press.pointerId)) element.releasePointerCapture(press.pointerId);
        onEnd?.(release);
      };
      if (element) capturePointer(element, press.pointerId);
      const own = (act: (event: PointerEvent) => void) => (event: PointerEvent) => {
        if (event.pointerId === press.pointerId) act(event);
      };
      window.addEventListener("pointermove", own(onMove), { signal });
      const end = own((event) => stop?.(event));
      window.addEventListener("pointerup", end, { signal });
      window.addEventListener("pointercancel", end, { signal });
      element?.addEventListener("lostpointercapture", end as EventListener, { signal });
    },
  };
}

export type DragPoint = { x: number; y: number };
type Report = (point: DragPoint, event: PointerEvent) => void;

/** A drag that tells points alone. Text can't be selected meanwhile. */
export function usePointerDrag(options: {
  onDragStart?: Report;
  onDragMove?: Report;
  onDragEnd?: Report;
  disabled?: () => boolean;
}): { isDragging: Accessor<boolean>; onPointerDown: (event: PointerEvent) => void } {
  const [isDragging, setDragging] = createSignal(false);
  const pointer = usePointerFollower();
  const tell = (report: Report | undefined, event: PointerEvent) =>
    report?.({ x: event.clientX, y: event.clientY }, event);

  const onPointerDown = (press: PointerEvent) => {
    if (press.button !== 0 || pointer.isFollowing() || options.disabled?.()) return;
    press.preventDefault();
    const { style } = document.body;
    const selectable = style.userSelect;
    style.userSelect = "none";
    setDragging(true);
    pointer.follow(press, {
      onMove: (event) => tell(options.onDragMove, event),
      onEnd(release) {
        setDragging(false);
        style.userSelect = selectable;
        if (release) tell(options.onDragEnd, release);
      },
    });
    tell(options.onDragStart, press);
  };
  return { isDragging, onPointerDown };
}
