/*
 * Checks the converters of the old families from outside, through the parameters and warnings they
 * answer. A table of rows pins down single rules, further tests cover leftovers and camera paths,
 * and a property test feeds nonsense to each converter in the map. Expected values come partly
 * from the families' own defaults and presets, so these tests also notice when a converter and its
 * family drift apart.
 */
import { FAMILIES } from "@templates/families/index";
import fc from "fast-check";
import { expect, test } from "vitest";
import type { FamilyConversion } from "../record";
import { V1_FAMILY_CONVERTERS } from ".";

const convert = (family: string, settings: unknown): FamilyConversion =>
  V1_FAMILY_CONVERTERS.get(family)!.convertFamilySettings(settings);
/**
 * Shortens warnings to "kind key", or to the kind alone where no key is given, so that a table row
 * can list them without their long details.
 */
const problemsOf = ({ warnings }: FamilyConversion) =>
  warnings.map(({ kind, key }) => (key ? `${kind} ${key}` : kind));
/**
 * Differs from FLOW in its handles, so a test can tell a curve taken from the row from one that
 * was filled in.
 */
const EASE = { sx: 0, sy: 0, h1x: 0.1, h1y: 0.2, h2x: 0.3, h2y: 0.4, ex: 1, ey: 1 };
/**
 * Given to rows whose family would otherwise add a "bezier-from-master" warning, which would blur
 * what the case is about.
 */
const FLOW = { sx: 0, sy: 0, h1x: 0.86, h1y: 0.14, h2x: 0.14, h2y: 0.86, ex: 1, ey: 1 };

type Case = [
  what: string,
  family: string,
  settings: Record<string, unknown>,
  params: Record<string, unknown>,
  problems: string[],
];

/**
 * The proximity family's own stops. Rows that carry them have a usable path, so no warning about a
 * replaced or missing tour gets into their list.
 */
const FACTORY_STOPS = FAMILIES.get("proximity01")!.defaults.waypoints;

