/** Two presses are one double press when they come so soon after another, and so near. */
const TOO_SOON_MS = 500;
const NEAR_PX = 6;

/** What stands above the page until somebody has chosen in it or closes it. */
const LAYER = "[role=menu], [data-slot=select-content], [role=dialog], [role=alertdialog]";
const openLayers = () => [...document.querySelectorAll(LAYER)];
const hasClosed = (layer: Element) => !layer.isConnected || layer.matches("[data-closed]");

/** What costs something each time. */
const ONCE = "[data-press-once]";

interface Press {
  /** A button whose panel, menu or list wasn't open. That may still be loading when the second press comes. */
  opener: Element | null;
  /** What was open when a button was pressed. */
  before: readonly Element[] | null;
  layer: Element | null;
  isOnce: boolean;
  time: number;
  x: number;
  y: number;
}

/**
 * People press twice on a button that opens something, and on a choice that closes what it stands in. The second press,
 * which would close it again or meet what lies beneath, comes to nobody. Nor does that on a button with
 * `data-press-once`. Answers the end of it.
 */
export function ignoreSecondPress(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  let last: Press | null = null;
  let isSecond = false;
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener(
    "pointerdown",
    (event) => {
      const { timeStamp: time, clientX: x, clientY: y } = event;
      // The place counts: while its menu is open, a button hears no pointer.
      isSecond =
        last !== null &&
        time - last.time < TOO_SOON_MS &&
        Math.hypot(x - last.x, y - last.y) < NEAR_PX &&
        (last.isOnce ||
          last.opener?.ariaExpanded === "true" ||
          (last.before !== null && openLayers().some((layer) => !last?.before?.includes(layer))) ||
          (last.layer !== null && hasClosed(last.layer)));
      if (isSecond) return drop(event);
      const target = event.target as Element;
      const button = target.closest("[aria-haspopup]");
      const opener = button?.ariaExpanded === "true" ? null : button;
      const before = target.closest("button") && openLayers();
      last = {
        opener,
        before,
        layer: target.closest(LAYER),
        isOnce: target.closest(ONCE) !== null,
        time,
        x,
        y,
      };
    },
    options,
  );
  // A click by keyboard has no count.
  const onClick = (event: MouseEvent) => isSecond && event.detail > 0 && drop(event);
  window.addEventListener("click", onClick, options);
  window.addEventListener("dblclick", onClick, options);
  return () => listeners.abort();
}
