import { colorRamp } from "../kit/colour";
import type { LookStage } from "../kit/look";
import type { LinesParams } from "./params";

export type Stage = LookStage<LinesParams>;
/** Places one after the other: x, y, x, y. */
export type Places = readonly number[];

/** What all patterns draw with. Sizes are in pixels. */
export function createPen({ ctx, params, unit, width, height, field }: Stage) {
  const ramp = colorRamp(params.fg, params.fg2);
  const spacing = Math.max(2, params.lSpacing * unit);
  const line = params.lWidth * unit;
  ctx.lineJoin = "round";
  ctx.lineCap = "round";

  function trace(places: Places): void {
    ctx.beginPath();
    for (let at = 0; at < places.length; at += 2) ctx.lineTo(places[at], places[at + 1]);
  }

  return {
    spacing,
    step: Math.max(0.75, params.lStep * unit),
    line,
    /** The colour at a place where the signal is `value`. */
    colorAt(x: number, y: number, value: number): string {
      if (params.lColor === "Ramp to accent") return ramp(value);
      if (params.lColor === "Ink") return params.fg;
      const [nearX, nearY] = [Math.min(width, Math.max(0, x)), Math.min(height, Math.max(0, y))];
      return field.color(nearX, nearY) ?? params.fg;
    },
    /** Draws a line, `thickness` times as wide as the lines are when the signal has no say. */
    stroke(places: Places, color: string, thickness: number): void {
      trace(places);
      ctx.strokeStyle = color;
      ctx.lineWidth = line * (params.lWidthMod ? thickness : 1);
      ctx.stroke();
    },
    fill(places: Places, color: string): void {
      trace(places);
      ctx.closePath();
      ctx.fillStyle = color;
      ctx.fill();
    },
  };
}

export type Pen = ReturnType<typeof createPen>;
