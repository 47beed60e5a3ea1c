/*
 * Holds the rules by which rows of the flat families become parameters. Each family is an entry of
 * data, with its numeric keys, its options, the leftovers it knows and an ordered list of steps.
 * Steps share one conversion object: they read the stored settings and the bag, and write
 * parameters and warnings. Their order matters, because some prepare the bag for later ones and
 * others judge what earlier ones have written. The steps defined here cover what only a single
 * family needs; the common ones are imported.
 */
import type { BezierEasing } from "@templates/draw/easing";
import { isFactoryProximityEasing, isFactoryTour } from "@templates/families/proximity01/camera";
import { proximity01 } from "@templates/families/proximity01/family";
import { parseModeKey } from "../mode-key";
import { asJson, hasText, isNumber, type Stored } from "../values";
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
  constantDirection,
  depthFade,
  fadeColour,
  numbers,
  numericDirection,
  options,
  ownCurve,
  soloFlag,
  strays,
} from "./steps";
import { gridTour, parallaxTour, proximityMode, proximityTour } from "./tour";

/**
 * Gives each carousel key the same note, with the family's name in it. The result is spread into a
 * family's leftovers, where an entry written after it wins if the key is the same.
 */
const fromCarousel = (name: string) =>
  notes(CAROUSEL_KEYS, `a carousel key that came along when the row was duplicated; ${name} never reads it`);
/**
 * Kept apart from the carousel keys because the reason differs, and a note is meant to say why a
 * key can be ignored.
 */
const pulse = (name: string) =>
  notes(
    "pulse",
    `left in the shared parameter bag by a slider that has been removed; ${name} never reads it`,
  );

const FITS = ["fit", "fill"];

/**
 * The usual order for families without rules of their own. It also fixes the order of the
 * warnings: unusable values first, then keys that are left over, then the curve.
 */
const FEW_STEPS = [numbers, options, strays, ownCurve];

/** A start of the belt that carousels no longer have. One that nobody changed says nothing. */
const withoutStartAlign: Step = (conversion) => {
  // Taking the rest makes a new bag, so the stored row stays as it was. Any start other than
  // "default" remains in the bag, and the stray check then reports it: "left" gives a
  // dropped-param warning. For that this step must come before the stray check.
  const { startAlign, ...bag } = conversion.bag;
  if (startAlign === "default") conversion.bag = bag;
};

/** While the camera's path and feel are untouched it makes a move of its own, which only one mode did before. */
const bakedPath: Step = ({ settings, params, warnings }) => {
  // The raw key is needed here, since the question is whether the row had exactly the bare key.
  const { rawKey } = proximityMode(settings);
  // The bare key moved along the baked path before too, so nothing changes for it. A row without
  // waypoints has no saved tour that the warning could speak of.
  if (rawKey === "proximity01" || settings.waypoints === undefined) return;
  // This looks at the converted parameters, not at the stored ones, so the tour and curve steps
  // must have run. A proximity03 row with the factory stops and no bezier gets the default curve
  // and is therefore warned about, although it never stored that curve.
  if (!isFactoryTour(params.waypoints) || !isFactoryProximityEasing(params.bezier as BezierEasing)) return;
  warnings.push({
    kind: "baked-path-divergence",
    detail:
      `this saved tour of ${rawKey} equals the factory tour with the default Flow ease; v1 drew such a ` +
      "row along a Catmull–Rom spline through the pins, because it kept its pixel-exact baked path for " +
      "the bare proximity01 key, and 2.0 will draw the baked path",
  });
};

/** Numbers that may be stored as texts; a blank one isn't 0. */
const looseNumber = (value: unknown) =>
  isNumber(value) ? value : hasText(value) && Number.isFinite(Number(value)) ? Number(value) : null;
/**
 * Rounds to six decimals, which removes the noise of binary fractions: 210.00000000000003 becomes
 * 210.
 */
const roundSize = (size: number) => Math.round(size * 1e6) / 1e6;

