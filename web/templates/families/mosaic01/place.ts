/*
 * Computes the tiles of one moment from the parameters and the time alone, without state between
 * frames. The settings give a grid that fills the frame; the time gives how far it is assembled,
 * and that one number drives opacity, scatter and scale together.
 */
import { clamp, clampRound, positiveModulo } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { readMosaic } from "./family";

/** Far above what the control offers: a stored number must not be able to stop the page. */
const MAX_COLUMNS = 100;
const MAX_ROWS = 200;
const MAX_TURN = 0.8;

/** From -1 to 1, the same on every device and in every loop. */
function noise(key: number): number {
  const value = Math.sin((key + 1) * 12.9898) * 43758.5453;
  return (value - Math.floor(value)) * 2 - 1;
}

export const drawMosaic01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const mosaic = readMosaic(params);
  const { duration } = mosaic;
  const gap = Math.max(0, mosaic.gap);
  const columns = clampRound(mosaic.cols, 1, MAX_COLUMNS);
  const tileWidth = (width - (columns + 1) * gap) / columns;
  // The rows follow from the columns, as many as keep the tiles nearly square; their height then
  // stretches to fill the frame exactly.
  const rows = clampRound((height - gap) / Math.max(1, tileWidth + gap), 1, MAX_ROWS);
  const tileHeight = (height - (rows + 1) * gap) / rows;
  // Written as a negation so that NaN ends here too.
  if (!(tileWidth > 0 && tileHeight > 0)) return [];

  const hold = clamp(mosaic.hold / 100, 0, 0.8);
  // A hold of 30 splits the loop into 0.35 in, 0.3 at rest and 0.35 out. The limit of 0.8 on the
  // hold keeps this at 0.1 or more, so it can be divided by.
  const move = (1 - hold) / 2;
  const progress = positiveModulo(time / duration, 1);
  // Away again is the way in, backwards.
  const way = progress < move ? progress / move : 1 - Math.max(0, progress - move - hold) / move;
  const assembled = evaluateEasing(way, mosaic.bezier);
  const opacity = clamp(1.5 * assembled, 0, 1);
  if (opacity < 0.01) return [];

  const scatter = clamp(mosaic.scatter / 100, 0, 1) * (1 - assembled);
  const distance = Math.max(width, height) * 0.6 * scatter;
  const scale = 0.3 + 0.7 * assembled;
  // Else each column would be one picture.
  const further = columns % slots.length ? 0 : 1;
  const cards: Card[] = [];
  for (let tile = 0; tile < rows * columns; tile++) {
    const [row, column] = [Math.floor(tile / columns), tile % columns];
    // With 4 columns and 4 pictures the second row starts at picture 1 instead of 0.
    const slot = (tile + row * further) % slots.length;
    if (!slots[slot]) continue;
    // Three consecutive keys per tile give x, y and rotation noise of their own.
    cards.push({
      slot,
      cx: gap + column * (tileWidth + gap) + tileWidth / 2 + noise(3 * tile) * distance,
      cy: gap + row * (tileHeight + gap) + tileHeight / 2 + noise(3 * tile + 1) * distance,
      width: tileWidth * scale,
      height: tileHeight * scale,
      rotation: noise(3 * tile + 2) * MAX_TURN * scatter,
      cornerRadius: mosaic.cornerRadius,
      opacity,
    });
  }
  return cards;
};
