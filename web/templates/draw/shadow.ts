import { clamp } from "@ground/basics";

export type Context2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Pixels of the canvas to one pixel of the template. */
export function contextPixelScale(context: Context2D): number {
  const { a, b } = context.getTransform();
  const scale = Math.hypot(a, b);
  return Number.isFinite(scale) && scale > 0 ? clamp(scale, 0.25, 4) : 1;
}

/** Blur and offset are shares of the card's shorter side. */
export function shadowStrengthToStyle(strength: number) {
  const share = clamp(strength / 100, 0, 1);
  const blur = 0.02 + 0.18 * share;
  return { blur, offsetY: 0.45 * blur, alpha: 0.18 + 0.42 * share };
}

const MAX_SPRITES = 64;
/** The shorter side of a card whose shadow is drawn: so soft a picture can be shown much larger. */
const SPRITE_SIDE = 128;
/** Shapes that differ by less share a shadow. */
const LIKENESS = 64;

/** Blurring is slow: each shadow is drawn once, and copied for cards of all sizes. The one asked for last comes last. */
const sprites = new Map<string, OffscreenCanvas>();

/** Draws the soft shadow of a card whose top left corner is at (x, y). */
export function drawCardShadow(
  context: Context2D,
  { x, y, width, height }: { x: number; y: number; width: number; height: number },
  cornerRadius: number,
  strength: number,
): void {
  if (!(strength > 0 && width > 0.5 && height > 0.5)) return;
  const style = shadowStrengthToStyle(strength);
  const short = Math.min(width, height);
  const pad = 1.5 * style.blur + style.offsetY;
  const shape = Math.round(Math.log2(width / height) * LIKENESS);
  const corner = Math.round((Math.min(Math.max(0, cornerRadius), short / 2) / short) * LIKENESS);
  const key = `${shape},${corner},${strength}`;

  let sprite = sprites.get(key);
  if (sprite) sprites.delete(key);
  else {
    const aspect = 2 ** (shape / LIKENESS);
    const [across, down] = [Math.max(1, aspect), Math.max(1, 1 / aspect)].map((side) => side * SPRITE_SIDE);
    const margin = pad * SPRITE_SIDE;
    sprite = new OffscreenCanvas(Math.ceil(across + 2 * margin), Math.ceil(down + 2 * margin));
    const shadow = sprite.getContext("2d");
    if (!shadow) return;
    shadow.scale(sprite.width / (across + 2 * margin), sprite.height / (down + 2 * margin));
    shadow.filter = `blur(${(style.blur * SPRITE_SIDE) / 2}px)`;
    shadow.fillStyle = `rgba(0, 0, 0, ${style.alpha})`;
    shadow.beginPath();
    const top = margin + style.offsetY * SPRITE_SIDE;
    shadow.roundRect(margin, top, across, down, (corner / LIKENESS) * SPRITE_SIDE);
    shadow.fill();
    const oldest = sprites.keys().next().value;
    if (sprites.size >= MAX_SPRITES && oldest !== undefined) sprites.delete(oldest);
  }
  sprites.set(key, sprite);
  const around = pad * short;
  context.drawImage(sprite, x - around, y - around, width + 2 * around, height + 2 * around);
}
