/** Inputs that are pressed, not typed into. Shortcuts work on after a click on one. */
const WITHOUT_TEXT = new Set(["checkbox", "radio", "range", "button", "submit", "reset", "color", "file"]);

/** Whether a key goes into a text. */
export function isTypingTarget(event: Event): boolean {
  const { target } = event;
  if (!(target instanceof HTMLElement)) return false;
  if (target instanceof HTMLInputElement) return !WITHOUT_TEXT.has(target.type);
  return target.tagName === "TEXTAREA" || target.isContentEditable;
}
