/** Open pickers, the newest last. It gets the key. */
const pickers: (() => void)[] = [];

const inText = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  target.closest('input, textarea, select, [contenteditable="true"]') !== null;

function onKeyDown(event: KeyboardEvent) {
  if (event.key.toLowerCase() !== "i" || event.metaKey || event.ctrlKey || event.altKey || event.repeat)
    return;
  // Someone who types "ivory" wants no eyedropper.
  if (inText(event.target)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  pickers.at(-1)?.();
}

/** Gives the key I to an open colour picker. Answers the release. */
export function holdEyedropperKey(pick: () => void): () => void {
  if (!pickers.length) window.addEventListener("keydown", onKeyDown, true);
  pickers.push(pick);
  return () => {
    pickers.splice(pickers.lastIndexOf(pick), 1);
    if (!pickers.length) window.removeEventListener("keydown", onKeyDown, true);
  };
}
