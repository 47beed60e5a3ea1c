/*
 * Checks how a stored row becomes an import plan, and whether the gate then finds that plan
 * eligible. Fixed cases pin mode keys, frame sizes, frame rates and warnings; they go through
 * read, which gives the row a fixed id, or straight to resolveModeKey. The last test draws its
 * rows from generators instead: KNOWN supplies plausible values for familiar names, nonsense
 * supplies misplaced ones, and settings mixes the two. Its property holds the plan to finite
 * numbers, a frame with an area and a rate the export offers.
 */
import { EXPORT_FRAME_RATES } from "@export/settings/presets";
import { FAMILIES } from "@templates/families/index";
import fc from "fast-check";
import { expect, test } from "vitest";
import { checkImportPlan } from "./gate";
import { folderKeyOf } from "./identities";
import { resolveModeKey, V1_MODE_BASES } from "./mode-key";
import type { V1ImportPlan } from "./record";
import { readV1TemplateRow } from "./row";

const ID = "5a0b62c4-6c1e-4d0f-9a37-0f1d2b3c4d5e";
const read = (settings: unknown, name: unknown = "Intro") => readV1TemplateRow({ id: ID, name, settings });
const problemsOf = ({ warnings }: V1ImportPlan) =>
  warnings.map(({ source, warning }) => `${source}/${warning.kind}`);

test("a row becomes a template with its name, frame and rate", () => {
  // The name comes back trimmed, count 8 lies over the defaults of the family, and 12 frames a
  // second become 24. That remapping is told as a warning, yet the gate still lets the plan
  // through.
  const plan = read({ mode: "stack01", canvasRatio: "16:9", fps: 12, params: { count: 8 } }, " Intro ");
  expect(plan).toMatchObject({
    name: "Intro",
    frame: { width: 1920, height: 1080 },
    fps: 24,
    template: {
      kind: "stack",
      family: "stack01",
      params: { ...FAMILIES.get("stack01")!.defaults, count: 8 },
    },
    cards: null,
    importable: true,
    warnings: [{ source: "frame", warning: { kind: "fps-remapped", from: 12, to: 24 } }],
  });
  expect(checkImportPlan(plan)).toEqual({ eligible: true });
});

test("a row that can't be read is told of and left out", () => {
  // Text in place of settings is read as an empty object, so the missing mode adds a third problem
  // after the two bad values. The gate names each kind of warning once, though bad-value occurs
  // twice.
  const plan = read("settings", "   ");
  expect(plan).toMatchObject({
    name: "Untitled",
    frame: { width: 1080, height: 1440 },
    fps: 30,
    background: { kind: "solid", color: "#000000" },
  });
  expect(problemsOf(plan)).toEqual(["row/bad-value", "row/bad-value", "row/unresolved-template"]);
  expect(checkImportPlan(plan)).toEqual({
    eligible: false,
    reasons: [
      "not-importable",
      "family-not-verified:unresolved",
      "warned:row/bad-value,row/unresolved-template",
    ],
  });
  // The name alone changes nothing of the picture.
  expect(checkImportPlan(read({ mode: "stack01" }, "   "))).toEqual({ eligible: true });
});

test("four of the modes of the first generation have no template today", () => {
  // Each mode is read with no other setting, so what isn't importable here fails for its mode
  // alone.
  const deferred = [...V1_MODE_BASES.keys()].filter((mode) => !read({ mode }).importable);
  expect(V1_MODE_BASES.size).toBe(44);
  expect(deferred.sort()).toEqual(["dynamic01", "mosaic01", "wipBento03", "wipGrid07"]);
});

