/**
 * Remembers which element has the focus and answers the release. Every menu, dialog and viewer takes it while it is
 * open. On release the focus goes back there, unless something else has taken it meanwhile.
 */
export function holdFocusKeeper(): () => void {
  const before = document.activeElement;
  holds++;
  let held = true;
  return () => {
    if (!held) return;
    held = false;
    holds--;
    const now = document.activeElement;
    if (now && now !== document.body && now.isConnected) return;
    if (before instanceof HTMLElement && before !== document.body && before.isConnected) {
      before.focus({ preventScroll: true });
    }
  };
}

let holds = 0;

/** Whether any menu, dialog or viewer is open. */
export const isFocusHeld = () => holds > 0;
