/*
 * Tables the families drawn in space: the keys to read from a row's settings, the notes on keys
 * that don't belong, and the steps that convert the row. Three families look at the row's mode
 * before the steps run: it picks a preset for the orbit and a variant for the tour, and for the
 * book it only decides on a warning. The order of the steps matters, since fadeColour needs the
 * fade that an earlier step wrote and warnings come out in step order.
 */
import { magazine03 } from "@templates/families/magazine03/family";
import { orbit01 } from "@templates/families/orbit01/family";
import { ORBIT_PRESETS } from "@templates/families/orbit01/presets";
import { TOUR_SPIN_EASING, tour01 } from "@templates/families/tour01/family";
import { flatColourOf } from "../background";
import { parseModeKey } from "../mode-key";
import type { ImportWarning } from "../record";
import type { Stored } from "../values";
import {
  CAROUSEL_KEYS,
  type FamilyRules,
  keys,
  notes,
  OFF_ON,
  ON_OFF,
  SIDES,
  type Step,
  TURNS,
  unknown,
} from "./rules";
import {
  badValue,
  fadeBeside,
  fadeColour,
  fadeFirst,
  fadeOfGlobe,
  fadeOfTour,
  inheritedCurve,
  numbers,
  options,
  ringRadius,
  soloLost,
  soloWord,
  strays,
  turn,
  turnOfOrbit,
  turnOrSeed,
} from "./steps";

/**
 * Closes the notes on values that changed the picture in v1 and aren't carried over. It is only
 * text: no step acts on it, and a row with such a note still gets its full set of parameters.
 */
const HELD_BACK = "so the row is held back";

/** v1 drew all families in space with one program, which read these for each of them. */
const tilted = (family: string) =>
  notes(
    "rotationX rotationY rotationZ",
    `not inert: v1 tilts the whole scene by it and the 2.0 ${family} has no rotation, ${HELD_BACK}`,
  );
/**
 * The families that use this add their own clause on ignoring the key. The deck uses it for
 * minScale alone, because maxScale is one of the numbers that the deck reads.
 */
const DEPTH_RAMP = "a key of the globe's depth ramp";
const STEPPED = "a key of the globe's stepped motion";
/**
 * For a solo found inside the params, which strays reports; the solo beside them is left to the
 * solo steps. The deck does without this note because solo is one of its options, so a usable
 * value is taken over instead of reported.
 */
const soloParam = notes("solo", "v1 reads solo beside the params, and as a param for the deck only");

/** An orbit without some of its settings had those of its own mode, not those of the first. */
function orbitBase({ mode }: Stored) {
  // The mode's base and the preset's slug differ by a hyphen: a base of orbit05 is looked up as
  // orbit-05. If the mode doesn't parse, the optional chain skips the replace as well, so the slug
  // is undefined and the defaults are used.
  const slug = parseModeKey(mode)?.base.replace(/^orbit/, "orbit-");
  const preset = ORBIT_PRESETS.find((one) => one.slug === slug);
  // A preset's params are used instead of the defaults, not merged over them, so a preset has to
  // be complete. mergeBase tells which of the two sets the row began with.
  return { params: preset?.params ?? orbit01.defaults, mergeBase: preset?.slug ?? "defaults" };
}

/**
 * This table and the next need the same keys, because tourBase looks up both with one variant.
 */
const TOUR_VARIANT_DURATIONS = { wip3d01: 22.7, wip3d02: 9.83 };
/**
 * The first variant takes its curve from the family's defaults and so follows any change to them;
 * the second has its own.
 */
const TOUR_VARIANT_EASES = { wip3d01: tour01.defaults.bezier, wip3d02: TOUR_SPIN_EASING };

function tourBase({ mode }: Stored) {
  // Only an exact wip3d02 selects the second variant. Any other base, or a mode that doesn't
  // parse, becomes wip3d01 without a warning, so the lookups below always find an entry.
  const variant = parseModeKey(mode)?.base === "wip3d02" ? "wip3d02" : "wip3d01";
  const [duration, bezier] = [TOUR_VARIANT_DURATIONS[variant], TOUR_VARIANT_EASES[variant]];
  // The three values follow the spread so that they override the defaults. They are only a start:
  // a wip3d02 row begins with a duration of 9.83, and a numeric duration in its params replaces
  // that in the numbers step. No step writes variant, so that choice is final.
  return { params: { ...tour01.defaults, variant, duration, bezier } };
}

const mirroredScreens: Step = ({ bag, warnings }) => {
  // Other values pass without a warning, and strays stays silent too, because the tour lists
  // flipImage as special. No other step of the tour reports this key.
  if (bag.flipImage !== "on") return;
  const detail = `not inert: v1 mirrored this row's screens, which the 2.0 tour cannot show, ${HELD_BACK}`;
  warnings.push({ kind: "dropped-param", key: "flipImage", detail });
};