// Expectations match in part, so a case names just the fields it cares about. A lower-case suffix
// such as 77e2a5ac is split off as the variant, while in upper case it stays in the base, which is
// then unknown. The case “constructor” fails if bases are ever looked up through an object's
// prototype.
test.each([
  [" orbit03_webgl ", { kind: "family", family: "orbit01", confidence: "documented" }],
  ["proximity02_77e2a5ac", { family: "proximity01", confidence: "derived", key: { variant: "77e2a5ac" } }],
  ["proximity01_77E2A5AC", { kind: "unmapped", reason: "unknown-base", base: "proximity01_77E2A5AC" }],
  ["mockup_ipadpro", { kind: "mockup", device: "ipadpro" }],
  ["blank", { kind: "blank" }],
  ["constructor", { kind: "unmapped", reason: "unknown-base", base: "constructor" }],
  [" ", { kind: "unmapped", reason: "unparseable" }],
  [null, { kind: "unmapped", reason: "unparseable", raw: "null" }],
])("the mode %j is known for what it is", (mode, expected) => {
  expect(resolveModeKey(mode)).toMatchObject(expected);
});

// The last number counts warnings. Custom sides are rounded, 1000.4 × 700.6 to 1000 × 701, and a
// side of 0 or 1e6 gives up both sides for 1080 × 1440 with one warning.
test.each([
  [{ canvasRatio: "custom", customRatioW: 1000.4, customRatioH: 700.6 }, 1000, 701, 0],
  [{ ratio: "custom", customW: 800, customH: 600, customRatioW: 5 }, 800, 600, 0],
  [{ canvasRatio: "custom", customRatioW: 1e6, customRatioH: 700 }, 1080, 1440, 1],
  [{ canvasRatio: "custom", customRatioW: 0, customRatioH: 700 }, 1080, 1440, 1],
  [{ canvasRatio: "toString" }, 1080, 1440, 1],
  [{ ratio: "9:16" }, 1080, 1920, 0],
])("%j is a frame of %d × %d", (settings, width, height, problems) => {
  const plan = read({ mode: "stack01", ...settings });
  // This counts the warnings of the whole plan, so a bare stack01 must cause none of its own.
  expect([plan.frame, plan.warnings.length]).toEqual([{ width, height }, problems]);
});

// 15 doubles to 30 and 20 triples to 60, which keeps the plan eligible; 100 and 0 also get a
// usable rate, but the gate refuses them.
test.each([
  [undefined, 30, true],
  [29.97, 29.97, true],
  [15, 30, true],
  [20, 60, true],
  [100, 60, false],
  [0, 30, false],
])("%d frames a second become %d", (stored, fps, eligible) => {
  const plan = read({ mode: "stack01", fps: stored });
  expect([plan.fps, checkImportPlan(plan).eligible]).toEqual([fps, eligible]);
});

/**
 * Only the first 5 is replaced, which gives a second well-formed id that differs from ID.
 */
const LIBRARY_ID = ID.replace("5", "6");
/** Names that settings know, with what stands there in earnest. */
const KNOWN: Record<string, readonly unknown[]> = {
  mode: [...V1_MODE_BASES.keys(), "mockup_story", "mockup_macbook16", "blank", "magazine03_webgl"],
  canvasRatio: ["16:9", "custom"],
  fps: [15, 24, 25],
  bezier: [{ h1x: 0.3, h1y: 0, h2x: 0, h2y: 1 }],
  direction: [1, -1],
  bg: [
    { type: "linear", color1: "#fff", color2: "#000" },
    { type: "image", image: "data:image/png;base64," },
  ],
  manifest: [{ v: 1, assets: [{ rowId: LIBRARY_ID, trim: { in: 1, out: 2 } }, { rowId: ID }] }],
  device: ["story", "ipadpro", "iphone16"],
};
/**
 * Keys for nested nonsense: names that converters may look for, the parameters of the families,
 * and names that plain objects inherit.
 */
const FIELDS = [
  ..."rowId crop trim in out anim x y size font weight layer opacity scale type color stops".split(" "),
  ..."image position c r t time pose easeIn start params dots story frame deviceKey bg".split(" "),
  ...[...FAMILIES.values()].flatMap((family) => Object.keys(family.defaults)),
  ..."constructor toString __proto__ hasOwnProperty".split(" "),
];

