import { inOwnDirection, LruMap, splitGraphemes } from "@ground/basics";

/** Shortening texts to a width, measuring each text only once per font. */

const ELLIPSIS = "...";
/** Times and sizes change with each frame: all of a long day would take much room. */
const TEXTS_KEPT = 10_000;
const widths = new Map<string, LruMap<string, number>>();

// Until a font has loaded, its texts are measured in another one.
if (typeof document !== "undefined") document.fonts?.addEventListener("loadingdone", () => widths.clear());

export function measureText(context: CanvasRenderingContext2D, text: string, fontKey = context.font): number {
  let known = widths.get(fontKey);
  if (!known) {
    known = new LruMap(TEXTS_KEPT);
    widths.set(fontKey, known);
  }
  let width = known.get(text);
  if (width === undefined) {
    width = context.measureText(text).width;
    known.set(text, width);
  }
  return width;
}

/** The text, or its longest beginning with "..." that fits; null when nothing fits. */
export function truncateTextToWidth(
  context: CanvasRenderingContext2D,
  text: string,
  maxWidth: number,
  fontKey = context.font,
): string | null {
  if (measureText(context, text, fontKey) <= maxWidth) return inOwnDirection(text);
  const room = maxWidth - measureText(context, ELLIPSIS, fontKey);
  if (room <= 0) return null;
  const letters = splitGraphemes(text);
  const beginning = (count: number) => letters.slice(0, count).join("");
  let best = 0;
  let low = 0;
  let high = letters.length;
  while (low <= high) {
    const middle = Math.floor((low + high) / 2);
    if (measureText(context, beginning(middle), fontKey) <= room) {
      best = middle;
      low = middle + 1;
    } else {
      high = middle - 1;
    }
  }
  return best === 0 ? null : inOwnDirection(beginning(best) + ELLIPSIS);
}

/** The same with its width, for what stands behind or below it. */
export function fitLabelText(
  context: CanvasRenderingContext2D,
  text: string,
  maxWidth: number,
): { value: string; width: number } | null {
  const fontKey = context.font;
  const value = truncateTextToWidth(context, text, maxWidth, fontKey);
  return value === null ? null : { value, width: measureText(context, value, fontKey) };
}