/** There were two books: the older one wasn't drawn in space. */
function bookBase({ mode }: Stored, warnings: ImportWarning[]) {
  const key = parseModeKey(mode);
  // A mode that doesn't parse gets no warning here; only a key that parses and isn't marked webgl
  // counts as the older book.
  if (key && !key.webgl) {
    const detail =
      `${key.raw} is the retired canvas-2D book, whose params do not map onto the WebGL book; the row ` +
      "is held back rather than converted into a different animation";
    // The warning doesn't end the conversion: the defaults are returned either way and the steps
    // still run, so the warning is what tells such a row apart.
    warnings.push(badValue("mode", detail));
  }
  return { params: magazine03.defaults };
}

const plainFadeColour: Step = ({ settings, params }) => {
  // The book reads no fade amount, so its colour comes from the settings alone, whereas fadeColour
  // also passes on a fade.
  params.fadeBg = flatColourOf(settings);
};

const soloLostIn = (family: string) =>
  soloLost(
    `not inert: v1 hides all cards of this row but the active one, which the 2.0 ${family} cannot show, ${HELD_BACK}`,
  );

/** The families that are drawn in space. */
export const SPACE_FAMILIES: Readonly<Record<string, FamilyRules>> = {
  globe01: {
    kind: "globe",
    name: "globe",
    numbers: keys(
      "count radius minScale maxScale distance perspective fade cornerRadius offsetX offsetY " +
        "rotationX rotationY rotationZ cycles duration delay cycleDeg stops",
    ),
    options: {
      direction: TURNS,
      axis: ["y", "x", "z"],
      motion: ["continuous", "stepped"],
      autoFaceCamera: ON_OFF,
      backface: ["show", "hide"],
      flipImage: OFF_ON,
    },
    leftovers: {
      ...notes(CAROUSEL_KEYS, "a carousel key that came along when the row was duplicated"),
      ...soloParam,
      planeSize: "a size key of other families; the globe sizes its cards by minScale and maxScale",
    },
    unknown: unknown.notKnown("globe"),
    kept: "the default",
    curve: "globe's linear default",
    steps: [numbers, options, strays, fadeOfGlobe, soloWord(), inheritedCurve, fadeColour],
  },
  orbit01: {
    kind: "orbit",
    name: "orbit",
    begin: orbitBase,
    numbers: keys(
      "count planeSize cornerRadius rotationX rotationY rotationZ perspective offsetX offsetY cycles duration delay",
    ),
    special: ["orbitRadius", "radius", "direction"],
    leftovers: {
      ...notes(CAROUSEL_KEYS, "a carousel key that came along when the row was duplicated"),
      ...notes("minScale maxScale", `${DEPTH_RAMP}, which the orbit ignores`),
      ...notes("motion stops", `${STEPPED}, which the orbit ignores`),
      ...soloParam,
    },
    unknown: "not an orbit param in 2.0 and not a known stray — worth a look",
    curve: 'v1\'s global "Flow" default',
    steps: [
      numbers,
      ringRadius,
      strays,
      turnOfOrbit,
      soloWord('; kept "off"'),
      fadeBeside,
      inheritedCurve,
      fadeColour,
    ],
  },
  ring3d01: {
    kind: "ring3d",
    name: "ring",
    numbers: keys(
      "count planeSize cornerRadius rotationX rotationY rotationZ distance perspective offsetX offsetY " +
        "cycles duration delay",
    ),
    options: {
      axis: ["horizontal", "vertical"],
      flipImage: OFF_ON,
      backface: ["show", "hide"],
      surface: ["flat", "cylinder"],
    },
    special: ["orbitRadius", "radius", "direction"],
    inert: [...CAROUSEL_KEYS, ...keys("minScale maxScale motion stops solo")],
    unknown: unknown.notInert("ring3d"),
    curve: "ring3d's linear default",
    steps: [
      numbers,
      options,
      ringRadius,
      strays,
      turnOrSeed,
      soloWord('; kept "off"'),
      fadeBeside,
      inheritedCurve,
      fadeColour,
    ],
  },
  field01: {
    kind: "field",
    name: "field",
    numbers: keys(
      "count spread planeSize farZ nearZ distance perspective cornerRadius offsetX offsetY " +
        "cycles duration cycleDeg delay",
    ),
    special: ["fade", "direction"],
    leftovers: {
      radius:
        "v1 makes an orbit radius of it, which the field never reads: it places cards by spread, nearZ and farZ",
      orbitRadius: "v1 computes it for every scene, and the field never reads it",
      ...notes("minScale maxScale", `${DEPTH_RAMP}, which the field ignores`),
      axis: "a globe and ring key that the field skips",
      ...notes("motion stops", `${STEPPED}; the field always moves continuously`),
      flipImage: "a globe and spiral toggle; field cards face the camera, so mirroring means nothing",
      backface: "a globe toggle; field cards always face the camera",
      autoFaceCamera: "a globe toggle; field cards are fixed to face the camera",
      ...soloParam,
    },
    lost: tilted("field"),
    unknown: unknown.notKnown("field"),
    curve: "field's linear default",
    steps: [numbers, fadeFirst, turn, strays, soloLostIn("field"), inheritedCurve, fadeColour],
  },
  cardflip01: {
    kind: "cardflip",
    name: "deck",
    numbers: keys(
      "count planeSize cornerRadius distance perspective gap maxScale tilt cycles duration delay",
    ),
    options: {
      direction: SIDES,
      flipAxis: ["vertical", "horizontal"],
      twoSided: OFF_ON,
      solo: OFF_ON,
    },
    special: ["fade"],
    inert: CAROUSEL_KEYS,
    leftovers: {
      ...notes(
        "radius orbitRadius",
        "v1 makes an orbit radius of it, which the deck never reads: it places cards by the gap fraction",
      ),
      minScale: `${DEPTH_RAMP}, which the deck ignores`,
      axis: "a globe and ring key; the deck scrolls by its own four-way direction",
      ...notes("motion stops", `${STEPPED}, which the deck never reads`),
      flipImage: "a globe and spiral toggle; deck flips are its own flipAxis",
      backface: "a globe toggle; deck backs are its twoSided toggle",
      autoFaceCamera: "a globe toggle; deck cards face the camera by construction",
    },
    lost: {
      ...notes(
        "offsetX offsetY",
        `not inert: v1 shifts the whole scene by it, and the import does not carry a leaked value, ${HELD_BACK}`,
      ),
      ...tilted("deck"),
    },
    unknown: "not a deck param in 2.0 and not one of the three proven-inert keys — worth a look",
    curve: "deck's Flow default",
    steps: [numbers, options, fadeFirst, strays, inheritedCurve, fadeColour],
  },
  spiral01: {
    kind: "spiral",
    name: "spiral",
    numbers: keys(
      "count radius turns height wobble planeSize distance perspective cornerRadius offsetX offsetY " +
        "cycles duration cycleDeg delay",
    ),
    options: { cameraView: ["side", "down"], autoFaceCamera: ON_OFF, flipImage: OFF_ON },
    special: ["fade", "direction"],
    inert: ["distribution"],
    leftovers: {
      ...notes(CAROUSEL_KEYS, "a carousel key that came along when the row was duplicated"),
      orbitRadius: "the spiral's radius never falls back to it",
      ...notes("minScale maxScale", `${DEPTH_RAMP}, which the spiral ignores`),
      axis: "a globe and ring key; the spiral turns in its own way",
      ...notes("motion stops", `${STEPPED}; the spiral always moves continuously`),
      backface: "a globe toggle; spiral cards face by their own autoFaceCamera",
    },
    lost: tilted("spiral"),
    unknown: "not a spiral param in 2.0 and not the one proven-inert key — worth a look",
    curve: "spiral's default",
    steps: [numbers, options, fadeFirst, turn, strays, soloLostIn("spiral"), inheritedCurve, fadeColour],
  },
  tour01: {
    kind: "tour",
    name: "tour",
    begin: tourBase,
    numbers: keys("planeSize cornerRadius cycles duration delay"),
    special: ["fade", "direction", "flipImage"],
    leftovers: {
      count: "the tour's scene counts its distinct screens itself",
      perspective: "the tour's camera has a fixed perspective and ignores the slider",
    },
    unknown: unknown.notKnown("tour"),
    // A function because the text depends on the row: tourBase sets variant before the steps run,
    // so a wip3d02 row yields "wip3d02's default". The curve step pairs this text with the bezier
    // that tourBase chose for the same variant, so the two agree.
    curve: ({ variant }) => `${variant}'s default`,
    steps: [numbers, fadeOfTour, turn, mirroredScreens, strays, inheritedCurve],
  },
  carousel3d01: {
    kind: "carousel3d",
    name: "carousel3d",
    numbers: keys(
      "count planeSize cornerRadius orbitRadius distance perspective rotationX rotationY rotationZ " +
        "offsetX offsetY cycles duration cycleDeg delay",
    ),
    special: ["direction"],
    unknown: unknown.notKnown("carousel3d"),
    curve: "carousel3d's default",
    steps: [
      numbers,
      turn,
      strays,
      fadeBeside,
      soloLost(
        `not inert: v1 renders one card for this row, which the 2.0 carousel3d cannot show, ${HELD_BACK}`,
        "; treated as false",
      ),
      inheritedCurve,
    ],
  },
  magazine03: {
    kind: "book",
    name: "book",
    begin: bookBase,
    numbers: keys(
      "planeSize thickness perspective distance rotationX rotationY rotationZ offsetX offsetY " +
        "lightIntensity lightAngle lightHeight cycles duration cycleDeg delay",
    ),
    options: {
      spineWidth: ["from image", "manual"],
      foredge: ["lines", "image"],
      finish: ["flat", "matte", "glossy"],
    },
    special: ["direction"],
    unknown: unknown.noStrays("book"),
    curve: "the book's linear default",
    steps: [numbers, options, strays, turnOrSeed, inheritedCurve, plainFadeColour],
  },
};
