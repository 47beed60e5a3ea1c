import type { Rect, ScreenFacts, Screens } from "../../ground";

/** How often a window's place is read again. */
export const OUTLINE_POLL_MS = 33;
/** A minimised window takes a moment to come back. */
const COMES_BACK_MS = 2000;

/** A window's number as it stands in the name of its source. */
export const windowNumber = (sourceId: string | null): string | null =>
  /^window:(\d+):/.exec(sourceId ?? "")?.[1] ?? null;

/** Null while nothing of it can be seen, and for what is no window. */
export async function windowBounds(screens: Screens, sourceId: string | null): Promise<Rect | null> {
  const id = windowNumber(sourceId);
  const window = id ? await screens.window(id).catch(() => null) : null;
  return window?.onScreen ? window.bounds : null;
}

/** Brings the window to the front, and answers where it is then. */
export async function raiseWindow(screens: Screens, sourceId: string): Promise<Rect | null> {
  const id = windowNumber(sourceId);
  if (!id) return null;
  await screens.raiseWindow(id).catch(() => {});
  for (const start = Date.now(); Date.now() - start < COMES_BACK_MS; ) {
    const bounds = await windowBounds(screens, sourceId);
    if (bounds) return bounds;
    await new Promise((later) => setTimeout(later, OUTLINE_POLL_MS));
  }
  return null;
}

/**
 * What can be seen of the window, on whole pairs of pixels: colours have half as many, and nothing of what lies around
 * it may be in its film.
 */
export function filmedPart(window: Rect, screens: readonly ScreenFacts[]): Rect {
  const along = (from: number, length: number, whole: number) => {
    const start = 2 * Math.ceil(Math.max(0, from) / 2);
    const size = 2 * Math.floor((Math.min(from + length, whole) - start) / 2);
    return [start, Math.max(2, size)] as const;
  };
  const right = Math.max(...screens.map(({ bounds }) => bounds.x + bounds.width));
  const bottom = Math.max(...screens.map(({ bounds }) => bounds.y + bounds.height));
  const [x, width] = along(window.x, window.width, right);
  const [y, height] = along(window.y, window.height, bottom);
  return { x, y, width, height };
}

/** Tells of each new place; null while it can't be seen, "closed" once and for good. */
export function followWindow(
  screens: Screens,
  sourceId: string,
  told: (bounds: Rect | null | "closed") => void,
): () => void {
  const id = windowNumber(sourceId);
  let last = "";
  let timer: NodeJS.Timeout | null = null;
  const look = async () => {
    const window = id ? await screens.window(id).catch(() => null) : null;
    if (!timer) return;
    const now = !window ? "closed" : window.onScreen ? window.bounds : null;
    const text = JSON.stringify(now);
    if (text !== last) told(now);
    last = text;
    timer = now === "closed" ? null : setTimeout(look, OUTLINE_POLL_MS);
  };
  timer = setTimeout(look, 0);
  return () => {
    if (timer) clearTimeout(timer);
    timer = null;
  };
}
