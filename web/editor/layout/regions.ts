import { isFocusHeld } from "@ui/kit";

/** The parts of the editor, in the order in which F6 leads through them; Shift leads back. */
const REGIONS = ["canvas", "properties", "layers", "timeline", "project"] as const;

/** Marks an element as a part of the editor. */
export const editorRegion = (name: (typeof REGIONS)[number]) => ({ "data-editor-region": name });
/** The part of the editor that an event came from; undefined for one above them, such as a menu. */
export const regionOf = ({ target }: Event): string | undefined =>
  target instanceof Element
    ? target.closest<HTMLElement>("[data-editor-region]")?.dataset.editorRegion
    : undefined;

const FOCUSABLE = "button, input, select, textarea, a[href], [tabindex]";

function firstStop(region: Element): HTMLElement | undefined {
  // The body of a panel matters more than the bar above it.
  const start = region.querySelector("[data-region-start], [role=tree]");
  const within = [start, region].filter((part) => part !== null);
  const stops = within.flatMap((part) => [...part.querySelectorAll<HTMLElement>(FOCUSABLE)]);
  return stops.find((stop) => stop.tabIndex >= 0 && !stop.matches(":disabled") && stop.checkVisibility());
}

/** Where the keyboard was in each part when it left. */
const lastStops = new WeakMap<Element, HTMLElement>();

/** The canvas has the focus most of the time, and shows it only to whoever came with F6. */
function markReached(canvas: HTMLElement): void {
  canvas.setAttribute("data-reached", "");
  const forget = () => {
    canvas.removeAttribute("data-reached");
    for (const type of ["blur", "pointerdown"]) canvas.removeEventListener(type, forget);
  };
  for (const type of ["blur", "pointerdown"]) canvas.addEventListener(type, forget);
}

function focusNextRegion(direction: 1 | -1): void {
  const regions = REGIONS.map((name) => document.querySelector(`[data-editor-region=${name}]`));
  const { activeElement } = document;
  const present = regions.findIndex((region) => region?.contains(activeElement));
  const from = Math.max(0, present);
  if (present > 0) lastStops.set(regions[present]!, activeElement as HTMLElement);
  for (let step = 1; step <= REGIONS.length; step++) {
    const at = (from + direction * step + REGIONS.length * 2) % REGIONS.length;
    const region = regions[at];
    if (!region) continue;
    const last = lastStops.get(region);
    const stop = at === 0 ? region.querySelector("canvas") : last?.isConnected ? last : firstStop(region);
    if (!stop) continue;
    stop.focus();
    if (at === 0) markReached(stop);
    return;
  }
}

/** Answers F6 as long as the editor is open; the answer ends that. */
export function followRegionKeys(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "F6" || event.ctrlKey || event.metaKey || event.altKey || isFocusHeld()) return;
    event.preventDefault();
    focusNextRegion(event.shiftKey ? -1 : 1);
  };
  addEventListener("keydown", onKeyDown);
  return () => removeEventListener("keydown", onKeyDown);
}
