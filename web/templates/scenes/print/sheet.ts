import { clamp } from "@ground/basics";
import type { PrintParams } from "./params";

export type Point = readonly [x: number, y: number, z: number];
/** Where a place of a flat sheet lies once it is bent. */
export type Surface = (u: number, v: number) => Point;

/** A fold needs its own rows: so many of the sheet's places lie in its bend. */
export interface Crease {
  from: number;
  to: number;
  rows: number;
}

const RADIANS = Math.PI / 180;
const SHARPEST = 165 * RADIANS;
/** Corners lift from here on, as a share of the way from the middle. */
const LIFT_FROM = 0.3;

/** A single sheet or card: rolled across its width, lifted at its corners, folded along a line. Lengths are metres. */
export function bentSheet(options: PrintParams): { surface: Surface; crease?: Crease } {
  const [width, height, thickness] = [options.width, options.height, options.thickness].map(
    (length) => length / 1000,
  );
  const bend = options.bend * RADIANS;
  const radius = Math.abs(bend) > 0.0001 ? width / bend : 0;
  const fold = options.fold * RADIANS;
  const line = (options.foldPosition / 100 - 0.5) * height;
  // The inside of a fold keeps a little room, however sharp it is.
  const reach = ((0.55 * thickness + 0.0002) * SHARPEST) / 2;
  const foldRadius = fold > 0.0001 ? (2 * reach) / fold : 0;
  const lifts = [
    [options.curlTR, 1, 1],
    [options.curlTL, -1, 1],
    [options.curlBL, -1, -1],
    [options.curlBR, 1, -1],
  ].filter(([lift]) => lift > 0);

  const surface: Surface = (u, v) => {
    let away = radius ? radius * (1 - Math.cos(u / radius)) : 0;
    for (const [lift, right, up] of lifts) {
      const along = clamp(((right * u) / width + (up * v) / height - LIFT_FROM) / (1 - LIFT_FROM), 0, 1);
      away += (lift / 1000) * along * along;
    }
    const x = radius ? radius * Math.sin(u / radius) : u;
    const past = v - (line - reach);
    if (!foldRadius || past <= 0) return [x, v, away];
    const turned = Math.min(fold, past / foldRadius);
    const straight = Math.max(0, past - 2 * reach);
    const [sin, cos] = [Math.sin(turned), Math.cos(turned)];
    return [
      x,
      line - reach + foldRadius * sin + straight * cos - sin * away,
      foldRadius * (1 - cos) + straight * sin + cos * away,
    ];
  };
  return {
    surface,
    crease: foldRadius ? { from: line - reach, to: line + reach, rows: 17 } : undefined,
  };
}
