import type { Size } from "@ground/basics";

import type { SpaceImage } from "./image-cache";
import { WRAPPED_GRID_METRICS } from "./wrapped-grid";

export const SPACE_THEMES = {
  dark: {
    background: "#171717",
    hoverOutline: "rgb(244 244 241 / 0.72)",
    openTagBackground: "rgb(8 10 10 / 0.78)",
    openTagShadow: "rgb(0 0 0 / 0.34)",
    openTagText: "rgb(255 255 255 / 0.92)",
    scrim: "rgb(1 1 1 / 0.72)",
    tileShadow: "rgb(0 0 0 / 0.36)",
    emptyTile: "rgb(255 255 255 / 0.05)",
  },
  light: {
    background: "#f5f5f5",
    hoverOutline: "rgb(0 0 0 / 0.48)",
    openTagBackground: "rgb(255 255 255 / 0.88)",
    openTagShadow: "rgb(0 0 0 / 0.18)",
    openTagText: "rgb(0 0 0 / 0.88)",
    scrim: "rgb(245 245 245 / 0.72)",
    tileShadow: "rgb(0 0 0 / 0.2)",
    emptyTile: "rgb(38 37 30 / 0.06)",
  },
} as const;
export type SpaceTheme = keyof typeof SPACE_THEMES;
type Context = CanvasRenderingContext2D;
/** The left upper corner of a tile on the plane, and its size. */
export interface TileBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

export function roundedRectPath(context: Context, { x, y, w, h }: TileBox, radius: number): void {
  context.beginPath();
  context.roundRect(x, y, w, h, Math.min(radius, w / 2, h / 2));
}

/** Fills a box with the middle of a picture. */
export function drawCoverImage(context: Context, image: SpaceImage | OffscreenCanvas, box: TileBox): void {
  const [width, height] =
    image instanceof HTMLImageElement
      ? [image.naturalWidth, image.naturalHeight]
      : [image.width, image.height];
  const scale = Math.min(width / box.w, height / box.h);
  const [w, h] = [box.w * scale, box.h * scale];
  context.drawImage(image, (width - w) / 2, (height - h) / 2, w, h, box.x, box.y, box.w, box.h);
}

/** How far a shadow reaches on the screen, and the square that throws it. */
export const [SHADOW_EDGE, SHADOW_CORE] = [28, 64];
const sprites = new Map<SpaceTheme, OffscreenCanvas>();
/** The shadow of a square, whose corners and edges fit around every tile. */
function createTileShadowSprite(theme: SpaceTheme): OffscreenCanvas {
  const side = SHADOW_CORE + 2 * SHADOW_EDGE;
  const sprite = new OffscreenCanvas(side, side);
  const context = sprite.getContext("2d")!;
  context.shadowColor = SPACE_THEMES[theme].tileShadow;
  context.shadowBlur = 16;
  context.shadowOffsetY = 8;
  // Only the shadow: a line of the square itself would show at the tiles' edges.
  context.shadowOffsetX = side;
  context.fillRect(SHADOW_EDGE - side, SHADOW_EDGE, SHADOW_CORE, SHADOW_CORE);
  return sprite;
}
function shadowSprite(theme: SpaceTheme): OffscreenCanvas {
  let sprite = sprites.get(theme);
  if (!sprite) sprites.set(theme, (sprite = createTileShadowSprite(theme)));
  return sprite;
}

/** The parts around the tile reach so far under it, since its corners are round. */
const UNDER_TILE = 24;

export function drawTileShadowFrame(
  context: Context,
  { x, y, w, h }: TileBox,
  scale: number,
  theme: SpaceTheme,
): void {
  const sprite = shadowSprite(theme);
  const part = SHADOW_EDGE + UNDER_TILE;
  const side = 2 * SHADOW_EDGE + SHADOW_CORE;
  // Of the sprite: where a part begins and how long it is; of the plane: the same.
  const partsOf = (from: number, length: number) => {
    const [first, last] = [from + UNDER_TILE / scale, from + length - UNDER_TILE / scale];
    return [
      [0, part, from - SHADOW_EDGE / scale, part / scale],
      [part, side - 2 * part, first, Math.max(0, last - first)],
      [side - part, part, last, part / scale],
    ] as const;
  };
  const [columns, rows] = [partsOf(x, w), partsOf(y, h)];
  for (const row of rows) {
    for (const column of columns) {
      if (row === rows[1] && column === columns[1]) continue;
      const [sx, sw, dx, dw] = column;
      const [sy, sh, dy, dh] = row;
      context.drawImage(sprite, sx, sy, sw, sh, dx, dy, dw, dh);
    }
  }
}

const EMPTY_RATIOS = [0.75, 1, 1.33, 0.8, 1.5, 0.66, 1.2];
/** Where pictures will be, in the plane's own measures. */
export function drawEmptySpace(context: Context, { width, height }: Size, theme: SpaceTheme): void {
  const { cellWidth, cellGap } = WRAPPED_GRID_METRICS;
  const step = cellWidth + cellGap;
  const first = Math.floor(width / 2 - cellWidth / 2 - Math.ceil(width / 2 / step) * step);
  context.fillStyle = SPACE_THEMES[theme].emptyTile;
  for (let column = 0, x = first; x < width; column++, x += step) {
    let y = 46 + ((column * 37) % 110) - 110;
    for (let entry = 3 * column; y < height; entry++) {
      const h = Math.round(cellWidth / EMPTY_RATIOS[entry % EMPTY_RATIOS.length]!);
      roundedRectPath(context, { x, y, w: cellWidth, h }, TILE_RADIUS);
      context.fill();
      y += h + cellGap;
    }
  }
}

export const TILE_RADIUS = 6;
/** On tiles that are small on the screen nobody sees it. */
export const tileRadiusFor = (scale: number): number => (scale >= 0.45 ? TILE_RADIUS : 0);
