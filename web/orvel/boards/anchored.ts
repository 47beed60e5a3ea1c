export interface AnchoredPlacement {
  left: number;
  top?: number;
  bottom?: number;
  /** The greatest height. */
  room: number;
}

const MARGIN = 12;
const GAP = 8;
/** Below what opened it, a panel may be so low; where there is less room, the larger side is taken. */
const ENOUGH = 360;

/** Hangs a panel from what opened it, all of it within the window. */
export function placeAnchored(
  anchor: Pick<DOMRect, "left" | "top" | "bottom">,
  panelWidth: number,
  window: { width: number; height: number },
): AnchoredPlacement {
  const left = Math.max(MARGIN, Math.min(anchor.left, window.width - panelWidth - MARGIN));
  const below = window.height - anchor.bottom - GAP - MARGIN;
  const above = anchor.top - GAP - MARGIN;
  return below >= ENOUGH || below >= above
    ? { left, top: anchor.bottom + GAP, room: Math.max(0, below) }
    : { left, bottom: window.height - anchor.top + GAP, room: Math.max(0, above) };
}

const FOCUSABLE = "a[href], button:not(:disabled), input:not(:disabled)";

/** Leads the Tab key from a panel's last element to its first one, and back. */
export function wrapFocus(event: KeyboardEvent, panel: HTMLElement): void {
  if (event.key !== "Tab") return;
  const all = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const edge = event.shiftKey ? all[0] : all.at(-1);
  if (document.activeElement !== edge && document.activeElement !== panel) return;
  event.preventDefault();
  (event.shiftKey ? all.at(-1) : all[0])?.focus();
}