/** Older rows have one size and spread it with their depth. */
function migrateParallaxSizes(bag: Stored): Stored {
  // The old size may be a text: "300" counts as 300, while " " is no size at all and leaves the
  // family's own sizes in place.
  const size = looseNumber(bag.planeSize);
  // One of the newer sizes is enough to leave the bag alone, so a stored minSize or maxSize is
  // never overwritten. Null counts as absent, which is why both are folded into one check.
  if (size === null || (bag.minSize ?? bag.maxSize ?? null) !== null) return bag;
  // Depth is a percentage, held between 0 and 1 and then halved, so the smaller size can't fall
  // below half. A missing depth counts as 60 and gives 0.3: size 300 becomes 210 and 390. Depth
  // 200 is held at 1 and gives 0.5: 150 and 450. Depth 0 makes both sizes equal.
  const spread = Math.min(1, Math.max(0, (looseNumber(bag.depth) ?? 60) / 100)) / 2;
  // Answers a new bag and leaves the stored one untouched. The old planeSize stays in it, which is
  // why the family lists that key among the inert ones.
  return { ...bag, minSize: roundSize(size * (1 - spread)), maxSize: roundSize(size * (1 + spread)) };
}

/** The mode says how the magazine opens. */
const magazineMode: Step = ({ settings, bag, params }) => {
  // The key may not parse, so it is read with care below: a row without a usable mode opens like a
  // plain magazine, with both flags false.
  const key = parseModeKey(settings.mode);
  params.fullFlip = key?.base === "magazine09";
  // A full flip implies a start at the cover, but not the reverse: magazine09 sets both flags,
  // magazine08 only this one.
  params.coverStart = params.fullFlip || key?.base === "magazine08";
  // Only a magazine09 key with a variant gets this pause, and only if the row has none of its own:
  // "magazine09_0a1b2c3d" gives 0.5, a bare "magazine09" keeps the value it had. A stored null
  // isn't undefined and so prevents it.
  if (bag.coverPause === undefined && params.fullFlip && key?.variant) params.coverPause = 0.5;
};

/**
 * A map takes a key of any type and knows nothing inherited. In a plain object, a stored direction
 * of "constructor" would find something.
 */
const SPIN_TURNS = new Map<unknown, string>([
  ["forward", "forward"],
  ["reverse", "reverse"],
  ["cw", "forward"],
  ["ccw", "reverse"],
]);

/**
 * Both keys are handled here and not by the common option step, because the direction has old
 * words to translate. The family lists them as special.
 */
const spinTurn: Step = ({ bag: { direction, axis }, params, warnings }) => {
  const turn = SPIN_TURNS.get(direction);
  // Absent values stay silent and keep the parameter. Null is present and therefore gets a
  // warning.
  if (turn) params.direction = turn;
  else if (direction !== undefined) {
    // The parameter hasn't been changed on this path, so the message can quote it as the value
    // that was kept.
    const detail =
      `expected forward|reverse (or v1's leaked cw/ccw), got ${asJson(direction)}; kept ` +
      `${asJson(params.direction)}`;
    warnings.push(badValue("direction", detail));
  }
  // No old words exist for the axis: "z" is refused with a warning, and the axis stays at "y" if
  // that was the default.
  if (axis === "y" || axis === "x") params.axis = axis;
  else if (axis !== undefined) {
    warnings.push(badValue("axis", `expected y|x, got ${asJson(axis)}; kept ${asJson(params.axis)}`));
  }
};

