/*
 * Checks the pure gradient edits and how a fill is read from and written to template parameters.
 * Most cases compare offsets in list order, since stops are named by their places there. Only the
 * test of a moved stop looks at the sorted order.
 */
import { readFill, type TemplateGradient, writeFill } from "@templates/registry/fills";
import { expect, test } from "vitest";
import {
  duplicateStop,
  flipStops,
  fromSaved,
  insertStop,
  moveStop,
  placedStops,
  removeStop,
  spreadStops,
  wrapDegrees,
} from "./gradient-edits";

/**
 * A stop at 0 is black and those elsewhere are white, so blended colours can be told in advance.
 */
const gradient = (...offsets: number[]): TemplateGradient => ({
  kind: "linear",
  rotation: 0,
  stops: offsets.map((offset) => ({ offset, color: offset ? "#FFFFFF" : "#000000", opacity: 1 })),
});
/**
 * Rounds to three decimals, which hides the tiny remainders of floating-point sums.
 */
const offsetsOf = ({ stops }: TemplateGradient) =>
  stops.map(({ offset }) => Math.round(offset * 1000) / 1000);

// Spreading goes by offset but leaves the list as it is: 0.2 is the second lowest of three and
// becomes 0.5 in first place. The copy of 0.98 would land at 1.03 and is held at 1.
test.each([
  ["spread", spreadStops(gradient(0.2, 0.1, 0.9)), [0.5, 0, 1]],
  ["flipped", flipStops(gradient(0, 0.25)), [1, 0.75]],
  ["copied at the end", duplicateStop(gradient(0, 0.98), 1), [0, 0.98, 1]],
  ["kept when there are two", removeStop(gradient(0, 1), 0), [0, 1]],
  ["removed", removeStop(gradient(0, 0.5, 1), 1), [0, 1]],
])("stops are %s", (_name, changed, offsets) => expect(offsetsOf(changed)).toEqual(offsets));

test("a new stop changes nothing that is seen", () => {
  // The new stop goes to the end of the list, hence place 2, though it lies between the others.
  expect(insertStop(gradient(0, 1), 0.5).stops[2]).toEqual({ offset: 0.5, color: "#808080", opacity: 1 });
  const [first, last] = gradient(0, 1).stops;
  const fading = {
    ...gradient(0, 1),
    stops: [
      { ...first!, opacity: 1 },
      { ...last!, opacity: 0 },
    ],
  };
  // A quarter of the way from opacity 1 to 0 leaves 0.75.
  expect(insertStop(fading, 0.25).stops[2]!.opacity).toBe(0.75);
  expect([-90, 450, 350 + 90].map(wrapDegrees)).toEqual([270, 90, 80]);
  const saved = { id: "s", type: "angular", rotation: 370, stops: [...gradient(0, 1).stops] } as const;
  expect(fromSaved({ ...saved, stops: [...saved.stops] })).toMatchObject({ kind: "radial", rotation: 10 });
});

test("a stop that was added stays before the one that it is moved onto", () => {
  const moved = moveStop(insertStop(gradient(0, 1), 0.5), 2, 1);
  // Sorting keeps the list order for equal offsets, so stop 2 comes before stop 1 only if it stays
  // a little below 1. The rounding in the next check hides that gap.
  expect(placedStops(moved).map(({ id }) => id)).toEqual([0, 2, 1]);
  expect(offsetsOf(moved)).toEqual([0, 1, 1]);
});

const keys = { modeKey: "m", colorKey: "c", color2Key: "d", gradientKey: "g", assetKey: "a" };
// Only the named fields are compared, but lists must have equal length: the stop with the
// unreadable colour "-" has to be gone.
test.each([
  ["nothing", {}, { mode: "none", color: "#8E8E93", gradient: null, assetId: null }],
  ["a picture without a mode", { a: "photo" }, { mode: "image", assetId: "photo" }],
  [
    "a gradient without colours",
    { m: "gradient" },
    { mode: "gradient", color: "#F58529", color2: "#DD2A7B" },
  ],
  [
    "what is none",
    { m: "wild", c: "no colour", g: { stops: [{ color: 3 }] } },
    { mode: "none", gradient: null },
  ],
  [
    "colours that were typed in other ways",
    { m: "gradient", c: "F58529", g: { stops: [{ color: "mint" }, { color: "-" }] } },
    { color: "#F58529", gradient: { stops: [{ color: "#3EB489" }] } },
  ],
])("a fill is read from %s", (_name, params, fill) => expect(readFill(keys, params)).toMatchObject(fill));

test("a fill keeps what other modes show", () => {
  const params = { m: "color", c: "#112233", a: "photo" };
  const fill = readFill(keys, params);
  expect(writeFill(keys, params, { ...fill, mode: "image" })).toEqual({
    m: "image",
    c: "#112233",
    a: "photo",
  });
  // With nothing stored before and the mode none, the colour of the fill is not written.
  expect(writeFill(keys, {}, { ...fill, mode: "none", assetId: null })).toEqual({ m: "none", a: undefined });
});