/**
 * Nonsense nests in itself through tie; the small depth size and the limits of 4 items and 6 keys
 * keep it from growing without end. 1e308 lies beyond what isNumber accepts, and dividing by
 * 5e-324 easily overflows to infinity.
 */
const { nonsense } = fc.letrec<{ nonsense: unknown }>((tie) => ({
  nonsense: fc.oneof(
    { depthSize: "small", withCrossShrink: true },
    fc.constantFrom<unknown>(
      null,
      true,
      false,
      0,
      -1,
      1e308,
      -1e308,
      5e-324,
      0.5,
      3,
      70,
      "",
      " ",
      "on",
      "NaN",
    ),
    fc.constantFrom(ID, "#abc", "constructor", "forward", "device", "custom", "image", "linear", "story"),
    fc.array(tie("nonsense"), { maxLength: 4 }),
    fc.dictionary(fc.constantFrom(...FIELDS), tie("nonsense"), { maxKeys: 6 }),
  ),
}));
const OTHERS = [
  ..."shots dots texts logos waypoints params customFonts audio mockupAudioTracks".split(" "),
  ..."solo depthFade customRatioW customRatioH compDuration projectId".split(" "),
];
/**
 * A known name gets a usual value in four of five draws, so that many rows get past the mode and
 * reach the converters. No key is required, so a missing mode is drawn too.
 */
const settings = fc.record(
  Object.fromEntries([
    ...Object.entries(KNOWN).map(([key, usual]) => [
      key,
      fc.oneof({ weight: 4, arbitrary: fc.constantFrom(...usual) }, nonsense),
    ]),
    ...OTHERS.map((key) => [key, nonsense]),
  ]),
  { requiredKeys: [] },
);

/**
 * Walks arrays as well as objects; the path, such as plan.frame.width, tells where a failing
 * number sits.
 */
function expectFinite(value: unknown, path: string): void {
  if (typeof value === "number") expect(Number.isFinite(value), path).toBe(true);
  else if (typeof value === "object" && value) {
    for (const [key, inner] of Object.entries(value)) expectFinite(inner, `${path}.${key}`);
  }
}

test("no nonsense in a row ends the import", () => {
  // Taken before the runs and compared after them: the defaults are shared, so a converter that
  // wrote into them would change later imports.
  const defaults = JSON.stringify([...FAMILIES.values()].map((family) => family.defaults));
  // One draw in 21 replaces the whole settings with nonsense. The fixed seed repeats the same rows
  // on each run; ROWS raises their number above 300.
  fc.assert(
    fc.property(fc.oneof({ weight: 20, arbitrary: settings }, nonsense), nonsense, (stored, name) => {
      // Its result doesn't matter here, it just must not throw.
      folderKeyOf(stored);
      const plan = read(stored, name);
      const { template, frame } = plan;
      // Warnings are left out, as they can carry stored values, like the from of a remapped rate.
      expectFinite({ ...plan, warnings: [] }, "plan");
      expect(frame.width * frame.height).toBeGreaterThan(0);
      expect(EXPORT_FRAME_RATES).toContain(plan.fps);
      if ("params" in template && template.kind !== "mockup") {
        // A converted family must have exactly the parameters of its defaults, none missing and
        // none carried over from the row.
        const known = Object.keys(FAMILIES.get(template.family)!.defaults);
        expect(Object.keys(template.params).sort()).toEqual(known.sort());
      }
      const checked = checkImportPlan(plan);
      // A refusal must give at least one reason.
      expect(checked.eligible || checked.reasons.length > 0).toBe(true);
    }),
    { numRuns: Number(process.env.ROWS ?? 300), seed: 80 },
  );
  expect(JSON.stringify([...FAMILIES.values()].map((family) => family.defaults))).toBe(defaults);
});
