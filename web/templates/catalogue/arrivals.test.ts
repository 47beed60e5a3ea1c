/*
 * Sends made-up catalogues through the parser and `applyTemplateCatalog`, then looks at what the
 * lists, the search and `loadPreset` make of them. The last catalogue lives in a signal of the
 * module, which outlasts a test, so each test needs a higher version than those before it. After
 * each one, an empty catalogue takes the place of whatever was brought.
 */
import { afterEach, expect, test } from "vitest";
import { FAMILIES } from "../families/index";
import { setServesStaff } from "../registry/offers";
import { catalogueEntry, type FamilyEntry, loadPreset, searchCatalogue } from ".";
import { applyTemplateCatalog, arrivedTemplates, parseTemplateCatalog } from "./arrivals";
import { browsableTemplates, featuredTemplateBySlug, isNewTemplate } from "./listing";

const dusk = {
  ...{ family: "carousel01", slug: "dusk", name: "Dusk", thumb: "", thumbDur: 0, beside: "carousel-01" },
  params: { count: 5 },
};
/**
 * Goes through JSON text, so the entries meet the parser as a served catalogue would. The version
 * must be finite, or the parser answers null and this throws.
 */
const bring = (version: number, presets: unknown[], isForStaff = false, removed: unknown[] = []) =>
  applyTemplateCatalog(
    parseTemplateCatalog(JSON.stringify({ catalog: 1, version, presets, removed }))!,
    isForStaff,
  );
/**
 * Steps of ten leave room between: `now - 1` is still later than the catalogue before `now`, and
 * so is refused on account of `now` alone.
 */
let version = 0;
/** Later than all that came before. */
const next = () => (version += 10);
afterEach(() => {
  setServesStaff(false);
  bring(next(), []);
});

test("a later catalogue brings templates to every list, an earlier one changes nothing", () => {
  const now = next();
  expect(bring(now, [dusk])).toBe(1);
  expect(bring(now - 1, [{ ...dusk, name: "Dawn" }])).toBe(0);
  expect(searchCatalogue("dusk cards").map(({ name }) => name)).toEqual(["Dusk"]);
  expect(featuredTemplateBySlug("dusk")).toMatchObject({ name: "Dusk", collection: "Cards" });
  expect(browsableTemplates().filter(({ name }) => name === "Dusk").length).toBe(1);
  expect(isNewTemplate("dusk")).toBe(true);
});

test("what was retracted leaves the place to the template that was there before", async () => {
  const tuned = { ...dusk, slug: "carousel-04", name: "Carousel 04", params: { count: 9 } };
  const countOf = async () => (await loadPreset(catalogueEntry("carousel-04") as FamilyEntry)).params.count;
  const order = () => browsableTemplates().map(({ key }) => key);
  const [before, places] = [await countOf(), order()];
  bring(next(), [tuned]);
  expect([await countOf(), order()]).toEqual([9, places]);
  // Each catalogue replaces the last one whole, so leaving out the tuned preset is enough to bring
  // the built-in one back. The 3 is no slug, and the parser drops it.
  bring(next(), [], false, ["carousel-05", 3]);
  expect([await countOf(), catalogueEntry("carousel-05")]).toEqual([before, undefined]);
});

test("drafts go at once when an administrator looks as anybody else", () => {
  setServesStaff(true);
  bring(next(), [{ ...dusk, isDraft: true }], true);
  expect(catalogueEntry("dusk")).toBeDefined();
  expect(browsableTemplates().some(({ key }) => key === "dusk")).toBe(false);
  // No new catalogue is needed: `arrivedTemplates` hides one that was fetched for staff as soon as
  // `servesStaff` turns false.
  setServesStaff(false);
  expect([catalogueEntry("dusk"), featuredTemplateBySlug("dusk")]).toEqual([undefined, null]);
});

test.each([
  ["a list", []],
  ["parameters that are none", { ...dusk, params: 3 }],
  ["a slug that leads elsewhere", { ...dusk, slug: "../dusk" }],
  ["an unknown family", { ...dusk, family: "carousel99" }],
  ["one from the future", { ...dusk, minCodegen: 1000 }],
  ["one that is far too large", { ...dusk, params: { text: "x".repeat(1_000_000) } }],
])("%s is left out, and the rest arrives", (_name, bad) => {
  expect(bring(next(), [bad, { ...dusk, slug: "good" }])).toBe(1);
  expect([...arrivedTemplates().presets.keys()]).toEqual(["good"]);
});

// Values that don't fit are dropped, not clamped: a gap of 1e9 gives way to the family's default,
// while the count of 5 beside it stays.
test.each([
  [
    "carousel01",
    { count: 5, gap: 1e9, tilt: "much", bezier: 3, direction: "up" },
    { count: 5, direction: "up" },
  ],
  ["carousel01", { __velkSlotCrops: [{}], planeSize: 300 }, { planeSize: 300 }],
  ["mockup01", { device: "iphone18pro", tiltY: 20, exposure: null }, { device: "iphone18pro", tiltY: 20 }],
  [
    "mockup01",
    { device: "dock", dockIcon_mail: "an-asset", dockAnim: "jump" },
    { device: "dock", dockAnim: "jump" },
  ],
])("a template of %s with %o keeps what fits", async (id, params, kept) => {
  bring(next(), [{ ...dusk, family: id, params }]);
  const preset = await loadPreset(catalogueEntry("dusk") as FamilyEntry);
  expect(preset.params).toEqual({ ...FAMILIES.get(id)!.defaults, ...kept });
});

// JSON.parse reads 1e999 as Infinity, which would outrank every later version; the check for a
// finite number refuses it.
test.each(["", "[]", '{"catalog":2,"version":1,"presets":[]}', '{"catalog":1,"version":1e999,"presets":[]}'])(
  "%s is no catalogue",
  (text) => expect(parseTemplateCatalog(text)).toBeNull(),
);
