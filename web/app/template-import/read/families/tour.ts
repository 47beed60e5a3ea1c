/*
 * Gives an imported grid, parallax or proximity template its camera tour, written to
 * params.waypoints. Each exported step binds one family's rules to the same conversion. A row
 * without a tour gets the one its mode stood for, a tour that can't be used gives way to the
 * factory's, and otherwise the usable pins are kept in stored order. Each departure adds a warning
 * to the list that the step was handed. Preset and factory stops are shared, so they are copied
 * before they reach params.
 */
import { type Waypoint, waypoints } from "@templates/draw/waypoints";
import { grid01 } from "@templates/families/grid01/family";
import { GRID_PRESETS } from "@templates/families/grid01/presets";
import { parallax01 } from "@templates/families/parallax01/family";
import { PARALLAX_PRESETS } from "@templates/families/parallax01/presets";
import { proximity01 } from "@templates/families/proximity01/family";
import { PROXIMITY_PRESETS } from "@templates/families/proximity01/presets";
import type { TemplateFamily, TemplatePreset } from "@templates/registry/family";
import { parseModeKey } from "../mode-key";
import type { ImportWarning } from "../record";
import { asJson, isNumber, isObject, isText, type Stored } from "../values";
import type { Step } from "./rules";

/** The path that a row without one of its own moved along, and where that comes from. */
interface MasterTour {
  stops: readonly Waypoint[];
  /**
   * Set after "imported" in the middle of a warning, so it has to be a noun phrase.
   */
  from: string;
}

/**
 * The cast is unchecked: this fits only families whose params hold an array of waypoints.
 */
const stopsOf = ({ params }: Pick<TemplatePreset, "params">) => params.waypoints as readonly Waypoint[];
const factoryOf = ({ defaults }: TemplateFamily) => stopsOf({ params: defaults });
/**
 * Copies the stops as well as the array, so that a later edit of an imported tour can't alter the
 * preset.
 */
const copyOf = (stops: readonly Waypoint[]) => stops.map((stop) => ({ ...stop }));

/** The ready settings that a mode of the first generation became, by its key. */
const findPreset = (presets: readonly TemplatePreset[], slugs: ReadonlyMap<string, string>, key: string) =>
  presets.find(({ slug }) => slug === slugs.get(key));

const GRID_MASTER_SLUGS = new Map([["grid01", "grid-01"]]);

const PARALLAX_MASTER_SLUGS = new Map([
  ["parallax01", "parallax-01"],
  ["parallax01_c703014c", "parallax-02"],
  ["parallax01_fc485900", "parallax-03"],
]);

/**
 * The numbers don't run in parallel: proximity-02 belongs to a suffixed proximity01 key, while the
 * mode proximity02 has no preset and takes its tour from the map below.
 */
const PROXIMITY_MASTER_SLUGS = new Map([
  ["proximity01", "proximity-01"],
  ["proximity01_77e2a5ac", "proximity-02"],
  ["proximity01_31af01cb", "proximity-03"],
  ["proximity01_82c46b37", "proximity-04"],
  ["proximity01_0bec632f", "proximity-05"],
]);

/**
 * Looked up by base key, once no preset fits. Each tour ends at time 1 where it began at time 0.
 * There is none for proximity01, which therefore falls through to the factory tour.
 */
