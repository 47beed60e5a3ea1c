/**
 * Remembers which element has the focus. Calling the answer gives it back there, unless something else has taken it
 * meanwhile.
 */
export function rememberFocus(): () => void {
  const before = document.activeElement;
  return () => {
    const now = document.activeElement;
    if (now && now !== document.body && now.isConnected) return;
    if (before instanceof HTMLElement && before !== document.body && before.isConnected) {
      before.focus({ preventScroll: true });
    }
  };
}

let holds = 0;

/**
 * Every menu, dialog and viewer takes this while it is open. The answer releases it and gives the focus back to where
 * it was: at once, or a turn later for what returns the focus itself.
 */
export function holdFocusKeeper(): (focusLater?: "a turn later") => void {
  const giveBack = rememberFocus();
  let held = true;
  holds++;
  return (focusLater) => {
    if (!held) return;
    held = false;
    holds--;
    if (focusLater) setTimeout(giveBack, 0);
    else giveBack();
  };
}

/** Whether any menu, dialog or viewer is open. */
export const isFocusHeld = () => holds > 0;

/** For `onOpenAutoFocus`: this element takes the focus. */
export const focusFirst =
  (find: () => HTMLElement | undefined) =>
  (event: Event): void => {
    event.preventDefault();
    // In the next turn: the key that opened the panel would press the element at once, or be typed into it.
    setTimeout(() => find()?.focus({ preventScroll: true }));
  };

/** For `onOpenAutoFocus`: the whole panel takes the focus, where its first button would close it. */
export function focusPanel(event: Event): void {
  const panel = event.target as HTMLElement;
  focusFirst(() => panel)(event);
}
