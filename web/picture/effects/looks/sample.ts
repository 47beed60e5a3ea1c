/*
 * Draws a picture as marks on a grid, their size led by a signal read from the picture. For each
 * drawing, renderSample has sampleGridPoints lay out the points, reads the field's value at each,
 * turns it into a radius and hands the mark to a marker made for that stage. The layouts know
 * nothing of the picture: they only call `place`, and jitter and trimming happen in that callback.
 * All sizes within the layouts are in the layer's pixels, after `cell` has been multiplied by
 * `unit`.
 */
import { seededRandom } from "@ground/basics";
import { choice, color, number, toggle, whileIs } from "../registry/params";
import type { LayerBox } from "./kit/field";
import { drawnLook, type LookStage } from "./kit/look";
import { createMarker, SHAPE_MARK_DEFAULTS, SHAPE_MARK_PARAMS } from "./kit/shape-marks";

const BASE = {
  grid: "Hexagonal",
  cell: 16,
  jitter: 0,
  sCut: 0.02,
  mapSize: true,
  minScale: 0,
  maxScale: 1,
  curve: 1,
  mapAlpha: false,
  sSeed: 3,
  ...SHAPE_MARK_DEFAULTS,
  paper: false,
  bg: "#0e0e10",
};

type Params = typeof BASE;
type Place = (x: number, y: number) => void;

/**
 * A layer of 1920 by 1080 with 3 pixel cells would ask for 230,400 scattered marks; it gets these
 * 80,000, spread more thinly over the same area.
 */
const MOST_SCATTERED = 80_000;
const MOST_SPIRALLING = 90_000;
/**
 * In radians, about 137.5 degrees.
 */
const GOLDEN_ANGLE = 2.3999632;

/** Lays a grid of a kind; `scatter` and `spiral` know where they may stop. */
const GRIDS: Readonly<Record<string, (box: LayerBox, cell: number, place: Place) => void>> = {
  Square({ width, height }, cell, place) {
    for (let y = cell / 2; y < height; y += cell) for (let x = cell / 2; x < width; x += cell) place(x, y);
  },
  Hexagonal({ width, height }, cell, place) {
    // The height of a triangle with equal sides of one cell, so a mark is as far from its
    // neighbours in the next row as from those in its own.
    const pitch = 0.8660254 * cell;
    for (let row = 0, y = cell / 2; y < height + pitch / 2; row++, y += pitch) {
      // Odd rows start half a cell further in. Both loops run half a step past the layer, so the
      // shifted rows leave no bare strip at the far sides.
      for (let x = row % 2 ? cell : cell / 2; x < width + cell / 2; x += cell) place(x, y);
    }
  },
  "Concentric rings"({ width, height }, cell, place) {
    // Rings grow until they reach half the diagonal, which covers the corners as well.
    for (let radius = cell; radius < Math.hypot(width, height) / 2; radius += cell) {
      // About one mark per cell of circumference: the first ring, 2π cells round, gets 6.
      const count = Math.max(6, Math.round((2 * Math.PI * radius) / cell));
      for (let mark = 0; mark < count; mark++) {
        // The small turn grows with the radius and keeps the first marks of the rings from lining
        // up in a spoke.
        const angle = (2 * Math.PI * mark) / count + 0.013 * radius;
        place(width / 2 + radius * Math.cos(angle), height / 2 + radius * Math.sin(angle));
      }
    }
  },
  "Phyllotaxis spiral"({ width, height }, cell, place) {
    // About 1/√π, which gives a mark one cell squared of area on average, the same density as the
    // square grid.
    const pitch = 0.5642 * cell;
    // Enough marks to reach the corners: a layer of 300 by 400 with cells of 13 has a half
    // diagonal of 250 and a pitch of 7.33, hence 1162. Past the cap the spiral ends before the
    // corners.
    const count = Math.min(MOST_SPIRALLING, Math.ceil((Math.hypot(width, height) / 2 / pitch) ** 2));
    for (let mark = 0; mark < count; mark++) {
      const radius = pitch * Math.sqrt(mark + 0.5);
      const angle = GOLDEN_ANGLE * mark;
      place(width / 2 + radius * Math.cos(angle), height / 2 + radius * Math.sin(angle));
    }
  },
};

function sampleGridPoints(box: LayerBox, cell: number, { grid, jitter, sSeed }: Params): [number, number][] {
  const { width, height } = box;
  const random = seededRandom(sSeed);
  const points: [number, number][] = [];
  if (grid === "Random scatter") {
    const count = Math.min(MOST_SCATTERED, Math.round((width * height) / cell ** 2));
    for (let mark = 0; mark < count; mark++) points.push([random() * width, random() * height]);
    return points;
  }
  // The rings begin one cell out, so the centre is added by hand; it takes no jitter and no random
  // draw.
  if (grid === "Concentric rings") points.push([width / 2, height / 2]);
  // Scatter has returned by now, so `grid` must be a key of GRIDS. Two numbers are drawn per mark
  // even at jitter 0, so a change of jitter scales the offsets without shifting the order of
  // draws.
  GRIDS[grid](box, cell, (x, y) => {
    const movedX = x + (random() - 0.5) * jitter * cell;
    const movedY = y + (random() - 0.5) * jitter * cell;
    // Rings and spirals reach past the layer's sides.
    const isNear = movedX > -cell && movedX < width + cell && movedY > -cell && movedY < height + cell;
    if (isNear) points.push([movedX, movedY]);
  });
  return points;
}

