/*
 * Draws the picture as square tiles and lays boxes and small texts over them. For a frame,
 * renderMosaic has the tiles laid and measured, blends their colours with those of the last frame,
 * gives each its paint and row shift, and then draws tiles, boxes and texts in that order. The
 * state map carries two things from frame to frame: the table of sums, kept for its memory, and
 * the tile colours, kept for the blending. Random choices are hashes of a tile's column, row and a
 * seed, so nothing random has to be remembered.
 */
import { choice, color, number, shownWhile, toggle, whileIs } from "../registry/params";
import { colorLuma, formatRgb, hexDigits, mixColor, parseColor, type Rgb } from "./kit/colour";
import type { AnalysisGrid, LayerBox } from "./kit/field";
import { monoFont } from "./kit/font";
import { drawnLook, type LookStage } from "./kit/look";
import { hash2 } from "./kit/random";

const BASE = {
  mTiling: "Uniform",
  mCell: 26,
  mMin: 6,
  mDetail: 0.1,
  mGap: 0,
  mShape: "Square",
  mColor: "Source average",
  mLevels: 4,
  mGlitch: 0,
  mBoxes: 0.04,
  mNumDensity: 0.4,
  mNumWhere: "Random tiles",
  mNumType: "Random numbers",
  mDigits: 2,
  mNumSize: 0.5,
  mNumVar: 0.5,
  mNumJitter: 0.3,
  mNumAlign: "Corner",
  mNumColor: "Auto contrast",
  mNumAlpha: 0.9,
  mNumBlend: "Normal",
  mShuffle: 0.25,
  mSeed: 1,
  fg: "#ece7da",
  fg2: "#7f8cff",
  bg: "#0e0e10",
  paper: true,
};

/**
 * Without "as const" the values widen to string, number and boolean, so the compiler does not
 * catch a misspelled option name in the comparisons below.
 */
type Params = typeof BASE;

/**
 * The keys are also the options of the mNumBlend setting, so an entry added here shows up in that
 * list.
 */
const BLENDS: Readonly<Record<string, GlobalCompositeOperation>> = {
  Normal: "source-over",
  Difference: "difference",
  Screen: "screen",
  Multiply: "multiply",
  Overlay: "overlay",
};

/** Of the pixels in a rectangle: the mean colour, the mean signal and how much the signal varies. */
interface Measure {
  /**
   * Weighted by opacity, on a scale of 0 to 255.
   */
  color: Rgb;
  value: number;
  /**
   * The standard deviation. A tile half at 0 and half at 1 has 0.5, the most that a signal from 0
   * to 1 can reach.
   */
  deviation: number;
}

interface Tile extends Measure {
  /**
   * In pixels from the layer's corner, often with a fraction.
   */
  x: number;
  y: number;
  size: number;
  /** Its place for a layer of 1080 pixels: random choices stay the same at every zoom. */
  column: number;
  row: number;
}

/** A tile as it is drawn in one frame. */
interface DrawnTile extends Tile {
  /**
   * What mColor makes of the measured colour. Texts take their contrast from this and not from the
   * source.
   */
  paint: Rgb;
  /** How far its row is shifted. */
  shift: number;
}