const V1_PROXIMITY_TOURS: ReadonlyMap<string, readonly Waypoint[]> = new Map([
  ["proximity02", waypoints([3, 3, 0], [0.7, 2.7, 0.25], [3, 3.3, 0.5], [5.3, 2.7, 0.75], [3, 3, 1])],
  [
    "proximity03",
    waypoints(
      [5, 3, 0],
      [4.41, 1.59, 0.125],
      [3, 1, 0.25],
      [1.59, 1.59, 0.375],
      [1, 3, 0.5],
      [1.59, 4.41, 0.625],
      [3, 5, 0.75],
      [4.41, 4.41, 0.875],
      [5, 3, 1],
    ),
  ],
  ["proximity04", waypoints([3, 3, 0], [2.3, 2.6, 0.25], [2.6, 3.6, 0.5], [3.6, 3.3, 0.75], [3, 3, 1])],
  ["proximity05", waypoints([3, 3, 0], [3.3, 0.7, 0.25], [2.7, 3, 0.5], [3.3, 5.3, 0.75], [3, 3, 1])],
  [
    "proximity06",
    waypoints(
      [3, 3, 0],
      [4.3, 1.9, 0.13],
      [5, 3, 0.25],
      [4.3, 4.1, 0.37],
      [3, 3, 0.5],
      [1.7, 1.9, 0.63],
      [1, 3, 0.75],
      [1.7, 4.1, 0.87],
      [3, 3, 1],
    ),
  ],
]);

/** Seconds of the modes, each of which was a template of its own. */
const PROXIMITY_BASE_DURATIONS = new Map([
  ["proximity01", 14.3],
  ["proximity02", 12],
  ["proximity03", 16],
  ["proximity04", 20],
  ["proximity05", 11],
  ["proximity06", 14],
]);

/**
 * A mode that can't be parsed counts as proximity01, with 14.3 seconds. One that parses to an
 * unknown base gets that base and duration too, but keeps its own raw key.
 */
export function proximityMode({ mode }: Stored): { rawKey: string; base: string; duration: number } {
  const parsed = parseModeKey(mode);
  // Testing the map here is what lets the lookup of the duration below do without a fallback.
  const base = parsed && PROXIMITY_BASE_DURATIONS.has(parsed.base) ? parsed.base : "proximity01";
  return { rawKey: parsed?.raw ?? "proximity01", base, duration: PROXIMITY_BASE_DURATIONS.get(base)! };
}

/**
 * The raw key goes first because several presets share the beginning proximity01; the base alone
 * could not tell them apart.
 */
function proximityMasterTour(settings: Stored): MasterTour {
  const { rawKey, base } = proximityMode(settings);
  const preset = findPreset(PROXIMITY_PRESETS, PROXIMITY_MASTER_SLUGS, rawKey);
  if (preset) return { stops: stopsOf(preset), from: `the "${preset.name}" master tour (${preset.slug})` };
  const stops = V1_PROXIMITY_TOURS.get(base);
  if (stops) return { stops, from: `v1's default ${base} tour` };
  return { stops: factoryOf(proximity01), from: "the factory AE tour" };
}

function parallaxMasterTour({ mode }: Stored): MasterTour {
  // Compares the mode as it is stored, without parseModeKey. Anything but text becomes "", which
  // has no slug and so leads to the factory tour.
  const preset = findPreset(PARALLAX_PRESETS, PARALLAX_MASTER_SLUGS, isText(mode) ? mode : "");
  if (preset) return { stops: stopsOf(preset), from: `the "${preset.name}" tour (${preset.slug})` };
  return { stops: factoryOf(parallax01), from: "the factory tour" };
}

function gridMasterTour({ mode }: Stored): MasterTour {
  const preset = findPreset(GRID_PRESETS, GRID_MASTER_SLUGS, parseModeKey(mode)?.raw ?? "");
  if (preset) return { stops: stopsOf(preset), from: `the "${preset.name}" master tour (${preset.slug})` };
  return { stops: factoryOf(grid01), from: "the factory tour" };
}

/**
 * Begins with a full stop because it is appended directly to the last sentence of the warning.
 */
const GRID_RACE =
  ". v1 wrote the slot without the gate it used for the ease and kept the workspace copy; which of " +
  "the two won is a race at start-up that the import cannot see";

interface TourRules {
  /**
   * Stands in for a stored tour that is unusable; masterOf is asked only when none is stored.
   */
  factory: readonly Waypoint[];
  masterOf(settings: Stored): MasterTour;
  /** What differs if the person had changed the path of their mode. */
  differing: string;
  /** Said besides. */
  note?: string;
}

