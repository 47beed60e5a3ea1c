/*
 * Paints a colour or a gradient over a whole frame. The fill style is chosen from the kind of
 * background, and one rectangle is then filled with it; a round gradient fills its own rectangle
 * in a scaled space and returns early. Pictures are left to the caller.
 */
import { colorIntToRgba, parseColorValue } from "@document/world/colour";
import type { BackgroundSpec } from "@document/world/templates";
import type { Context2D } from "../../draw/shadow";

/**
 * A colour that can't be parsed falls back to the number 0 instead of failing the whole frame.
 */
const styleOf = (color: string, opacity?: number) => colorIntToRgba(parseColorValue(color) ?? 0, opacity);

/** Fills a frame as a style sheet would. */
export function paintBackground(
  context: Context2D,
  spec: BackgroundSpec,
  { width, height }: { width: number; height: number },
): void {
  if (spec.kind === "image") return;
  if (spec.kind === "color") context.fillStyle = styleOf(spec.color, spec.opacity);
  else {
    const [x, y] = [width / 2, height / 2];
    const angle = (spec.angleDeg * Math.PI) / 180;
    // Half the length of the gradient line, chosen so that the first and last colours land on the
    // corners. At 90 degrees in a frame of 1920 by 1080 it is 960, so the line runs from x = 0 to
    // x = 1920; at 0 degrees it runs from bottom to top.
    const half = (Math.abs(width * Math.sin(angle)) + Math.abs(height * Math.cos(angle))) / 2;
    const [dx, dy] = [Math.sin(angle) * half, -Math.cos(angle) * half];
    const isRound = spec.style === "radial";
    // The round gradient is made for a square of side 1 around the origin. Its radius, the root of
    // one half, is the distance from the middle to a corner.
    const gradient = isRound
      ? context.createRadialGradient(0, 0, 0, 0, 0, Math.SQRT1_2)
      : context.createLinearGradient(x - dx, y - dy, x + dx, y + dy);
    for (const { offset, color, opacity } of spec.stops) {
      // A canvas throws on an offset outside 0 to 1, so it is clamped first.
      gradient.addColorStop(Math.min(1, Math.max(0, offset)), styleOf(color, opacity));
    }
    context.fillStyle = gradient;
    if (isRound) {
      context.save();
      context.translate(x, y);
      // Stretches the unit square to the frame, which turns the circle into an ellipse that still
      // reaches the corners.
      context.scale(width, height);
      context.fillRect(-0.5, -0.5, 1, 1);
      context.restore();
      return;
    }
  }
  context.fillRect(0, 0, width, height);
}