// Each case gives a stored row, the parameters that matter and the complete list of warnings. The
// parallax case with size 300 and depth 200 shows a limit: the spread stops at one half, which
// gives 150 and 450 and no negative size.
test.each<Case>([
  ["takes what is known", "stack01", { params: { count: 8 } }, { count: 8, visible: 3 }, []],
  [
    "keeps the default for what is no number or no option",
    "carousel01",
    { params: { planeSize: "700", gap: null, direction: "Up", startAlign: "default" } },
    { planeSize: 600, gap: 40, direction: "up" },
    ["bad-value planeSize", "bad-value gap", "bad-value direction"],
  ],
  [
    "reads what stood beside the parameters",
    "carousel01",
    { solo: true, depthFade: 30, direction: -1, params: { startAlign: "left" }, bg: { color: " #abcdef " } },
    { solo: true, depthFade: 30, direction: "up", fadeBg: "#abcdef" },
    ["dropped-param startAlign", "unexpected-direction", "fade-background-approximated"],
  ],
  ["goes back", "frames01", { direction: -1 }, { direction: -1 }, []],
  ["lists missing handles once", "spin01", { bezier: {} }, {}, ["bad-value bezier"]],
  [
    "knows old words for a direction",
    "spin01",
    { params: { direction: "ccw", axis: "z" } },
    { direction: "reverse", axis: "y" },
    ["bad-value axis"],
  ],
  [
    "makes two sizes of one",
    "parallax01",
    { mode: "parallax01", waypoints: FACTORY_STOPS, params: { planeSize: "300", depth: 200 } },
    { minSize: 150, maxSize: 450, depth: 200 },
    [],
  ],
  [
    "keeps its sizes where the old one is blank",
    "parallax01",
    { waypoints: FACTORY_STOPS, params: { planeSize: " " } },
    { minSize: 238, maxSize: 442 },
    [],
  ],
  [
    "begins with the seconds of its mode",
    "proximity01",
    { mode: "proximity03", params: { duration: "9" }, waypoints: FACTORY_STOPS },
    { duration: 16 },
    ["bad-value duration", "baked-path-divergence"],
  ],
  [
    "takes no mode for another one's",
    "proximity01",
    { mode: "constructor", waypoints: {}, bezier: EASE },
    { duration: 14.3, waypoints: FACTORY_STOPS, bezier: EASE },
    ["tour-replaced"],
  ],
  [
    "opens as its mode says",
    "magazine01",
    { mode: "magazine09_0a1b2c3d" },
    { coverStart: true, fullFlip: true, coverPause: 0.5 },
    [],
  ],
  [
    "goes by the word before the number",
    "field01",
    { bezier: FLOW, direction: 1, params: { direction: "reverse", fade: "x" }, depthFade: 30, solo: true },
    { direction: "reverse", fade: 30 },
    ["bad-value fade", "dropped-param solo"],
  ],
  [
    "says twice that neither is usable",
    "field01",
    { bezier: FLOW, direction: 7, params: { direction: "backwards" } },
    { direction: "forward" },
    ["bad-value direction", "bad-value direction"],
  ],
  [
    "takes the radius that counted, and what is missing from its own mode",
    "orbit01",
    { mode: "orbit03", bezier: FLOW, params: { radius: 300, orbitRadius: 500, planeSize: null } },
    { orbitRadius: 300, planeSize: 230, perspective: 140, fade: 45 },
    ["bad-value planeSize", "shadowing-param radius", "fade-from-master"],
  ],
  [
    "takes the depth of the fade from where there is one",
    "globe01",
    { bezier: FLOW, depthFade: 70, solo: true, params: { fade: 40, tilt: 3 }, bg: { type: "solid" } },
    { fade: 40, solo: "on" },
    ["dropped-param tilt"],
  ],
  [
    "has the pace and the curve of its variant",
    "tour01",
    { mode: "wip3d02", params: { flipImage: "on" } },
    { variant: "wip3d02", duration: 9.83, bezier: { ...EASE, h1x: 0.79, h1y: 0.2, h2x: 0.21, h2y: 0.8 } },
    ["dropped-param flipImage", "bezier-from-master"],
  ],
  [
    "doesn't take the older book for the newer one",
    "magazine03",
    { mode: "magazine03", direction: -1, bezier: FLOW, bg: { type: "image", color: "#123" } },
    { direction: "reverse", fadeBg: "#123" },
    ["bad-value mode"],
  ],
])("a row %s (%s)", (_what, family, settings, params, problems) => {
  const conversion = convert(family, settings);
  // Looser than the next check: parameters that a case doesn't mention may have any value, so a
  // new default doesn't break unrelated cases.
  expect(conversion.params).toMatchObject(params);
  // Exact in number and order. The order follows the steps of a family, so moving a step can fail
  // here though the parameters stay right.
  expect(problemsOf(conversion)).toEqual(problems);
});

test("a leftover that never showed is told from what is lost", () => {
  // In a literal, __proto__: null sets the prototype and adds no key, so three keys remain. An own
  // key named "constructor" must be reported like any other stray and not be mistaken for
  // something inherited.
  const params = { motion: "stepped", rotationX: 20, __proto__: null, constructor: 1 };
  const { warnings } = convert("field01", { bezier: FLOW, params });
  // The flag is optional in a warning, so a missing one is read as false before comparing.
  expect(warnings.map(({ key, inert = false }) => [key, inert])).toEqual([
    ["motion", true],
    ["rotationX", false],
    ["constructor", false],
  ]);
});

// The mode may carry a suffix, and the preset it leads to needn't have the same number:
// proximity01_31af01cb goes with proximity-03.
test.each([
  ["proximity01", "proximity01_31af01cb", "proximity-03"],
  ["parallax01", "parallax01_c703014c", "parallax-02"],
  ["grid01", "grid01", "grid-01"],
])("a %s without a camera path moves along that of its mode", async (family, mode, slug) => {
  const { params, warnings } = convert(family, { mode });
  const { presets } = await FAMILIES.get(family)!.load();
  const preset = presets.find((one) => one.slug === slug)!;
  expect(params.waypoints).toEqual(preset.params.waypoints);
  // Equal but not the same object: a converted row that shared its path with the preset would
  // change the preset when edited.
  expect(params.waypoints).not.toBe(preset.params.waypoints);
  expect(warnings).toMatchObject([{ kind: "tour-from-session-state" }]);
  expect(warnings[0].detail).toContain(`(${slug})`);
});