/** The families that are drawn flat. */
export const FLAT_FAMILIES: Readonly<Record<string, FamilyRules>> = {
  carousel01: {
    kind: "carousel",
    name: "carousel",
    numbers: keys(
      "count planeSize cornerRadius gap offsetX offsetY cycles duration stagger delay centerScale tilt",
    ),
    options: {
      direction: SIDES,
      scaleCenter: OFF_ON,
      scaleFocus: ["start", "center", "end"],
      tiltStyle: ["off", "fan", "uniform", "alternate"],
    },
    inert: ["pulse"],
    unknown: unknown.notInert("carousel"),
    kept: "the default",
    curve: "the carousel default ease",
    steps: [
      withoutStartAlign,
      numbers,
      options,
      strays,
      soloFlag,
      depthFade,
      constantDirection,
      ownCurve,
      fadeColour,
    ],
  },
  grid01: {
    kind: "grid",
    name: "grid",
    numbers: keys("planeSize cornerRadius gap cycles duration delay zoomAmount breathAmount"),
    options: { zoom: OFF_ON, breath: OFF_ON },
    inert: ["direction", "pulse", ...CAROUSEL_KEYS],
    unknown: unknown.notInert("grid"),
    curve: "grid's default Glide ease",
    steps: [numbers, options, strays, gridTour, ownCurve],
  },
  flicker01: {
    kind: "flicker",
    name: "flicker",
    numbers: keys(
      "count planeSize scaleAmount driftAmount cornerRadius offsetX offsetY cycles duration delay",
    ),
    options: {
      imageFit: FITS,
      pacing: ["equal", "eased"],
      effect: ["off", "scale", "drift"],
      scaleDir: TURNS,
      driftDir: SIDES,
    },
    inert: ["direction", "pulse", ...CAROUSEL_KEYS],
    unknown: unknown.notInert("flicker"),
    curve: "flicker's default Smooth ease",
    steps: FEW_STEPS,
  },
  marquee01: {
    kind: "marquee",
    name: "marquee",
    numbers: keys(
      "lanes count planeSize cornerRadius gap angle offset1 offset2 offset3 offset4 offset5 " +
        "offset6 cycles duration hold stagger",
    ),
    options: {
      motion: ["continuous", "stepped"],
      axis: ["vertical", "horizontal"],
      direction: TURNS,
      alternate: OFF_ON,
    },
    inert: ["pulse", ...CAROUSEL_KEYS],
    unknown: unknown.notInert("marquee"),
    curve: "marquee's default linear ease",
    steps: FEW_STEPS,
  },
  frames01: {
    kind: "frames",
    name: "frames rig",
    numbers: keys("planeSize gap cornerRadius offsetX offsetY duration rowsSkipped sweep hold tilt cycles"),
    inert: ["direction", "startAlign", "pulse", ...CAROUSEL_KEYS],
    unknown: "not a frames param in 2.0 and not one of the six proven-inert keys — worth a look",
    curve: "frames' default AE ease",
    steps: [numbers, strays, numericDirection, ownCurve],
  },
  wheel01: {
    kind: "wheel",
    name: "wheel",
    numbers: keys(
      "count ringRadius thumbSize cornerRadius offsetX offsetY cycles duration cycleDeg delay " +
        "bigScale bigSettle dimAmount",
    ),
    options: { direction: TURNS, spinThumbs: ON_OFF, bigImage: ON_OFF, repeatImages: ON_OFF },
    leftovers: {
      ...fromCarousel("wheel"),
      ...pulse("wheel"),
      planeSize: "a size key of other families; the wheel sizes its thumbnails by thumbSize",
    },
    unknown: unknown.notKnown("wheel"),
    curve: "wheel's default Flow ease",
    steps: FEW_STEPS,
  },
  wipe01: {
    kind: "wipe",
    name: "wipe",
    numbers: keys("count planeSize cornerRadius scale feather cycles duration delay"),
    options: { direction: SIDES, imageFit: FITS },
    leftovers: {
      ...fromCarousel("wipe"),
      ...pulse("wipe"),
      gap: "a key of the grid and marquee families; wipe planes are full-canvas layers without a gap",
    },
    unknown: unknown.notKnown("wipe"),
    curve: "wipe's default Flow ease",
    steps: FEW_STEPS,
  },
  stories01: {
    kind: "stories",
    name: "stories",
    numbers: keys(
      "count bigScale bigDrift cornerRadius thumbSize containerOpacity containerBlur " +
        "selectorPad selectorStroke dimAmount offsetX offsetY cycles duration delay",
    ),
    options: { direction: ["right", "left", "down", "up"], thumbAspect: ["1:1", "3:4", "4:3"] },
    leftovers: {
      ...fromCarousel("stories"),
      ...pulse("stories"),
      planeSize: "a size key of other families; stories sizes its cards by thumbSize and bigScale",
    },
    unknown: unknown.notKnown("stories"),
    curve: "stories' default ease",
    steps: FEW_STEPS,
  },
  proximity01: {
    kind: "proximity",
    name: "proximity",
    // The length depends on the mode, so it is set before any step runs. A bad duration in the row
    // then falls back to the mode's: proximity03 with "9" stays at 16 seconds. The spread copies
    // only the top level, so nested values still belong to the defaults here and mustn't be
    // changed in place.
    begin: (settings) => ({
      params: { ...proximity01.defaults, duration: proximityMode(settings).duration },
    }),
    numbers: keys(
      "count cornerRadius tilt sizeMix minScale maxScale maxDist atmosphere blur duration " +
        "panRange cycles audioReact",
    ),
    options: { buildInOut: OFF_ON, imageFit: FITS },
    inert: ["reveal", "direction", ...CAROUSEL_KEYS],
    unknown: unknown.notInert("proximity"),
    curve: "proximity's default Flow ease",
    steps: [numbers, options, strays, proximityTour, ownCurve, bakedPath],
  },
  parallax01: {
    kind: "parallax",
    name: "parallax",
    numbers: keys("count minSize maxSize cornerRadius spread travel depth fade seed duration delay"),
    inert: ["direction", "scaleCenter", "cycles", "planeSize"],
    unknown: unknown.notInert("parallax"),
    curve: "parallax's default Flow ease",
    steps: [
      (conversion) => {
        // This has to come first: the step for numbers reads minSize and maxSize from the bag, and
        // would otherwise miss the sizes derived from the old one. The bag is replaced, not
        // edited.
        conversion.bag = migrateParallaxSizes(conversion.bag);
      },
      numbers,
      strays,
      parallaxTour,
      ownCurve,
    ],
  },
  drop01: {
    kind: "gravity",
    name: "gravity",
    numbers: keys("count cardSize cornerRadius gravity bounce friction spin tilt duration stagger hold seed"),
    inert: ["direction", "scaleCenter", "cycles"],
    unknown: unknown.notInert("gravity"),
    // Cards fall as they fall: it never had a curve.
    steps: [numbers, strays],
  },
  stack01: {
    kind: "stack",
    name: "stack",
    numbers: keys(
      "count planeSize cornerRadius visible perspective zoom offsetX offsetY cycles duration " +
        "stagger delay",
    ),
    options: { direction: ["down", "up"] },
    unknown: unknown.notKnown("stack"),
    curve: "stack's default Smooth ease",
    steps: [numbers, options, strays, soloFlag, depthFade, constantDirection, ownCurve],
  },
  scaleup01: {
    kind: "scale",
    name: "scale",
    numbers: keys("count planeSize cornerRadius offsetX offsetY duration stagger spin cycles"),
    options: {
      scaleStyle: ["bloom", "recede"],
      growFrom: ["center", "top", "bottom", "left", "right"],
      imageFit: FITS,
    },
    inert: ["spread", "fade"],
    unknown: unknown.notInert("scale"),
    curve: "scale's default snap ease",
    steps: FEW_STEPS,
  },
  flip01: {
    kind: "flip",
    name: "flip",
    numbers: keys("count visible planeSize gap cornerRadius speed"),
    options: { direction: SIDES },
    inert: ["rows", "cycles", "duration", ...CAROUSEL_KEYS],
    unknown: unknown.notInert("flip"),
    curve: "flip's default Ease",
    steps: FEW_STEPS,
  },
  magazine01: {
    kind: "magazine",
    name: "magazine",
    numbers: keys(
      "count pageSize curveAmount restCurve segments lightIntensity lightAmbient perspective " +
        "distance cornerRadius offsetX offsetY cycles duration coverPause flipDuration stagger",
    ),
    unknown: unknown.noStrays("magazine"),
    curve: "magazine's default flip curve",
    steps: [numbers, strays, magazineMode, ownCurve],
  },
  spin01: {
    kind: "spin",
    name: "spin",
    numbers: keys("count imageScale perspective cornerRadius offsetX offsetY cycles duration delay"),
    special: ["direction", "axis"],
    unknown: unknown.noStrays("spin"),
    curve: "spin's default Sweep",
    steps: [numbers, spinTurn, strays, ownCurve],
  },
};
