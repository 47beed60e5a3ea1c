import type { Box, Point } from "@ground/basics";

import type { Rotation } from "./zoom";

/** A screen that is turned away from the eye. */
export interface ScreenQuad {
  /** From the top left one to the right. */
  corners: readonly Point[];
  /** By how much it was made smaller, so that it stays where the flat screen lies. */
  scale: number;
  /** The place of a point that is given in shares of the screen's sides. */
  at(x: number, y: number): Point;
}

const LEAST_DEGREES = 0.01;
const EYE = 1.6;
const ROUNDS = 8;
const GOOD_FIT = 0.999;

const turn = (a: number, b: number, degrees: number): [number, number] => {
  const angle = (degrees * Math.PI) / 180;
  return [a * Math.cos(angle) - b * Math.sin(angle), a * Math.sin(angle) + b * Math.cos(angle)];
};

/** Where a tilted screen lies; null for a flat one, and for one that would reach behind the eye. */
export function tiltScreen({ x, y, width, height }: Box, rotation: Rotation): ScreenQuad | null {
  if (rotation.every((degrees) => Math.abs(degrees) < LEAST_DEGREES)) return null;
  const eye = EYE * Math.min(width, height);
  let scale = 1;
  /** From the middle of the screen. */
  const project = (across: number, down: number): Point | null => {
    let [px, py, pz] = [across * scale, down * scale, 0];
    [px, py] = turn(px, py, rotation[2]);
    [pz, px] = turn(pz, px, rotation[1]);
    [py, pz] = turn(py, pz, rotation[0]);
    return pz >= eye ? null : { x: (px * eye) / (eye - pz), y: (py * eye) / (eye - pz) };
  };
  const edges = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ].map(([sideX, sideY]) => [(sideX * width) / 2, (sideY * height) / 2]);
  for (let round = 0; round <= ROUNDS; round++) {
    const points = edges.map(([across, down]) => project(across, down));
    if (points.includes(null)) return null;
    const seen = points as Point[];
    const fit = Math.min(
      width / 2 / Math.max(...seen.map((point) => Math.abs(point.x))),
      height / 2 / Math.max(...seen.map((point) => Math.abs(point.y))),
    );
    if (fit >= GOOD_FIT || round === ROUNDS) break;
    scale *= fit;
  }
  const place = (shareX: number, shareY: number): Point => {
    const point = project((shareX - 0.5) * width, (shareY - 0.5) * height) ?? { x: 0, y: 0 };
    return { x: x + width / 2 + point.x, y: y + height / 2 + point.y };
  };
  return { corners: [place(0, 0), place(1, 0), place(1, 1), place(0, 1)], scale, at: place };
}
