import type { EditorWorld } from "@document/world/core";
import { multiplyAffine } from "@document/world/geometry";
import { textLinesOf } from "@picture/text";
import { channelsOf, hexOf, luminanceOf, ratioOf } from "./colours";
import type { Finding, FlatLayer } from "./finding";
import { type Box, boxThrough, restingMatrix } from "./rest";
import type { TextLayer } from "./sheet";
import type { Picture } from "./trial";

/** What is really seen: read from pictures of a frame, so that it holds for whatever can be drawn. */

/** Letters stand out from what is behind them from this contrast on; small ones lose some at their soft edges. */
const STANDS_OUT = 2.9;
const SMALL_STANDS_OUT = 2.5;
/** The least share of a letter's place that is ink. */
const INK = 0.015;

/** Letters are lost in a ground that has their own lightness in so much of it. */
const MOST_SAME = 0.3;

const median = (values: number[]): number => values.sort((a, b) => a - b)[values.length >> 1] ?? 0;

/** Outlines and shadows bring their own ground along. */
const isOutlined = ({ components: { Cache } }: EditorWorld, { eid }: TextLayer): boolean =>
  !!Cache.strokes[eid]?.length || !!Cache.shadows[eid]?.length;

/** The place of each letter, word by word; about as wide as letters are, in the frame's units. */
function letterPlaces(world: EditorWorld, { eid, node, outer }: TextLayer): Box[][] {
  const matrix = multiplyAffine(outer, restingMatrix(world, eid));
  const words = (textLinesOf(world, eid) ?? []).flat().filter(({ chars }) => /[\p{L}\p{N}]/u.test(chars));
  return words.map(({ left, top, right, bottom }) => {
    const count = Math.max(1, Math.round((right - left) / (0.6 * node.text!.size)));
    const w = (right - left) / count;
    return Array.from({ length: count }, (_none, at) =>
      boxThrough(matrix, { x: left + at * w, y: top, w, h: bottom - top }),
    );
  });
}

/** The first byte of each pixel in a box. */
function* pixelsIn({ width, height, scale }: Picture, { x, y, w, h }: Box): Generator<number> {
  const [left, right] = [Math.max(0, Math.floor(x * scale)), Math.min(width, Math.ceil((x + w) * scale))];
  const bottom = Math.min(height, Math.ceil((y + h) * scale));
  for (let row = Math.max(0, Math.floor(y * scale)); row < bottom; row++)
    for (let column = left; column < right; column++) yield 4 * (row * width + column);
}

const lightAt = ({ data }: Picture, at: number): number =>
  luminanceOf(data[at]!, data[at + 1]!, data[at + 2]!);

/** A frame with all its texts, and without them. */
export interface Sight {
  shown: Picture;
  behind: Picture;
}

const leastContrast = ({ size }: TextLayer, { scale }: Picture): number =>
  size * scale < 30 ? SMALL_STANDS_OUT : STANDS_OUT;

/** How much of the ink of a word is gone that would be seen if nothing lay over the text, 0 to 1; of the worst one. */
export function coveredShare(world: EditorWorld, text: TextLayer, now: Sight, free: Sight): number {
  const least = leastContrast(text, now.shown);
  const isInk = ({ shown, behind }: Sight, at: number) =>
    ratioOf(lightAt(shown, at), lightAt(behind, at)) >= least;
  const words = letterPlaces(world, text).map((places) => {
    const ink = places.flatMap((place) => [...pixelsIn(free.shown, place)].filter((at) => isInk(free, at)));
    return ink.length ? ink.filter((at) => !isInk(now, at)).length / ink.length : 0;
  });
  return Math.max(0, ...words);
}

/**
 * How much of the word that is read worst can't be read, 0 to 1, from pictures with and without the text. What lies outside
 * the frame doesn't count; null where all of it does.
 */
export function unreadShare(world: EditorWorld, text: TextLayer, { shown, behind }: Sight): number | null {
  const least = leastContrast(text, shown);
  const words = letterPlaces(world, text).flatMap((places) => {
    let [inFrame, unread] = [0, 0];
    const grounds: number[] = [];
    const inks: number[] = [];
    for (const place of places) {
      let [count, ink] = [0, 0];
      for (const at of pixelsIn(shown, place)) {
        count++;
        const [letter, ground] = [lightAt(shown, at), lightAt(behind, at)];
        if (count % 3 === 0) grounds.push(ground);
        if (ratioOf(letter, ground) < least) continue;
        ink++;
        inks.push(letter);
      }
      if (!count) continue;
      inFrame++;
      if (ink < INK * count) unread++;
    }
    if (!inFrame) return [];
    const color = median(inks);
    const same = grounds.filter((ground) => ratioOf(color, ground) < SMALL_STANDS_OUT).length;
    const isLost = inks.length > 0 && same > MOST_SAME * grounds.length && !isOutlined(world, text);
    return isLost ? 1 : unread / inFrame;
  });
  return words.length ? Math.max(...words) : null;
}