/** Sums from the corner to each pixel, from which the mean of any rectangle follows at once. */
function tileMeasure(
  { width, height, rgba, signal }: AnalysisGrid,
  box: LayerBox,
  state: Map<string, unknown>,
) {
  // Side by side for each pixel: red, green and blue times opacity, opacity, the signal and its
  // square.
  const SUMS = 6;
  // One more column and row than the grid has stand for the empty sums before the first pixel, so
  // rectangles at the edge need no case of their own.
  const stride = (width + 1) * SUMS;
  const length = stride * (height + 1);
  let sums = state.get("sums") as Float64Array | undefined;
  // The table is kept while its length fits, which saves a large allocation per frame. It needs 64
  // bits: a byte channel times a byte opacity reaches 65025, and 32-bit floats would lose whole
  // numbers after some 260 such pixels.
  if (sums?.length !== length) state.set("sums", (sums = new Float64Array(length)));
  const table = sums;
  for (let row = 0, pixel = 0; row < height; row++) {
    // These run along one row. Adding the cell above gives the sum of everything up and to the
    // left.
    let [red, green, blue, alpha, value, square] = [0, 0, 0, 0, 0, 0];
    let at = (row + 1) * stride + SUMS;
    for (let column = 0; column < width; column++, pixel++, at += SUMS) {
      const opacity = rgba[4 * pixel + 3];
      red += rgba[4 * pixel] * opacity;
      green += rgba[4 * pixel + 1] * opacity;
      blue += rgba[4 * pixel + 2] * opacity;
      alpha += opacity;
      value += signal[pixel];
      square += signal[pixel] ** 2;
      table[at] = table[at - stride] + red;
      table[at + 1] = table[at + 1 - stride] + green;
      table[at + 2] = table[at + 2 - stride] + blue;
      table[at + 3] = table[at + 3 - stride] + alpha;
      table[at + 4] = table[at + 4 - stride] + value;
      table[at + 5] = table[at + 5 - stride] + square;
    }
  }
  // Grid pixels per layer pixel. With a grid 270 wide for a layer of 1080, a tile of 26 at x = 26
  // covers 6.5 to 13 and so reads columns 6 to 12.
  const [byX, byY] = [width / box.width, height / box.height];
  return (x: number, y: number, size: number): Measure => {
    // The four limits keep the rectangle within the grid and at least one pixel wide and high. A
    // tile finer than the grid still reads a pixel, one that hangs over the edge reads what lies
    // inside, and the count below is never 0.
    const left = Math.min(width - 1, Math.max(0, Math.floor(x * byX)));
    const top = Math.min(height - 1, Math.max(0, Math.floor(y * byY)));
    const right = Math.min(width, Math.max(left + 1, Math.ceil((x + size) * byX)));
    const bottom = Math.min(height, Math.max(top + 1, Math.ceil((y + size) * byY)));
    const corner = (column: number, row: number) => row * stride + column * SUMS;
    // Bottom right less the part to the left and the part above. The top left corner went off
    // twice, so it is added once.
    const sumOf = (sum: number) =>
      table[corner(right, bottom) + sum] -
      table[corner(left, bottom) + sum] -
      table[corner(right, top) + sum] +
      table[corner(left, top) + sum];
    const count = (right - left) * (bottom - top);
    // What is transparent has no colour: it would darken the tiles along the layer's edge.
    const alpha = Math.max(1, sumOf(3));
    // Unlike the colour, the signal is a plain mean over all pixels, transparent ones included.
    const value = sumOf(4) / count;
    // The variance is the mean square less the squared mean. On a flat tile rounding can bring it
    // just below 0, and the root would be NaN, which fails the comparison in layTiles and would
    // split the tile for no reason. A wholly transparent tile comes out black.
    return {
      color: [sumOf(0) / alpha, sumOf(1) / alpha, sumOf(2) / alpha],
      value,
      deviation: Math.sqrt(Math.max(0, sumOf(5) / count - value ** 2)),
    };
  };
}

/**
 * A bound for the recursion. In the ranges offered below a cell is at most 100 times the smallest
 * tile, so the smallest size ends the splitting first.
 */
const MOST_SPLITS = 9;

