import type { TemplateParams } from "@document/world/templates";
import type { Box, Random } from "@ground/basics";
import { clamp } from "@ground/basics";
import { getAspectRatioParam } from "../../draw/params";
import { keyedRandom } from "../../draw/random";
import type { Scrapbook } from "./family";

/** Lengths of this family are given for frames whose shorter side has as many pixels. */
const SCRAPBOOK_REFERENCE_SIZE = 1080;
export const scrapbookScale = (width: number, height: number) =>
  Math.min(width, height) / SCRAPBOOK_REFERENCE_SIZE;

/** The shares at which a side is cut; one cut in two may lie off its middle. */
const splitFractions = (parts: number, seam: number | null) =>
  parts === 2 && seam !== null
    ? [0, clamp(seam / 100, 0.05, 0.95), 1]
    : Array.from({ length: parts + 1 }, (_, part) => part / parts);

/** The largest size of an aspect in a cell. */
function fitAspectRect(cell: { width: number; height: number }, aspect: number) {
  const width = Math.max(0, Math.min(cell.width, cell.height * aspect));
  return { width, height: width / aspect };
}

/** Where the pieces of a frame lie, and the area that they share. */
export function scrapbookLayout(book: Scrapbook, params: TemplateParams, width: number, height: number) {
  const { kind, grid, isBoard } = book;
  const { cols, rows } = grid;
  const margin = (percent: number) => clamp(percent / 100, 0, 0.45);
  const [left, top] = [margin(book.marginLeft) * width, margin(book.marginTop) * height];
  const inner: Box = {
    x: left,
    y: top,
    width: width - left - margin(book.marginRight) * width,
    height: height - top - margin(book.marginBottom) * height,
  };
  const gap = Math.max(0, book.gap) * scrapbookScale(width, height);
  const aspect = isBoard ? getAspectRatioParam(params) : null;
  const boxes: Box[] = [];
  if (aspect) {
    // Cards of one shape stand together in the middle.
    const cell = {
      width: (inner.width - (cols - 1) * gap) / cols,
      height: (inner.height - (rows - 1) * gap) / rows,
    };
    const { width: cardWidth, height: cardHeight } = fitAspectRect(cell, aspect);
    const x = inner.x + (inner.width - cols * cardWidth - (cols - 1) * gap) / 2;
    const y = inner.y + (inner.height - rows * cardHeight - (rows - 1) * gap) / 2;
    for (let row = 0; row < rows; row++) {
      for (let col = 0; col < cols; col++) {
        const [cardX, cardY] = [x + col * (cardWidth + gap), y + row * (cardHeight + gap)];
        boxes.push({ x: cardX, y: cardY, width: cardWidth, height: cardHeight });
      }
    }
  } else {
    const columns = splitFractions(cols, kind === "columns" ? book.seam : null);
    const lines = splitFractions(rows, kind === "columns" || kind === "grid" ? null : book.seam);
    for (let row = 0; row < rows; row++) {
      for (let col = 0; col < cols; col++) {
        const x0 = inner.x + columns[col] * inner.width + (col ? gap / 2 : 0);
        const x1 = inner.x + columns[col + 1] * inner.width - (col < cols - 1 ? gap / 2 : 0);
        const y0 = inner.y + lines[row] * inner.height + (row ? gap / 2 : 0);
        const y1 = inner.y + lines[row + 1] * inner.height - (row < rows - 1 ? gap / 2 : 0);
        boxes.push({ x: x0, y: y0, width: Math.max(0, x1 - x0), height: Math.max(0, y1 - y0) });
      }
    }
  }
  return { inner, boxes };
}

/** A point of a torn edge: its place along the side, and how far it lies off it. */
export interface TornPoint {
  along: number;
  off: number;
}

const SIDES = ["top", "right", "bottom", "left"] as const;
export type TornEdges = Record<(typeof SIDES)[number], TornPoint[] | null>;

const SCRAPBOOK_TEAR_SEGMENT = 12;
/** Far more than the longest side of a frame has. */
const MAX_POINTS = 4000;

/** The points of one torn side between two places along it. */
function tornEdgePoints(random: Random, most: number, segment: number, from: number, to: number) {
  const points: TornPoint[] = [];
  const add = (along: number) => points.push({ along, off: (2 * random() - 1) * most });
  for (let along = from; along < to && points.length < MAX_POINTS; along += segment) add(along);
  add(to);
  return points;
}

/** The sides of a piece that face another one are torn, each in its own way; the others are cut. */
export function regionTornEdges(
  { grid, torn, seed }: Scrapbook,
  piece: number,
  { x, y, width, height }: Box,
  scale: number,
): TornEdges {
  const col = piece % grid.cols;
  const row = Math.floor(piece / grid.cols);
  const isInner = { top: row > 0, right: col < grid.cols - 1, bottom: row < grid.rows - 1, left: col > 0 };
  const most = Math.max(0, torn) * scale;
  const segment = Math.max(1, SCRAPBOOK_TEAR_SEGMENT * scale);
  const edges: TornEdges = { top: null, right: null, bottom: null, left: null };
  for (const side of SIDES) {
    if (!isInner[side]) continue;
    const isLying = side === "top" || side === "bottom";
    const from = isLying ? x : y;
    const to = from + (isLying ? width : height);
    const random = keyedRandom(seed, 0, `tornEdge:${side}`, piece);
    edges[side] = tornEdgePoints(random, most, segment, from, to);
  }
  return edges;
}