/**
 * Returns a new array and appends to the caller's warnings.
 */
function convertCameraTour(
  settings: Stored,
  { factory, masterOf, differing, note = "" }: TourRules,
  warnings: ImportWarning[],
): Waypoint[] {
  const { waypoints: stored } = settings;
  // Only a missing value means that the mode's tour was in use. A stored null goes on to the array
  // check and gets the factory tour.
  if (stored === undefined) {
    const { stops, from } = masterOf(settings);
    warnings.push({
      kind: "tour-from-session-state",
      detail:
        "the row carries no camera tour, so v1 rendered whatever seeded its mode-key slot (that key's " +
        "master or default tour, or the person's own workspace copy if they had edited one); imported " +
        `${from}, so the ${differing} will differ if this person had edited theirs${note}`,
    });
    return copyOf(stops);
  }
  const replaced = (detail: string) => {
    warnings.push({ kind: "tour-replaced", detail });
    return copyOf(factory);
  };
  if (!Array.isArray(stored)) {
    return replaced(`settings.waypoints is ${asJson(stored)}, not an array; the factory tour was used`);
  }
  const tour: Waypoint[] = [];
  for (const [at, stop] of stored.entries()) {
    // A stop that is no object is read as {}, so it fails the number test below instead of
    // throwing here.
    const { c, r, t } = isObject(stop) ? stop : {};
    if (isNumber(c) && isNumber(r) && isNumber(t)) {
      // Picks the three fields by name, so whatever else a stored stop holds is left behind.
      tour.push({ c, r, t });
      continue;
    }
    const fault = isObject(stop)
      ? `has a non-numeric c/r/t (${asJson({ c, r, t })})`
      : `is not an object (${asJson(stop)})`;
    // The index is the place in the stored array, counted before any stop is skipped.
    warnings.push({ kind: "skipped-waypoint", detail: `waypoints[${at}] ${fault}` });
  }
  // Counts what is left after skipping: three stored pins of which two are bad leave 1, so the
  // factory tour is used and both skip warnings stay.
  if (tour.length < 2) {
    return replaced(
      `the saved tour has ${tour.length} usable pin(s); both engines replace a tour of fewer than 2 ` +
        "wholesale with the factory tour, so that is what was used",
    );
  }
  // Sorted on a copy, for the check alone. The check above leaves at least two pins, so both ends
  // exist.
  const byTime = tour.toSorted((a, b) => a.t - b.t);
  const [first, last] = [byTime[0], byTime.at(-1)!];
  // A tour from c 3, r 3 at t 0 to the same place at t 0.9 is still reported, since the last pin
  // must be at exactly 1. The pins are not changed.
  if (last.c !== first.c || last.r !== first.r || last.t !== 1) {
    warnings.push({
      kind: "tour-not-loop-closed",
      detail:
        `the last pin is at c ${last.c}, r ${last.r}, t ${last.t} and the first at c ${first.c}, r ` +
        `${first.r}; v1 repaired such a tour in place while 2.0 only sorts, so this tour will not close ` +
        "cleanly",
    });
  }
  return tour;
}

const tourStep =
  (rules: TourRules): Step =>
  ({ settings, params, warnings }) => {
    params.waypoints = convertCameraTour(settings, rules, warnings);
  };

/**
 * The factory stops are looked up once, when the module loads; the master tour is looked up for
 * each row that needs it.
 */
export const gridTour = tourStep({
  factory: factoryOf(grid01),
  masterOf: gridMasterTour,
  differing: "motion timing",
  note: GRID_RACE,
});
export const parallaxTour = tourStep({
  factory: factoryOf(parallax01),
  masterOf: parallaxMasterTour,
  differing: "camera path",
});
export const proximityTour = tourStep({
  factory: factoryOf(proximity01),
  masterOf: proximityMasterTour,
  differing: "camera path",
});
