/** Two presses are one double press when they come so soon after another, and so near. */
const TOO_SOON_MS = 500;
const NEAR_PX = 6;

/**
 * People press twice on a button that opens something. The second press, which would close it again, comes to nobody.
 * Answers the end of it.
 */
export function ignoreSecondPress(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  /** The last press, where it came to a button whose panel, menu or list wasn't open. */
  let opening: { button: Element; time: number; x: number; y: number } | null = null;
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
        opening?.button.ariaExpanded === "true" &&
        time - opening.time < TOO_SOON_MS &&
        Math.hypot(x - opening.x, y - opening.y) < NEAR_PX;
      if (isSecond) return drop(event);
      const button = (event.target as Element).closest("[aria-haspopup]");
      opening = button && button.ariaExpanded !== "true" ? { button, time, x, y } : null;
    },
    options,
  );
  // A click by keyboard has no count.
  window.addEventListener("click", (event) => isSecond && event.detail > 0 && drop(event), options);
  return () => listeners.abort();
}
