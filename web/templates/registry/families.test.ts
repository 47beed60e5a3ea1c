/*
 * Checks what families say of themselves and where they put cards, without painting anything.
 * `families` holds them all, and tests over it load the contents they need; `placing` holds those
 * with a `place` function, already merged with their contents so that `test.each` can use them as
 * rows. Presets are held against defaults and sliders, loop lengths against fixed seconds, and
 * cards against themselves a loop later. The last tests feed in odd stored values and count which
 * of twelve slots are seen.
 */
import { expect, test } from "vitest";
import { FAMILIES } from "../families/index";
import { seenPictures } from "./seen";

const families = [...FAMILIES.values()];
/** Families that draw their frames themselves need a page: their own tests look at them. */
const placing = (
  await Promise.all(
    families.map(async (family) => {
      const contents = await family.load();
      return "place" in contents ? { ...family, ...contents } : [];
    }),
  )
).flat();

/** Settings that sliders show but don't offer. */
const BEYOND_SLIDERS = ["spiral-05 count 120", "spiral-06 count 120", "gravity-04 bounce 0.95"];

test.each(families)("the presets of $id fit its defaults and its controls", async (family) => {
  const { controls, presets } = await family.load();
  // The slugs are known before anything is loaded, so they must name the loaded presets in the
  // same order.
  expect(presets.map(({ slug }) => slug)).toEqual(family.slugs);
  const sliders = controls
    .flatMap((section) => section.controls)
    .flatMap((control) => (control.kind === "slider" ? control : []));
  // The defaults go through the same checks as a preset, under a name of their own.
  for (const { slug, params } of [{ slug: "defaults", params: family.defaults }, ...presets]) {
    expect(Object.keys(params), slug).toEqual(expect.arrayContaining(Object.keys(family.defaults)));
    for (const { key, min, max, fallback, when } of sliders) {
      if (when && !when(params)) continue;
      // A parameter that is missing without a fallback becomes NaN, which fails both comparisons
      // below: such a slider needs a value in each preset.
      const standIn = typeof fallback === "function" ? fallback(params) : fallback;
      const value = Number(params[key] ?? standIn);
      const setting = `${slug} ${key} ${value}`;
      // Close-ups are taken through wider lenses than a slider offers.
      if (key === "fov") continue;
      // An exception holds for one exact value: "spiral-05 count 120" passes, a count of 121 would
      // not.
      expect((value >= min && value <= max) || BEYOND_SLIDERS.includes(setting), setting).toBe(true);
    }
  }
});

test.each([
  ["carousel01", {}, 5.81],
  ["carousel01", "carousel-01", 12.4],
  ["carousel01", "carousel-09", 12],
  ["carousel01", { count: 1, duration: 1, stagger: 0.5, delay: 0.25, cycles: 0 }, 2.25],
  ["flicker01", {}, 6],
  ["flicker01", "flicker-02", 8],
  ["stack01", "stack-03", 6],
  ["grid01", {}, 17.6],
  ["runway01", { duration: 0, cycles: 2 }, 30],
  ["frames01", "frames-03", 15],
  ["frames01", { sweep: 0.7 }, 8.2],
  ["frames01", { sweep: 0.5 }, 16.4],
  ["frames01", { sweep: 0.25, duration: 20 }, 60],
  ["marquee01", "marquee-07", 11],
  ["scaleup01", "scale-04", 6],
  ["wipe01", "wipe-03", 13.35],
  ["flip01", { count: 0 }, 12],
  ["magazine01", { duration: 0.2, cycles: 2 }, 1],
  ["wheel01", {}, 13.3],
  ["wheel01", "wheel-05", 16],
  ["globe01", "globe-02", 6],
  ["globe01", "globe-11", 15],
  ["globe01", { motion: "stepped", stops: 8, cycles: 0.25, delay: 2 }, 11],
  ["flicker01", { duration: 0.05, cycles: undefined }, 0.1],
] as const)("a loop of %s with %o takes %d seconds", async (id, setting, seconds) => {
  const family = FAMILIES.get(id)!;
  const { presets } = await family.load();
  // A text names a preset; an object goes to `loopSec` as it is, without the defaults, so `{}`
  // tests what stands in for missing parameters.
  const params = typeof setting === "string" ? presets.find(({ slug }) => slug === setting)!.params : setting;
  expect(family.loopSec(params)).toBeCloseTo(seconds, 6);
});

test.each(placing)("every preset of $id ends its loop as it began", ({ presets, place, loopSec }) => {
  const slots = Array.from({ length: 3 }, (_, index) => ({ width: 400 + 50 * index, height: 500 }));
  for (const { slug, params } of presets) {
    // Makes a text of each card, such as "1,540,675,300" for slot, centre and width. Rounding
    // hides tiny errors of arithmetic, and sorting makes the order of the cards irrelevant.
    const cardsAt = (time: number) => {
      const cards = place({ params, slots, time, width: 1080, height: 1350 });
      return cards.map(({ slot, cx, cy, width }) => [slot, ...[cx, cy, width].map(Math.round)].join()).sort();
    };
    // Two empty lists would be equal, so a preset that places nothing has to fail here.
    expect(cardsAt(1.03), slug).not.toEqual([]);
    // A clip may be drawn out over many loops.
    for (const loops of [1, 7]) expect(cardsAt(1.03 + loops * loopSec(params)), slug).toEqual(cardsAt(1.03));
  }
});

test("stored parameters of any kind are drawn at once", () => {
  const slots = [{ width: 400, height: 500 }, null];
  for (const { defaults, place } of placing) {
    for (const value of [1e9, -1e9, Number.NaN, "7", null, {}, []]) {
      const params = Object.fromEntries(Object.keys(defaults).map((key) => [key, value]));
      // Processor time in microseconds, hence the division below; waiting while other processes
      // run doesn't count towards the 20 seconds.
      const started = process.cpuUsage();
      for (const card of place({ params, slots, time: 3, width: 1080, height: 1350 })) {
        expect([card.cx, card.cy, card.width, card.height].every(Number.isFinite), `${value}`).toBe(true);
      }
      expect(process.cpuUsage(started).user / 1e6).toBeLessThan(20);
    }
  }
});

test.each(families)("of twelve photos $id shows each, or as many as it has places for", async (family) => {
  const contents = await family.load();
  const sight = "open" in contents ? await contents.open.loadSight?.() : null;
  const slots = Array.from({ length: 12 }, (_, index) => ({ width: 400 + 50 * (index % 3), height: 500 }));
  for (const { slug, params, frame = { width: 1080, height: 1350 } } of contents.presets) {
    const seen = seenPictures(family, contents, params, slots, frame, sight);
    // Holds the indexes of the slots that are seen. If there are five, they must be 0 to 4.
    expect(seen.size, slug).toBeGreaterThan(0);
    // Somebody chose one of its slides.
    if ("positions" in contents && typeof contents.positions(params) !== "number") continue;
    // Those that are left out are the last ones: people see at once which.
    expect(
      [...seen].sort((a, b) => a - b),
      slug,
    ).toEqual([...slots.keys()].slice(0, seen.size));
    // Without a `count` nothing limits a family that places cards, so all twelve must be seen.
    if (params.count === undefined && "place" in contents) expect(seen.size, slug).toBe(slots.length);
  }
});