test("a camera path keeps its usable stops in their order and tells of the others", () => {
  const stop = (c: number, r: number, t: number) => ({ c, r, t });
  const pathOf = (waypoints: unknown) => {
    const conversion = convert("grid01", { waypoints });
    return [conversion.params.waypoints, problemsOf(conversion)];
  };
  // Both this path and the open one below come back to c 3 and r 3. Ending at t 0 after starting
  // at t 1 counts as closed, whereas going from 0 to 0.9 does not.
  const closed = [stop(3, 3, 1), stop(4, 2, 0.5), stop(3, 3, 0)];
  // The extra id is stripped from the first stop, and the text between the stops costs one warning
  // without disturbing their order.
  expect(pathOf([{ ...closed[0], id: "a" }, "x", ...closed.slice(1)])).toEqual([
    closed,
    ["skipped-waypoint"],
  ]);
  const open = [stop(3, 3, 0), stop(4, 2, 0.5), stop(3, 3, 0.9)];
  expect(pathOf(open)).toEqual([open, ["tour-not-loop-closed"]]);
  const factory = FAMILIES.get("grid01")!.defaults.waypoints;
  // The text "2" is no number, so the second stop is skipped. The single stop left is no path, and
  // the factory one takes over.
  expect(pathOf([stop(3, 3, 0), { c: 1, r: "2", t: 1 }])).toEqual([
    factory,
    ["skipped-waypoint", "tour-replaced"],
  ]);
});

/**
 * Mixes arbitrary JSON with values that come close to valid ones, such as numbers as texts, blanks
 * and mode keys, since pure chance would rarely hit those branches.
 */
const odd = fc.oneof(
  fc.jsonValue({ maxDepth: 2 }),
  fc.constantFrom(0, -1, 1, 1e300, "", " ", "7", "on", "forward", "proximity03", "magazine09_webgl_0a1b2c3d"),
);
const BESIDE = ["mode", "bezier", "solo", "depthFade", "direction", "bg", "waypoints", "params"];
/**
 * The names "__proto__" and "toString" are there to catch lookups that find something on the
 * prototype instead of in the row.
 */
const oddRecord = (keys: string[]) => fc.dictionary(fc.constantFrom(...keys, "__proto__", "toString"), odd);

test.each([...V1_FAMILY_CONVERTERS])("%s makes complete settings of any nonsense", (family, converter) => {
  const { defaults } = FAMILIES.get(family)!;
  // A deep copy taken before any conversion; comparing the defaults with themselves later would
  // prove nothing.
  const before = structuredClone(defaults);
  const keys = Object.keys(defaults).sort();
  const bag = oddRecord([...keys, "planeSize", "radius", "startAlign", "axis"]);
  // Half of the rows get a proper bag of parameters. In the others "params" is itself odd or
  // absent.
  const settings = fc
    .tuple(oddRecord(BESIDE), bag, fc.boolean())
    .map(([beside, params, isWhole]) => (isWhole ? { ...beside, params } : beside));
  fc.assert(
    fc.property(fc.oneof({ weight: 9, arbitrary: settings }, { weight: 1, arbitrary: odd }), (stored) => {
      const { params } = converter.convertFamilySettings(stored);
      expect(Object.keys(params).sort()).toEqual(keys);
      // Compares only the kind of value, not its range. Objects, arrays and null all count as
      // "object" here, but a null fails below, where Object.assign can't take it.
      for (const key of keys) expect(typeof params[key]).toBe(typeof before[key]);
      // Whoever changes them changes nobody else's.
      for (const value of Object.values(params))
        if (typeof value === "object") Object.assign(value!, { a: 1 });
      // Fails if a converter handed out an object that belongs to the defaults, because the loop
      // above has just written into each object it got.
      expect(defaults).toEqual(before);
    }),
    { seed: 80, numRuns: 40 },
  );
});
