import { clamp } from "@ground/basics";
import { createSignal, onCleanup, onMount } from "solid-js";
import { PHONE_WIDTH } from "../../pictures/masonry";

const MARGIN = 12;
const GAP = 8;
const WIDTH = 310;
/** So much a keyboard on the screen takes at least. */
const KEYBOARD = 120;
/** The bar at the foot of a phone's page. */
const PHONE_BAR = 98;
const [LEAST_HEIGHT, MOST_HEIGHT] = [120, 540];

export interface SettingsViewport {
  left: number;
  top: number;
  width: number;
  height: number;
  /** A keyboard on the screen takes a part of it. */
  keyboard: boolean;
}
export interface SettingsPlacement {
  width: number;
  maxHeight: number;
  placement: "mobile" | "right" | "left" | "middle";
  left: number;
  top: number;
}
type Rect = Pick<DOMRect, "left" | "right" | "top" | "bottom">;

/** Beside what opened it, in the middle without that, or at the foot of a phone's page; always whole. */
export function placeBoardSettingsPopover(
  anchor: Rect | null,
  content: { width: number; height: number },
  viewport: SettingsViewport,
): SettingsPlacement {
  const isPhone = viewport.width <= PHONE_WIDTH;
  const right = viewport.left + viewport.width;
  const bottom = viewport.top + viewport.height;
  const foot = isPhone && !viewport.keyboard ? PHONE_BAR : MARGIN;
  const width = Math.min(content.width, viewport.width - 2 * MARGIN);
  const maxHeight = clamp(viewport.height - MARGIN - foot, LEAST_HEIGHT, MOST_HEIGHT);
  const height = Math.min(content.height, maxHeight);
  const [leastLeft, leastTop] = [viewport.left + MARGIN, viewport.top + MARGIN];
  const size = { width, maxHeight };
  if (isPhone) {
    const top = Math.max(leastTop, bottom - foot - height);
    return { ...size, placement: "mobile", left: leastLeft, top };
  }
  if (!anchor) {
    const left = viewport.left + (viewport.width - width) / 2;
    const top = viewport.top + (viewport.height - height) / 2;
    return { ...size, placement: "middle", left, top: Math.max(leastTop, top) };
  }
  const isRight = anchor.right + GAP + width <= right - MARGIN;
  const beside = isRight ? anchor.right + GAP : anchor.left - GAP - width;
  return {
    ...size,
    placement: isRight ? "right" : "left",
    left: clamp(beside, leastLeft, Math.max(leastLeft, right - width - MARGIN)),
    top: clamp(anchor.top - 7, leastTop, Math.max(leastTop, bottom - height - MARGIN)),
  };
}

function readViewport(): SettingsViewport {
  const visual = window.visualViewport;
  return {
    left: visual?.offsetLeft ?? 0,
    top: visual?.offsetTop ?? 0,
    width: visual?.width ?? innerWidth,
    height: visual?.height ?? innerHeight,
    keyboard: !!visual && visual.height < innerHeight - KEYBOARD,
  };
}

const isOutside = (anchor: Rect, { left, top, right, bottom }: Rect) =>
  anchor.bottom <= top || anchor.top >= bottom || anchor.right <= left || anchor.left >= right;

/** Keeps a popover beside its anchor; `onDetach` is told when that can't be seen any more. */
export function trackBoardSettingsAnchor(
  anchor: () => HTMLElement | undefined,
  popover: () => HTMLElement,
  onDetach: () => void,
): () => SettingsPlacement | null {
  const [placement, setPlacement] = createSignal<SettingsPlacement | null>(null);
  let frame = 0;
  function measure(): void {
    const [from, panel] = [anchor(), popover()];
    if (!panel.isConnected) return;
    if (from && !from.isConnected) return void onDetach();
    const rect = from?.getBoundingClientRect() ?? null;
    const viewport = readViewport();
    const { left, top, width, height } = viewport;
    const focused = document.activeElement;
    // The keyboard on the screen moves the page under it.
    const isTyping =
      width <= PHONE_WIDTH && panel.contains(focused) && /^(INPUT|TEXTAREA)$/.test(focused?.tagName ?? "");
    const scroller = from?.closest(".feed-scroll")?.getBoundingClientRect();
    const isHidden =
      rect &&
      (isOutside(rect, { left, top, right: left + width, bottom: top + height }) ||
        (scroller && (rect.bottom <= scroller.top || rect.top >= scroller.bottom)));
    if (!isTyping && isHidden) return void onDetach();
    const wanted = width <= PHONE_WIDTH ? width - 2 * MARGIN : WIDTH;
    setPlacement(placeBoardSettingsPopover(rect, { width: wanted, height: panel.scrollHeight }, viewport));
  }
  const later = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(measure);
  };
  onMount(() => {
    const listeners = new AbortController();
    const { signal } = listeners;
    const sizes = new ResizeObserver(later);
    sizes.observe(popover());
    const from = anchor();
    if (from) sizes.observe(from);
    addEventListener("resize", later, { signal });
    addEventListener("scroll", later, { signal, capture: true });
    for (const name of ["resize", "scroll"]) window.visualViewport?.addEventListener(name, later, { signal });
    measure();
    onCleanup(() => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      listeners.abort();
    });
  });
  return placement;
}
