/*
 * Checks the way from a brightness signal to followed tracks and the pairs that join them. Discs
 * are drawn into a signal, thresholded, merged and measured by the real mask and region code, and
 * the resulting blobs are fed to the tracker frame by frame. Mask and layer have the same size
 * here, so cells and layer pixels are the same unit.
 */
import { expect, test } from "vitest";
import { connectorPairs } from "./connectors";
import { mergeGaps, thresholdMask } from "./mask";
import { TRACK_DEFAULTS } from "./params";
import { findRegions } from "./regions";
import { followRegions, resizeTracks, type TrackRecord } from "./tracker";

const SIDE = 100;

interface Disc {
  x: number;
  y: number;
  radius: number;
}

/** The regions of a layer of 100 pixels with white discs on black. */
function regionsOf(discs: readonly Disc[], { gaps = 1, hasHull = false } = {}) {
  const signal = Float32Array.from({ length: SIDE * SIDE }, (_, cell) => {
    const [column, row] = [cell % SIDE, Math.floor(cell / SIDE)];
    return discs.some(({ x, y, radius }) => Math.hypot(column - x, row - y) <= radius) ? 1 : 0;
  });
  const cells = thresholdMask(signal, { limit: 0.6, band: 0, isBelow: false }, null);
  // findRegions reads nothing but rgba from the grid, so the other fields are left out. All
  // regions come out white.
  const grid = { rgba: new Uint8ClampedArray(4 * signal.length).fill(255) } as never;
  const mask = mergeGaps({ width: SIDE, height: SIDE, cells }, gaps);
  return findRegions(mask, grid, { width: SIDE, height: SIDE }, { leastArea: 10, most: 48, hasHull });
}

function follow(before: TrackRecord[] | null, discs: readonly Disc[]) {
  // Numbers go on from the largest one still tracked, or start at 1 when there is none.
  let nextId = 1 + Math.max(0, ...(before ?? []).map(({ id }) => id));
  return followRegions(before, regionsOf(discs), { ...TRACK_DEFAULTS, reach: 16, nextId: () => nextId++ });
}

test("regions are told apart and measured, the largest first", () => {
  const [large, small] = regionsOf([
    { x: 80, y: 70, radius: 5 },
    { x: 30, y: 40, radius: 12 },
  ]);
  // A disc covers twice its radius plus one pixel, so radius 12 gives 25, and the middle of pixel
  // 30 lies at 30.5.
  expect([large.x, large.y, large.width, large.height]).toEqual([30.5, 40.5, 25, 25]);
  expect([small.x, small.width, small.boxX]).toEqual([80.5, 11, 0]);
  // A gap of one pixel is closed, also at the edge of the layer.
  const pair = [
    { x: 5, y: 50, radius: 5 },
    { x: 17, y: 50, radius: 5 },
  ];
  // The discs end at column 10 and begin again at 12, so column 11 alone parts them. Growing and
  // shrinking by 1 fills it.
  expect([regionsOf(pair, { gaps: 0 }).length, regionsOf(pair).length]).toEqual([2, 1]);
});

test("the hull of a region lies around all of it", () => {
  const [{ hull, width }] = regionsOf([{ x: 50, y: 50, radius: 10 }], { hasHull: true });
  expect(hull.length).toBeGreaterThan(7);
  // Measured between outer pixel edges this is 21, the full width; between pixel middles it would
  // be 20.
  expect(Math.max(...hull.map(([x]) => x)) - Math.min(...hull.map(([x]) => x))).toBe(width);
});

test("a moving region keeps its number, also when it is hidden for a while", () => {
  let tracks = follow(null, [{ x: 12, y: 20, radius: 6 }]);
  expect(tracks[0]).toMatchObject({ id: 1, life: 1, isConfirmed: true });
  for (let frame = 1; frame <= 60; frame++) {
    // Hidden for the seven frames 31 to 37. The expected place goes on ever slower and lags by
    // about 5 pixels at frame 38, well within the reach of 16.
    const isHidden = frame > 30 && frame < 38;
    const disc = { x: 12 + frame * 1.2, y: 20 + frame * 0.8, radius: 6 };
    tracks = follow(tracks, isHidden ? [] : [disc]);
  }
  expect(tracks.map(({ id }) => id)).toEqual([1]);
  expect(tracks[0].life).toBeGreaterThan(0.9);
});

test("the marks of a layer that grows stay on its regions", () => {
  let tracks = follow(null, [{ x: 80, y: 20, radius: 6 }]);
  for (let size = 1; size <= 1.3; size += 0.01) {
    // The tracks must be scaled before they are matched. Otherwise the smoothed place would trail
    // a region that moves about 0.8 pixels a step through growth alone.
    const grown = resizeTracks(tracks, (size + 0.01) / size);
    const [region] = regionsOf([{ x: 80, y: 20, radius: 6 }]);
    const by = size + 0.01;
    const seen = { ...region, x: region.x * by, y: region.y * by };
    tracks = followRegions(grown, [seen], { ...TRACK_DEFAULTS, reach: 16, nextId: () => 2 });
    expect(Math.hypot(tracks[0].x - seen.x, tracks[0].y - seen.y)).toBeLessThan(0.5);
  }
});

test("a region that flickers up for one frame never shows", () => {
  const steady = { x: 20, y: 20, radius: 8 };
  const first = follow(null, [steady]);
  const flash = follow(first, [steady, { x: 80, y: 80, radius: 8 }]);
  // The new track starts with life 0 and stays there while unconfirmed, which needs a default
  // bConfirm above 1.
  expect(flash.map(({ id, life }) => [id, life > 0.02])).toEqual([
    [1, true],
    [2, false],
  ]);
  // An unconfirmed track outlives one missed frame but not two, hence two more frames without the
  // flash.
  const after = follow(follow(flash, [steady]), [steady]);
  expect(after.map(({ id }) => id)).toEqual([1]);
});

test("tracks are joined by each rule, and each pair once", () => {
  const places = [10, 22, 45, 60, 90].map((x, index) => ({ x, y: 50, radius: 4 - (index % 2) }));
  const tracks = follow(null, places);
  const count = (bLinks: string, some = tracks) =>
    connectorPairs(some, { ...TRACK_DEFAULTS, bLinks, bK: 1 }, SIDE).length;
  const counts = [
    "Minimum spanning tree",
    "Nearest neighbours",
    "Mesh by distance",
    "Chain by ID",
    "Hub from largest",
    "All to all",
    "None",
  ].map((rule) => count(rule));
  // With one neighbour each, 10 and 22 choose one another, as do 45 and 60, and 90 chooses 60:
  // three pairs. All to all gives 5 * 4 / 2 = 10.
  expect(counts).toEqual([4, 3, 4, 4, 4, 10, 0]);
  expect(count("Minimum spanning tree", tracks.slice(0, 1))).toBe(0);
});
