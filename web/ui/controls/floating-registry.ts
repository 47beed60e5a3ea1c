/**
 * One floating panel stands open at a time, except those that were opened from inside another. The registry knows
 * which panel was opened from which.
 */
type Entry = { root: HTMLElement; parent: Entry | null };

const entries = new Map<HTMLElement, Entry>();

/** Popups are part of whatever opened them, so they never count as the place a panel was opened from. */
const POPUP = '[data-popper-positioner], [role="menu"], [role="listbox"]';
const INTERACTION_MS = 10_000;
let lastInteraction: { target: Element; time: number } | null = null;

let listening = false;
function listen() {
  if (listening) return;
  listening = true;
  const remember = (event: Event) => {
    const target = event.target;
    if (target instanceof Element && !target.closest(POPUP)) lastInteraction = { target, time: Date.now() };
  };
  document.addEventListener("pointerdown", remember, true);
  document.addEventListener("keydown", remember, true);
}

const enclosingEntry = (element: Element | null | undefined, except: HTMLElement): Entry | null => {
  for (let at = element; at; at = at.parentElement) {
    const entry = at !== except && entries.get(at as HTMLElement);
    if (entry) return entry;
  }
  return null;
};

/** Presses the panel's own button whose name begins with "Close"; a panel without one stays. */
export function closeFloatingPanel(root: HTMLElement) {
  const header = root.querySelector('[data-slot="floating-inspector-header"]');
  const buttons = header?.querySelectorAll<HTMLElement>('button, [role="button"]') ?? [];
  const nameOf = (button: HTMLElement) => button.getAttribute("aria-label") ?? button.textContent ?? "";
  [...buttons].find((button) => nameOf(button).trim().startsWith("Close"))?.click();
}

/** Registers an open panel and closes those it was not opened from. Answers the unregistration. */
export function registerFloatingPanel(root: HTMLElement, anchor: () => HTMLElement | undefined): () => void {
  listen();
  queueMicrotask(() => {
    if (!root.isConnected) return;
    for (const known of entries.keys()) if (!known.isConnected) entries.delete(known);
    const recent =
      lastInteraction && Date.now() - lastInteraction.time < INTERACTION_MS ? lastInteraction : null;
    const parent =
      enclosingEntry(root.parentElement, root) ??
      enclosingEntry(recent?.target, root) ??
      enclosingEntry(anchor(), root);
    const entry: Entry = { root, parent };
    entries.set(root, entry);
    const family = new Set<Entry>();
    for (let at: Entry | null = entry; at; at = at.parent) family.add(at);
    for (const other of [...entries.values()]) if (!family.has(other)) closeFloatingPanel(other.root);
  });
  return () => entries.delete(root);
}