function renderSample(stage: LookStage<Params>): void {
  const { params, field, unit } = stage;
  const { mapSize, minScale, maxScale, curve } = params;
  // The layouts step by `cell`, so this floor also bounds how many marks they can lay when `unit`
  // is small.
  const cell = Math.max(3, params.cell * unit);
  const marker = createMarker(stage);
  for (const [index, [x, y]] of sampleGridPoints(stage, cell, params).entries()) {
    const value = field.value(x, y);
    // With the "Halftone" preset, a curve of 1 and a `unit` of 1, a value of 0.5 gives scale 0.59
    // and, from half of 12, a radius of 3.54.
    const scale = mapSize ? minScale + (maxScale - minScale) * value ** curve : maxScale;
    const radius = (cell / 2) * scale;
    // Marks under a quarter pixel are dropped. `index` counts the points and not the marks drawn,
    // so it doesn't shift when the picture hides some.
    if (value >= params.sCut && radius >= 0.25) marker.mark({ x, y, radius, value, index });
  }
}

/**
 * "Max scale" goes without this condition because it sets the size of all marks when signal size
 * is off.
 */
const isSized = whileIs("mapSize", true);

export const sample = drawnLook({
  key: "sample",
  label: "Sample",
  description: "Marks on a grid, sized by the picture — a halftone of circles, bars, glyphs or any shape",
  base: BASE,
  draw: renderSample,
  params: [
    choice("grid", "Grid", [
      "Square",
      "Hexagonal",
      "Random scatter",
      "Concentric rings",
      "Phyllotaxis spiral",
    ]),
    number("cell", "Cell size", [3, 90]),
    number("jitter", "Jitter", [0, 1], null, { when: ({ grid }) => grid !== "Random scatter" }),
    number("sCut", "Cutoff", [0, 1]),
    toggle("mapSize", "Signal size"),
    number("minScale", "Min scale", [0, 1.5], null, isSized),
    number("maxScale", "Max scale", [0.1, 2.2]),
    number("curve", "Size curve", [0.2, 3], null, isSized),
    toggle("mapAlpha", "Signal alpha"),
    number("sSeed", "Seed", [1, 99], null, {
      // Shown where the seed moves points: in a scatter, or with some jitter.
      when: ({ grid, jitter }) => grid === "Random scatter" || Number(jitter) > 0,
    }),
    ...SHAPE_MARK_PARAMS,
    toggle("paper", "Paper on"),
    color("bg", "Paper", null, whileIs("paper", true)),
  ],
  presets: {
    Halftone: { grid: "Hexagonal", cell: 12, shape: "Circle", maxScale: 1.18 },
    "Square screen": { grid: "Square", cell: 10, shape: "Square", rotBase: 45, maxScale: 1.35 },
    "Flow bars": {
      grid: "Square",
      cell: 14,
      shape: "Bar",
      rotBy: "Gradient flow",
      minScale: 0.25,
      maxScale: 1.1,
    },
    "Glyph ramp": { grid: "Square", cell: 14, shape: "Glyph ramp", mapSize: false, maxScale: 1 },
    Phyllotaxis: {
      grid: "Phyllotaxis spiral",
      cell: 13,
      shape: "Circle",
      maxScale: 1.1,
      colorBy: "Source colour",
    },
    "Radial marks": {
      grid: "Concentric rings",
      cell: 12,
      shape: "Bar",
      rotBy: "Gradient flow",
      maxScale: 1.2,
    },
    "Plus grid": {
      grid: "Square",
      cell: 16,
      shape: "Circle",
      shape2: "Plus",
      shape3: "Cross",
      pick: "By signal",
      mapSize: false,
      maxScale: 0.9,
    },
    "Leaf field": {
      grid: "Random scatter",
      cell: 12,
      shape: "Leaf",
      rotBy: "Gradient flow",
      colorBy: "Source colour",
      maxScale: 1.4,
      minScale: 0.3,
    },
    "Hue hunt": {
      channel: "Hue match",
      hueTarget: 200,
      hueWidth: 50,
      grid: "Hexagonal",
      cell: 14,
      shape: "Plus",
      shape2: "Cross",
      shape3: "Circle",
      pick: "By signal",
      colorBy: "Source colour",
    },
    "Pixel squares": { grid: "Square", cell: 6, shape: "Square", maxScale: 1.3, colorBy: "Source colour" },
    "Outline rings": {
      grid: "Hexagonal",
      cell: 18,
      shape: "Circle",
      style: "Outline",
      strokeW: 1,
      maxScale: 1.1,
    },
    "Star scatter": {
      grid: "Random scatter",
      cell: 14,
      shape: "Star",
      shape2: "Spark",
      pick: "Random mix",
      rotBy: "Random",
      colorBy: "Ramp to accent",
      maxScale: 1.3,
    },
  },
});