function layTiles(
  { grid, state, params, unit, width, height, ...rest }: LookStage<Params>,
  cell: number,
): Tile[] {
  const measure = tileMeasure(grid, { ...rest, width, height, unit }, state);
  const smallest = Math.max(2, params.mMin * unit);
  const tiles: Tile[] = [];
  // Either keeps a square as one tile or goes on with its quarters, left to right and top to
  // bottom. That order becomes the number shown as "Tile index".
  const lay = (x: number, y: number, size: number, splits: number) => {
    const tile = measure(x, y, size);
    const half = size / 2;
    // The half is compared, so no split goes below the smallest size. With a cell of 120 and a
    // minimum of 6 the sides run 120, 60, 30, 15, 7.5 and stop there, because 3.75 would be too
    // small.
    if (splits === 0 || half < smallest || tile.deviation <= params.mDetail) {
      tiles.push({ ...tile, x, y, size, column: Math.round(x / unit), row: Math.round(y / unit) });
      return;
    }
    for (const [right, down] of [
      [0, 0],
      [half, 0],
      [0, half],
      [half, half],
    ])
      lay(x + right, y + down, half, splits - 1);
  };
  const splits = params.mTiling === "Adaptive" ? MOST_SPLITS : 0;
  // The last column and row may reach beyond the layer; they are not cut to fit.
  for (let y = 0; y < height; y += cell) for (let x = 0; x < width; x += cell) lay(x, y, cell, splits);
  return tiles;
}

/** A moving picture's tiles change colour gently. Each keeps its colour under its place and size. */
function smoothColors(tiles: Tile[], state: Map<string, unknown>, smoothing: number): void {
  const before = state.get("colors") as Map<string, Rgb> | undefined;
  const now = new Map<string, Rgb>();
  for (const tile of tiles) {
    // The size belongs to the key so that a quarter does not take over the colour of the larger
    // tile that had the same corner.
    const key = `${Math.round(tile.x)},${Math.round(tile.y)},${Math.round(tile.size)}`;
    const last = smoothing > 0 && before?.get(key);
    // The blended colour is what gets stored, so older frames fade out step by step. It changes
    // the tile itself and has to happen before the paint is chosen.
    if (last) tile.color = mixColor(tile.color, last, smoothing);
    now.set(key, tile.color);
  }
  // A new map each time forgets the places that no longer have a tile.
  state.set("colors", now);
}

/**
 * Parses the three colours once and returns the function that is called for each tile.
 */
function tileColors({ mColor, mLevels, fg, fg2, bg }: Params): (tile: Tile) => Rgb {
  const [ink, accent, paper] = [fg, fg2, bg].map(parseColor);
  // At least 1, or a single level would divide by 0.
  const steps = Math.max(1, mLevels - 1);
  // Four levels make 3 steps: 100 is 1.18 steps, rounds to 1 and becomes 85.
  const posterised = (part: number) => (Math.round((part / 255) * steps) / steps) * 255;
  return ({ color: [red, green, blue], value }) => {
    if (mColor === "Posterised") return [posterised(red), posterised(green), posterised(blue)];
    if (mColor === "Signal grey") return [value * 255, value * 255, value * 255];
    if (mColor === "Ramp to accent") return mixColor(ink, accent, value);
    if (mColor === "1-bit") return value > 0.5 ? ink : paper;
    return [red, green, blue];
  };
}

function textOf({ params, scale }: LookStage<Params>, seed: number, tile: DrawnTile, index: number): string {
  // A signal of 0.5 gives 128, shown as "128" or as "10000000". The padding keeps the texts
  // equally long.
  const level = Math.round(tile.value * 255);
  switch (params.mNumType) {
    case "Signal value":
      return String(level).padStart(3, "0");
    case "Hex colour":
      return hexDigits(tile.paint);
    case "Binary":
      return level.toString(2).padStart(8, "0");
    case "Tile index":
      return String(index);
    case "Coordinates":
      return `${Math.round(tile.x / scale)},${Math.round(tile.y / scale)}`;
    default: {
      const digits = Math.max(1, Math.round(params.mDigits));
      const share = hash2(tile.column + seed, tile.row + 5);
      // With 2 digits a share of 0.537 shows "53" and one of 0.04 shows "04".
      return String(Math.floor(share * 10 ** digits)).padStart(digits, "0");
    }
  }
}