/** The colour behind a text, how much of what is behind it has this colour, and how well the letters stand out from it. */
export function backdropOf(world: EditorWorld, text: TextLayer, { shown, behind }: Sight) {
  const places = letterPlaces(world, text).flat();
  const pixels = places
    .flatMap((place) => [...pixelsIn(behind, place)])
    .filter((_at, index) => index % 3 === 0);
  const color = [0, 1, 2].map((channel) => median(pixels.map((at) => behind.data[at + channel]!)));
  const isSame = (at: number) =>
    [0, 1, 2].every((channel) => Math.abs(behind.data[at + channel]! - color[channel]!) < 20);
  const ratios = pixels.map((at) => ratioOf(lightAt(shown, at), lightAt(behind, at))).sort((a, b) => b - a);
  return {
    color: hexOf(color),
    evenness: pixels.filter(isSame).length / Math.max(1, pixels.length),
    ratio: ratios[Math.floor(ratios.length * INK)] ?? 1,
  };
}

/** How much of a box a colour can be read on, 0 to 1: well, or at least if it is large. */
export function readableShare(box: Box, behind: Picture, color: string, least = 4.5): number {
  const light = luminanceOf(...channelsOf(color));
  const pixels = [...pixelsIn(behind, box)].filter((_at, index) => index % 7 === 0);
  return (
    pixels.filter((at) => ratioOf(light, lightAt(behind, at)) >= least).length / Math.max(1, pixels.length)
  );
}

/** A line along an edge of a box. */
export interface Line {
  isUpright: boolean;
  at: number;
  from: number;
  to: number;
}

/** Whether an edge is seen while a layer stands still. */
export type EdgeCheck = (layer: FlatLayer, line: Line) => Promise<boolean>;

/** Colours on both sides of an edge differ by this much of a channel at least. */
const EDGE = 10;

/** Whether there is an edge to be seen along a line, or at most a unit beside it. */
export function isEdgeSeen(picture: Picture, { isUpright, at, from, to }: Line): boolean {
  const { data, width, height, scale } = picture;
  const away = 1 + Math.max(1, 1.5 / scale);
  const pixel = (across: number, along: number): number | null => {
    const [x, y] = (isUpright ? [across, along] : [along, across]).map((one) => Math.floor(one * scale)) as [
      number,
      number,
    ];
    return x < 0 || y < 0 || x >= width || y >= height ? null : 4 * (y * width + x);
  };
  const steps = Math.max(4, Math.min(60, Math.round(((to - from) * scale) / 3)));
  let seen = 0;
  for (let step = 0; step < steps; step++) {
    const along = from + ((step + 0.5) * (to - from)) / steps;
    const [before, after] = [pixel(at - away, along), pixel(at + away, along)];
    if (before === null || after === null) continue;
    if ([0, 1, 2].some((channel) => Math.abs(data[before + channel]! - data[after + channel]!) > EDGE))
      seen++;
  }
  return seen >= 0.3 * steps;
}

/** How much of a box looks different without a layer, 0 to 1. */
export function changedShare(picture: Picture, without: Picture, box: Box): number {
  let [count, changed] = [0, 0];
  for (const at of pixelsIn(picture, box)) {
    count++;
    if ([0, 1, 2].some((channel) => Math.abs(picture.data[at + channel]! - without.data[at + channel]!) > 3))
      changed++;
  }
  return changed / Math.max(1, count);
}

/** Something wrong that stands or falls with an edge. */
export interface EdgeFinding {
  finding: Finding;
  /** Absent where it holds in any case. */
  edge?: { layer: FlatLayer; line: Line };
}

export async function keepSeen(found: readonly EdgeFinding[], isSeen: EdgeCheck): Promise<Finding[]> {
  const kept: Finding[] = [];
  for (const { finding, edge } of found)
    if (!edge || (await isSeen(edge.layer, edge.line))) kept.push(finding);
  return kept;
}
