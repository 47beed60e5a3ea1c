import type { Font } from "fontkit";
import { parseOpenTypeFeatures } from "./features";

export interface ShapedGlyph {
  id: number;
  /** Pen position; the drawn place is moved from it by `dx`, `dy`. */
  x: number;
  dx: number;
  dy: number;
  /** The characters that this glyph stands for. */
  from: number;
  to: number;
}

export interface ShapedText {
  text: string;
  size: number;
  glyphs: ShapedGlyph[];
  width: number;
  /** x of every character boundary: one more entry than characters. */
  charX: number[];
  /** False when a glyph is missing, the text runs right to left or shaping failed. */
  complete: boolean;
}

/**
 * Lays a text out with a parsed font. `tabular` is true for tabular figures, or a feature text.
 */
export function layoutGlyphRun(
  font: Font,
  text: string,
  size: number,
  letterSpacing: number,
  tabular: boolean | string,
): ShapedText {
  const shaped: ShapedText = { text, size, glyphs: [], width: 0, charX: [], complete: true };
  if (text === "") return { ...shaped, charX: [0] };
  const features: Record<string, boolean> = {
    ...(letterSpacing === 0 ? {} : { liga: false, clig: false }),
    ...(tabular === true ? { tnum: true } : {}),
    ...(typeof tabular === "string" ? parseOpenTypeFeatures(tabular) : {}),
  };
  const charX = new Array<number>(text.length + 1).fill(0);
  shaped.charX = charX;
  let run: ReturnType<Font["layout"]>;
  try {
    run = Object.keys(features).length > 0 ? font.layout(text, features) : font.layout(text);
  } catch {
    return { ...shaped, complete: false };
  }
  if (run.direction === "rtl") return { ...shaped, complete: false };
  const scale = size / font.unitsPerEm;
  let pen = 0;
  let position = 0;
  run.glyphs.forEach((glyph, index) => {
    const place = run.positions[index];
    if (glyph.id === 0) shaped.complete = false;
    const cluster = String.fromCodePoint(...glyph.codePoints);
    const covered = cluster !== "" && text.startsWith(cluster, position) ? cluster.length : 0;
    // The letters of a ligature share its width.
    for (let at = 0; at < covered; at++) charX[position + at] = pen + (at / covered) * place.xAdvance * scale;
    shaped.glyphs.push({
      id: glyph.id,
      x: pen,
      dx: place.xOffset * scale,
      dy: -place.yOffset * scale,
      from: position,
      to: position + covered,
    });
    position += covered;
    pen += place.xAdvance * scale + (covered > 0 ? letterSpacing : 0);
  });
  if (position < text.length) shaped.complete = false;
  charX.fill(pen, position);
  shaped.width = pen;
  return shaped;
}
