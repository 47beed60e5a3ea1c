const STEERING_KEYS = new Set([
  "Tab",
  "F6",
  "Enter",
  "Home",
  "End",
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowRight",
]);

/**
 * Marks the page with `data-pointed` while a person steers it with the pointer. Browsers don't tell: a menu that
 * closes gives the focus back to its button by script, which counts as keyboard focus even after a click. The button
 * would then take the next letter for a choice of its own, where it was meant for a tool. So a button that opens
 * something hands the focus on to the panel around it. Answers the end of it.
 */
export function markPointing(): () => void {
  const root = document.documentElement;
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  window.addEventListener("pointerdown", () => root.setAttribute("data-pointed", ""), options);
  window.addEventListener(
    "keydown",
    ({ key }) => STEERING_KEYS.has(key) && root.removeAttribute("data-pointed"),
    options,
  );
  window.addEventListener(
    "focusin",
    ({ target }) => {
      if (!(target instanceof HTMLButtonElement && target.ariaHasPopup)) return;
      if (root.hasAttribute("data-pointed")) setTimeout(() => handOnFocus(target), 0);
    },
    options,
  );
  return () => {
    listeners.abort();
    root.removeAttribute("data-pointed");
  };
}

function handOnFocus(button: HTMLButtonElement): void {
  if (document.activeElement !== button || button.ariaExpanded === "true") return;
  button.blur();
  button.closest<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true });
}