/** On whole pixels: half covered ones would show seams between tiles, or gaps of all widths. */
function drawSquare(
  { ctx, left, top }: LookStage<Params>,
  { x, y, size, shift }: DrawnTile,
  gap: number,
): void {
  // Any gap above 0 takes at least one whole pixel, or thin gaps would vanish in the rounding.
  const between = gap > 0 ? Math.max(1, Math.round(gap)) : 0;
  // An odd gap is split unevenly: of 3 pixels, 1 lies before the tile and 2 after it.
  const before = Math.floor(between / 2);
  // Rounds where the pixel lies on the canvas, since the layer's own corner may have a fraction,
  // and returns to layer coordinates.
  const onPixel = (place: number, origin: number) => Math.round(place + origin) - origin;
  const [fromX, fromY] = [onPixel(x + shift, left), onPixel(y, top)];
  // The far edge is rounded, not the size, so it meets the start of the next tile. Tiles of 10.4
  // from 0 have edges at 0, 10 and 21 and are 10 and 11 wide.
  const across = onPixel(x + shift + size, left) - fromX - between;
  const down = onPixel(y + size, top) - fromY - between;
  ctx.fillRect(fromX + before, fromY + before, Math.max(1, across), Math.max(1, down));
}

function drawTile(stage: LookStage<Params>, tile: DrawnTile): void {
  const { ctx, params, unit } = stage;
  const gap = params.mGap * unit;
  ctx.fillStyle = formatRgb(tile.paint);
  if (params.mShape === "Square") {
    drawSquare(stage, tile, gap);
    return;
  }
  const [x, y] = [tile.x + gap / 2 + tile.shift, tile.y + gap / 2];
  // Stays above 0 when the gap is wider than the tile, because arc throws on a negative radius.
  const size = Math.max(0.5, tile.size - gap);
  ctx.beginPath();
  if (params.mShape === "Dot") ctx.arc(x + size / 2, y + size / 2, size / 2, 0, 2 * Math.PI);
  else ctx.roundRect(x, y, size, size, 0.22 * size);
  ctx.fill();
}

function drawBoxes(
  { ctx, params, unit }: LookStage<Params>,
  tiles: readonly DrawnTile[],
  seed: number,
): void {
  ctx.strokeStyle = params.fg2;
  ctx.lineWidth = 1.5 * unit;
  ctx.globalAlpha = 0.95;
  for (const { x, y, size, shift, column, row } of tiles) {
    // The box follows the full tile, gap included, and moves with its row.
    if (hash2(column + 3 * seed, row + 91) < params.mBoxes) ctx.strokeRect(x + shift, y, size, size);
  }
}

/** How likely a tile has a text. */
function textChance({ mNumDensity, mNumWhere }: Params, { value, deviation }: Tile): number {
  // A signal of 0.5 leaves the density as it is. At a density of 0.4, a tile of 0.9 gets 0.72.
  if (mNumWhere === "Bright tiles") return mNumDensity * 2 * value;
  if (mNumWhere === "Dark tiles") return mNumDensity * 2 * (1 - value);
  // A deviation of 0.125 leaves the density as it is, and from 0.375 on it is tripled.
  return mNumWhere === "Detailed tiles" ? mNumDensity * Math.min(3, 8 * deviation) : mNumDensity;
}

function textColors({ mNumColor, fg, fg2, bg }: Params): (tile: Rgb) => string {
  // Ink may be lighter or darker than paper, so the two are sorted before auto contrast picks one.
  const isInkLight = colorLuma(parseColor(fg)) > colorLuma(parseColor(bg));
  const [light, dark] = isInkLight ? [fg, bg] : [bg, fg];
  return (tile) => {
    if (mNumColor === "Ink") return fg;
    if (mNumColor === "Accent") return fg2;
    if (mNumColor === "Inverted tile") return formatRgb([255 - tile[0], 255 - tile[1], 255 - tile[2]]);
    return colorLuma(tile) > 0.55 ? dark : light;
  };
}

/**
 * Comes last in a frame: the opacity and blend mode set here are not put back and would apply to
 * whatever was drawn next.
 */
