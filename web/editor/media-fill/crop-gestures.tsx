import { type JSX, onCleanup } from "solid-js";

/** The wheel has no release: a zoom ends when it has been still for so long. */
const WHEEL_PAUSE_MS = 400;

/** Tells when a drag or a pinch in the crop view inside it begins and ends, so that each is one undo step. */
export function CropGestures(props: {
  onBegin: () => void;
  /** Comes once more when nothing has begun. */
  onEnd: () => void;
  children: JSX.Element;
}) {
  let wheelTimer: ReturnType<typeof setTimeout> | undefined;
  let release: AbortController | undefined;
  const end = () => {
    clearTimeout(wheelTimer);
    wheelTimer = undefined;
    release?.abort();
    release = undefined;
    props.onEnd();
  };
  onCleanup(end);
  const beginDrag = () => {
    end();
    props.onBegin();
    release = new AbortController();
    // After the view has written the last place.
    const endSoon = () => queueMicrotask(end);
    window.addEventListener("pointerup", endSoon, { signal: release.signal });
    window.addEventListener("pointercancel", endSoon, { signal: release.signal });
  };
  const continueWheel = () => {
    props.onBegin();
    clearTimeout(wheelTimer);
    wheelTimer = setTimeout(end, WHEEL_PAUSE_MS);
  };
  return (
    <div
      class="shrink-0"
      on:pointerdown={{ capture: true, handleEvent: beginDrag }}
      on:wheel={{
        capture: true,
        passive: true,
        handleEvent: (event: WheelEvent) => event.ctrlKey && continueWheel(),
      }}
    >
      {props.children}
    </div>
  );
}
