/*
 * Scatters cards over an endless field and returns those a moving camera sees at one moment. The
 * field has three layers of square cells with one card in each; random numbers made from the cell,
 * layer and seed fix its nearness and place, so nothing is kept between frames. Nearness then
 * decides size, fading and how far a card moves with the camera.
 */
import { fadeColorAt } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { getAspectRatioParam } from "../../draw/params";
import { createMulberry32, hashNoise2 } from "../../draw/random";
import { followWaypoints, GRID_DEFAULT_PATH, readWaypoints } from "../../draw/waypoints";
import { readParallax } from "./family";

/** Cards of one layer keep apart; those of the next pass before them. */
const LAYERS = 3;
/** Far above what the controls lead to: a stored number must not be able to stop the page. */
const MAX_SIZE = 3000;
const MAX_CELLS = 40;

/** The cells of a field, one card in each, that reach into a stretch of it. */
function cellsBetween(from: number, to: number, cell: number): number[] {
  // One cell more at either end, because cards lie off the middle of their cells. From -250 to 250
  // with cells of 100 this gives -4 to 4.
  const first = Math.floor(from / cell) - 1;
  const count = clamp(Math.ceil(to / cell) - first + 2, 0, MAX_CELLS);
  return Array.from({ length: count }, (_, index) => first + index);
}

/** Neighbours show different pictures, and each picture comes near somewhere. */
function pictureAt(column: number, row: number, layer: number, count: number): number {
  // With 9 pictures a step to the side moves on by 1, a row by 3 and a layer by 3.
  const step = column + row * Math.max(1, Math.round(0.38 * count)) + layer * Math.round(count / LAYERS);
  // Columns and rows can be negative, and so can the remainder: -1 of 9 has to become 8.
  return ((step % count) + count) % count;
}

export const drawParallax01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const parallax = readParallax(params);
  const { seconds } = parallax;
  const size = (value: number) => clamp(value, 1, MAX_SIZE);
  const [least, most] = [size(parallax.minSize), size(parallax.maxSize)].sort((a, b) => a - b);
  const depth = clamp(parallax.depth, 0, 100) / 100;
  const fade = clamp(parallax.fade, 0, 100) / 100;
  const ratio = getAspectRatioParam(params);
  const aspects = slots.map((slot) => slot && (ratio ?? slot.width / slot.height));
  // The narrowest picture makes the highest card. Rows are searched this far outside the frame, so
  // that a tall card does not vanish while part of it still shows.
  const tallest = most / Math.max(0.05, Math.min(...aspects.map((aspect) => aspect ?? 1)));

  const camera = followWaypoints(
    readWaypoints(params, GRID_DEFAULT_PATH),
    { time, duration: seconds, delay: Math.max(0, parallax.delay) },
    parallax.bezier,
  );
  const travel = Math.max(0.1, parallax.travel / 100);
  // Waypoint 3 is the middle of the field. At column 5 with a travel of 300 percent the camera is
  // 2 * 0.2 * 3 = 1.2 frame widths to the right.
  const x = (camera.c - 3) * 0.2 * width * travel;
  const y = (camera.r - 3) * 0.2 * height * travel;
  /** How far a card of a nearness from 0 to 1 moves with the camera. */
  const followOf = (near: number) => 1 - depth * (1 - near);

  const perLayer = (0.8 * clamp(parallax.density, 1, 60)) / LAYERS;
  // Sized so that a frame holds perLayer cells. A density of 8 gives about 2.13, which in a frame
  // of 1080 by 1350 makes cells of about 827 pixels.
  const cell = Math.sqrt((width * height) / perLayer);
  const seed = Math.round(parallax.seed);

  const placed: { card: Card; near: number }[] = [];
  for (let layer = 0; layer < LAYERS; layer++) {
    // The far and the near end of the layer. With a depth of 60 the first layer follows the camera
    // by 0.4 to 0.6. Which end reaches further depends on the sign of the camera position, hence
    // the minimum and maximum below.
    const follows = [followOf(layer / LAYERS), followOf((layer + 1) / LAYERS)];
    const reach = (at: number, half: number) =>
      [
        Math.min(...follows.map((follow) => at * follow)) - half,
        Math.max(...follows.map((follow) => at * follow)) + half,
      ] as const;
    const columns = cellsBetween(...reach(x, (width + most) / 2), cell);
    const rows = cellsBetween(...reach(y, (height + tallest) / 2), cell);
    for (const row of rows) {
      for (const column of columns) {
        // The seed depends on the cell and not on the time, so a card is the same in each frame.
        // The order of the calls matters as well: nearness first, then x, then y.
        const random = createMulberry32(hashNoise2(column + 1000 * layer, row + 1000 * seed) * 2 ** 31);
        const near = (layer + random()) / LAYERS;
        const slot = pictureAt(column, row, layer, slots.length);
        const aspect = aspects[slot];
        if (!aspect) continue;
        const cardWidth = least + (most - least) * near;
        const cardHeight = cardWidth / aspect;
        // The larger the card, the less it strays, so that it stays in its cell: one of 238 in a
        // cell of 827 may move 294.5 either way. Cards that nearly fill their cell still get 0.3
        // of it, or they would line up.
        const off = (room: number) => (random() - 0.5) * Math.max(0.3 * cell, cell - room);
        const follow = followOf(near);
        // Odd rows lie half a cell to the side, like bricks. Without the absolute value, negative
        // odd rows would shift the other way.
        const shift = (Math.abs(row) % 2) / 2;
        const cx = width / 2 + (column + shift) * cell + off(cardWidth) - x * follow;
        const cy = height / 2 + (row + layer / LAYERS) * cell + off(cardHeight) - y * follow;
        const isSeen =
          Math.abs(cx - width / 2) < (width + cardWidth) / 2 &&
          Math.abs(cy - height / 2) < (height + cardHeight) / 2;
        if (!isSeen) continue;
        const amount = fade * (1 - near);
        const color = fadeColorAt(params.fadeGradient, parallax.fadeBg, cx, cy, width, height);
        const card: Card = {
          slot,
          cx,
          cy,
          width: cardWidth,
          height: cardHeight,
          cornerRadius: Math.min(Math.max(0, parallax.cornerRadius), cardWidth / 2, cardHeight / 2),
          shadow: parallax.shadow,
          fade: amount > 0 ? { amount, color } : undefined,
        };
        placed.push({ card, near });
      }
    }
  }
  // Far cards come first, so that near ones cover them when painted in this order.
  return placed.sort((a, b) => a.near - b.near).map(({ card }) => card);
};