function drawTexts(stage: LookStage<Params>, tiles: readonly DrawnTile[], seed: number): void {
  const { ctx, params, unit } = stage;
  const isCentred = params.mNumAlign === "Centre";
  const colorOn = textColors(params);
  ctx.globalAlpha = params.mNumAlpha;
  ctx.globalCompositeOperation = BLENDS[params.mNumBlend];
  ctx.textAlign = isCentred ? "center" : "left";
  ctx.textBaseline = isCentred ? "middle" : "top";
  for (const [index, tile] of tiles.entries()) {
    const { x, y, size, column, row, shift } = tile;
    // The size takes part, so a tile that splits or merges draws anew. Dividing by the unit keeps
    // the result the same at every zoom.
    const draw = hash2(7 * column + seed, 13 * row + Math.round(size / unit));
    if (draw >= textChance(params, tile)) continue;
    // At full variety the factor lies between 0.15 and 1.85, so a text never shrinks to nothing.
    const variety = 1 + params.mNumVar * (2 * hash2(row + seed, column + 11) - 1) * 0.85;
    // Doubled because the hash less 0.5 reaches half at most: a jitter of 1 moves a text by up to
    // one tile size each way.
    const scatter = size * params.mNumJitter * 2;
    const anchor = size * (isCentred ? 0.5 : 0.1);
    ctx.fillStyle = colorOn(tile.paint);
    ctx.font = monoFont(500, Math.max(4, size * params.mNumSize * variety));
    ctx.fillText(
      textOf(stage, seed, tile, index),
      x + anchor + (hash2(column + 3, row + seed) - 0.5) * scatter + shift,
      y + anchor + (hash2(row + 17, column + seed) - 0.5) * scatter,
    );
  }
}

function renderMosaic(stage: LookStage<Params>): void {
  const { params, unit, width, seconds, animated, state } = stage;
  const cell = Math.max(3, params.mCell * unit);
  const tiles = layTiles(stage, cell);
  smoothColors(tiles, state, animated ? params.temporal : 0);
  // Times and places are sums of fractions, which may fall a little short.
  const epoch = params.mShuffle > 0 ? Math.floor(seconds / params.mShuffle + 1e-6) : 0;
  // A new epoch changes boxes, glitched rows and texts together, while the tile colours stay. With
  // 0.25 s per shuffle, second 0.5 is epoch 2, and seed 1 gives 131 + 1954 = 2085.
  const seed = params.mSeed * 131 + epoch * 977;
  // One hash decides whether a row moves, another how far: at most 9% of the width to either side.
  const shiftOf = (line: number) =>
    hash2(line + 7, seed + 3) < params.mGlitch ? (hash2(line, seed) - 0.5) * width * 0.18 : 0;
  const paintOf = tileColors(params);
  // The row is counted in whole cells, so the small tiles of a split cell move together.
  const drawn = tiles.map(
    (tile): DrawnTile => ({
      ...tile,
      paint: paintOf(tile),
      shift: shiftOf(Math.floor(tile.y / cell + 1e-6)),
    }),
  );
  // All tiles come before the first box or text, or later tiles would cover what reaches beyond
  // its own.
  for (const tile of drawn) drawTile(stage, tile);
  drawBoxes(stage, drawn, seed);
  drawTexts(stage, drawn, seed);
}

const isAdaptive = whileIs("mTiling", "Adaptive");

