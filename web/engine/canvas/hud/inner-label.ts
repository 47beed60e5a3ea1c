import { entityScreenQuad } from "@engine/canvas/camera";
import { type EditorWorld, notePictureChange } from "@engine/world/core";

const LIGHT_INK = "rgba(255, 255, 255, 0.85)";
const DARK_INK = "rgba(13, 13, 13, 0.8)";
const INK_KEPT_MS = 500;

const inks = new WeakMap<EditorWorld, Map<number, { dark: boolean; until: number }>>();

/** Reading pixels back is slow, so the ink that suits the picture below is kept for a while. */
function inkOn(world: EditorWorld, eid: number, read: () => boolean): string {
  const known = inks.get(world) ?? new Map<number, { dark: boolean; until: number }>();
  inks.set(world, known);
  let ink = known.get(eid);
  const now = performance.now();
  if (!ink || now >= ink.until) {
    let dark = ink?.dark ?? false;
    try {
      dark = read();
    } catch {
      // A picture from elsewhere may not be read; the last choice stays.
    }
    if (ink?.dark !== dark) notePictureChange();
    ink = { dark, until: now + INK_KEPT_MS };
    known.set(eid, ink);
  }
  return ink.dark ? DARK_INK : LIGHT_INK;
}

function isBright(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
): boolean {
  const left = Math.max(0, Math.floor(x));
  const top = Math.max(0, Math.floor(y));
  const right = Math.min(context.canvas.width, Math.ceil(x + width));
  const bottom = Math.min(context.canvas.height, Math.ceil(y + height));
  if (right <= left || bottom <= top) return false;
  const { data } = context.getImageData(left, top, right - left, bottom - top);
  let sum = 0;
  let count = 0;
  for (let at = 0; at < data.length; at += 16) {
    sum += 0.2126 * data[at] + 0.7152 * data[at + 1] + 0.0722 * data[at + 2];
    count += 1;
  }
  return sum / count / 255 > 0.5;
}

/** A caption near the lower edge inside an entity, in whichever ink is readable there. */
export function drawInnerLabel(
  world: EditorWorld,
  context: CanvasRenderingContext2D,
  resolution: number,
  eid: number,
  text: string,
  alpha: number,
): void {
  const [topLeft, , bottomRight, bottomLeft] = entityScreenQuad(world, eid);
  const size = 11 * resolution;
  context.save();
  context.font = `400 ${size}px Inter, sans-serif`;
  if ("letterSpacing" in context) context.letterSpacing = `${0.11 * resolution}px`;
  const width = context.measureText(text).width;
  const across = { x: bottomRight.x - bottomLeft.x, y: bottomRight.y - bottomLeft.y };
  const up = { x: topLeft.x - bottomLeft.x, y: topLeft.y - bottomLeft.y };
  const sideLength = Math.hypot(up.x, up.y);
  const fits =
    width <= Math.hypot(across.x, across.y) - 16 * resolution && size + 22 * resolution <= sideLength / 2;
  if (fits) {
    const rise = (22 * resolution) / sideLength;
    const x = (bottomLeft.x + bottomRight.x) / 2 + up.x * rise;
    const y = (bottomLeft.y + bottomRight.y) / 2 + up.y * rise;
    context.fillStyle = inkOn(world, eid, () =>
      isBright(context, x - width / 2, y - 2 * size, width, 2 * size),
    );
    context.globalAlpha = alpha;
    context.textAlign = "center";
    context.textBaseline = "middle";
    context.translate(x, y);
    context.rotate(Math.atan2(across.y, across.x));
    context.fillText(text, 0, 0);
  }
  context.restore();
}
