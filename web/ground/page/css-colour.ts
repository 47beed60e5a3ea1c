// Accepted as a fill style only in the way any text is that a page's styles resolve later, or no colour at all.
const NO_COLOURS = new Set(["none", "inherit", "initial", "unset", "revert", "revert-layer", "currentcolor"]);

let probe: CanvasRenderingContext2D | null | undefined;

/** The browser's own spelling of a CSS colour; null when the text is none. */
export function normalizeCssColor(text: string): string | null {
  const colour = text.trim().toLowerCase();
  if (!colour || NO_COLOURS.has(colour) || colour.startsWith("url(")) return null;
  if (typeof document === "undefined") return colour;
  probe ??= document.createElement("canvas").getContext("2d");
  if (!probe) return null;
  // A refused text leaves the style as it was, which two different starts bring to light.
  probe.fillStyle = "#000000";
  probe.fillStyle = colour;
  const read = probe.fillStyle;
  probe.fillStyle = "#ffffff";
  probe.fillStyle = colour;
  return probe.fillStyle === read ? read : null;
}