export const mosaic = drawnLook({
  key: "mosaic",
  label: "Mosaic",
  description:
    "The picture as tiles — a grid or an adaptive quadtree — with numbers, boxes and row glitches over them",
  base: BASE,
  draw: renderMosaic,
  // Time enters through the epoch alone, and that stays 0 without a reshuffle.
  readsTime: ({ mShuffle }) => Number(mShuffle) > 0,
  params: [
    choice("mTiling", "Tiling", ["Uniform", "Adaptive"]),
    number("mCell", "Tile size", [4, 200]),
    number("mMin", "Min tile", [2, 40], null, isAdaptive),
    number("mDetail", "Split at", [0.01, 0.4], null, { step: 0.005, ...isAdaptive }),
    number("mGap", "Tile gap", [0, 8], null, { step: 0.25 }),
    choice("mShape", "Tile shape", ["Square", "Rounded", "Dot"]),
    choice("mColor", "Tile color", [
      "Source average",
      "Posterised",
      "Signal grey",
      "Ramp to accent",
      "1-bit",
    ]),
    number("mLevels", "Levels", [2, 8], null, { step: 1, ...whileIs("mColor", "Posterised") }),
    number("mGlitch", "Row glitch", [0, 0.6]),
    number("mBoxes", "Boxes", [0, 0.3], null, { step: 0.005 }),
    number("mNumDensity", "Numbers", [0, 1]),
    ...shownWhile(
      ({ mNumDensity }) => Number(mNumDensity) > 0,
      [
        choice("mNumWhere", "Place on", ["Random tiles", "Bright tiles", "Dark tiles", "Detailed tiles"]),
        choice("mNumType", "Content", [
          "Random numbers",
          "Signal value",
          "Hex colour",
          "Binary",
          "Tile index",
          "Coordinates",
        ]),
        number("mDigits", "Digits", [1, 8], null, { step: 1, ...whileIs("mNumType", "Random numbers") }),
        number("mNumSize", "Size", [0.15, 3]),
        number("mNumVar", "Variety", [0, 1]),
        number("mNumJitter", "Scatter", [0, 2]),
        choice("mNumAlign", "Anchor", ["Corner", "Centre"]),
        choice("mNumColor", "Color", ["Auto contrast", "Ink", "Accent", "Inverted tile"]),
        number("mNumAlpha", "Opacity", [0.05, 1]),
        choice("mNumBlend", "Blend", Object.keys(BLENDS)),
        number("mShuffle", "Reshuffle (s)", [0, 3], null, { step: 0.05 }),
      ],
    ),
    number("mSeed", "Shuffle", [1, 99]),
    color("fg", "Ink"),
    color("fg2", "Accent"),
    color("bg", "Paper"),
    toggle("paper", "Paper on"),
  ],
  presets: {
    "Data mosaic": { mCell: 30, mNumDensity: 0.45, mNumSize: 0.5, mNumJitter: 0.35, mBoxes: 0.05 },
    Quadtree: {
      mTiling: "Adaptive",
      mCell: 120,
      mMin: 6,
      mDetail: 0.07,
      mGap: 1,
      mColor: "Posterised",
      mLevels: 4,
      mNumType: "Hex colour",
      mNumWhere: "Detailed tiles",
      mNumDensity: 0.3,
      mNumSize: 0.22,
      mNumJitter: 0.1,
      mBoxes: 0,
    },
    "Glitch ledger": {
      mCell: 18,
      mColor: "1-bit",
      mNumType: "Binary",
      mNumDensity: 0.12,
      mNumSize: 0.8,
      mNumJitter: 0.7,
      mNumBlend: "Difference",
      mNumColor: "Ink",
      mGlitch: 0.2,
      mShuffle: 0.1,
      mBoxes: 0.02,
    },
    "Pixel art": { mCell: 12, mColor: "Posterised", mLevels: 3, mNumDensity: 0, mBoxes: 0 },
    "Dot matrix": {
      mCell: 10,
      mShape: "Dot",
      mGap: 1.5,
      mColor: "Ramp to accent",
      mNumDensity: 0,
      mBoxes: 0,
    },
    "Plain tiles": { mCell: 20, mNumDensity: 0, mBoxes: 0 },
    Coordinates: {
      mCell: 40,
      mNumType: "Coordinates",
      mNumDensity: 0.5,
      mNumSize: 0.3,
      mNumJitter: 0,
      mNumAlign: "Centre",
      mBoxes: 0.08,
    },
  },
});
