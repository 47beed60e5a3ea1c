/*
 * Traces lines of equal signal by marching squares. The signal is sampled on a grid of step-sized
 * cells, each cell is compared with the limits that fall within its range, and the short pieces
 * found go into one path per level. Drawing waits until the whole grid is walked, so each level is
 * stroked once, with a single colour and width.
 */
import { colorRamp } from "../kit/colour";
import type { Pen, Stage } from "./pen";

/** The sides of a cell that the line through it joins, by which of its corners are high (8, 4, 2, 1 clockwise). */
const TOP = 0;
const RIGHT = 1;
const BOTTOM = 2;
const LEFT = 3;
/**
 * With two opposite corners high (5 and 10), two pieces cut off the low corners, so the high ones
 * stay joined.
 */
const CROSSINGS: readonly (readonly number[])[] = [
  [],
  [LEFT, BOTTOM],
  [BOTTOM, RIGHT],
  [LEFT, RIGHT],
  [TOP, RIGHT],
  [TOP, LEFT, BOTTOM, RIGHT],
  [TOP, BOTTOM],
  [TOP, LEFT],
  [TOP, LEFT],
  [TOP, BOTTOM],
  [TOP, RIGHT, LEFT, BOTTOM],
  [TOP, RIGHT],
  [LEFT, RIGHT],
  [BOTTOM, RIGHT],
  [LEFT, BOTTOM],
  [],
];

/** Lines of equal signal, as on a map. */
export function drawContours({ ctx, params, field, width, height }: Stage, { step, line }: Pen): void {
  const [columns, rows] = [Math.ceil(width / step), Math.ceil(height / step)];
  // One more sample than cells each way, so neighbouring cells share corners and their pieces meet
  // at the shared side.
  const samples = new Float32Array((columns + 1) * (rows + 1));
  for (let row = 0, at = 0; row <= rows; row++) {
    for (let column = 0; column <= columns; column++, at++) {
      samples[at] = field.between(Math.min(width - 0.5, column * step), Math.min(height - 0.5, row * step));
    }
  }
  const levels = Math.max(2, Math.round(params.lLevels));
  const paths = Array.from({ length: levels }, () => new Path2D());
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const at = row * (columns + 1) + column;
      const [a, b, c, d] = [
        samples[at],
        samples[at + 1],
        samples[at + columns + 2],
        samples[at + columns + 1],
      ];
      const lowest = Math.min(a, b, c, d);
      const highest = Math.max(a, b, c, d);
      // Skips levels at which all four corners are high. With 14 levels and a lowest corner of
      // 0.3, ceil(4.5) - 1 starts at level 4, whose limit is 5/15.
      for (let level = Math.max(0, Math.ceil(lowest * (levels + 1)) - 1); level < levels; level++) {
        const limit = (level + 1) / (levels + 1);
        if (limit >= highest) break;
        const corners = (a > limit ? 8 : 0) + (b > limit ? 4 : 0) + (c > limit ? 2 : 0) + (d > limit ? 1 : 0);
        const crossings = CROSSINGS[corners];
        for (let end = 0; end < crossings.length; end++) {
          const side = crossings[end];
          let x = column;
          let y = row;
          // A side is listed only if one of its corners is above the limit and the other is not,
          // so the divisor is never zero.
          if (side === TOP) x += (limit - a) / (b - a);
          else if (side === BOTTOM) {
            x += (limit - d) / (c - d);
            y += 1;
          } else if (side === LEFT) y += (limit - a) / (d - a);
          else {
            x += 1;
            y += (limit - b) / (c - b);
          }
          if (end % 2) paths[level].lineTo(x * step, y * step);
          else paths[level].moveTo(x * step, y * step);
        }
      }
    }
  }

  const ramp = colorRamp(params.fg, params.fg2);
  const major = Math.round(params.lMajor);
  for (const [level, path] of paths.entries()) {
    const limit = (level + 1) / (levels + 1);
    const isBold = major > 0 && (level + 1) % major === 0;
    ctx.strokeStyle = params.lColor === "Ink" ? params.fg : ramp(limit);
    ctx.lineWidth = line * (isBold ? 2.2 : 1) * (params.lWidthMod ? 0.6 + 0.8 * limit : 1);
    ctx.stroke(path);
  }
}
