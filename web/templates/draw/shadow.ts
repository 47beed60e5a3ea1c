import { clamp } from "@engine/basics";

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
const MAX_SPRITE_SIDE = 2048;

/** Blurring is slow: each shadow is drawn once and copied from then on. The one asked for last comes last. */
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
  const blur = style.blur * short;
  const offsetY = style.offsetY * short;
  const pad = 1.5 * blur + offsetY;
  const [fullWidth, fullHeight] = [width + 2 * pad, height + 2 * pad];
  const scale = Math.min(contextPixelScale(context), MAX_SPRITE_SIDE / Math.max(fullWidth, fullHeight));
  // A card that grows from frame to frame shares its shadow with its next sizes.
  const even = (length: number) => Math.max(2, 2 * Math.round((length * scale) / 2));
  const [spriteWidth, spriteHeight] = [even(fullWidth), even(fullHeight)];
  const radius = Math.round(Math.max(0, cornerRadius) * scale);
  const key = `${spriteWidth},${spriteHeight},${radius},${strength}`;

  let sprite = sprites.get(key);
  if (sprite) sprites.delete(key);
  else {
    sprite = new OffscreenCanvas(spriteWidth, spriteHeight);
    const shadow = sprite.getContext("2d");
    if (!shadow) return;
    shadow.filter = `blur(${(blur * scale) / 2}px)`;
    shadow.fillStyle = `rgba(0, 0, 0, ${style.alpha})`;
    shadow.beginPath();
    const [left, top] = [pad * scale, (pad + offsetY) * scale];
    shadow.roundRect(left, top, spriteWidth - 2 * left, spriteHeight - 2 * pad * scale, radius);
    shadow.fill();
    const oldest = sprites.keys().next().value;
    if (sprites.size >= MAX_SPRITES && oldest !== undefined) sprites.delete(oldest);
  }
  sprites.set(key, sprite);
  context.drawImage(sprite, x - pad, y - pad, fullWidth, fullHeight);
}
