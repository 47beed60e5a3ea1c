/*
 * Provides the steps from which a family's conversion is put together. They read the stored
 * values, write usable ones into the shared params and push warnings onto a shared list. Params
 * are complete before the first step, so a step can pass over an absent value and leave the
 * starting one. Fade and direction can be stored twice, in the bag of the animation and beside it
 * in the settings, and the steps for them differ in which one wins and in what gets reported.
 */
import type { BezierEasing } from "@templates/draw/easing";
import { fadeColourOf } from "../background";
import type { ImportWarning } from "../record";
import { asJson, isNumber } from "../values";
import { convertFamilyEase } from "./curve";
import type { Step } from "./rules";

export const badValue = (key: string, detail: string): ImportWarning => ({ kind: "bad-value", key, detail });
const noNumber = (value: unknown) => `expected a number, got ${asJson(value)}`;
const noFlag = (value: unknown) => `expected a boolean, got ${asJson(value)}`;

export const numbers: Step = ({ rules, bag, params, warnings }) => {
  for (const key of rules.numbers) {
    const value = bag[key];
    if (value === undefined) continue;
    // The warning quotes the value that stands in params, unless the family has its own words for
    // it, as the globe has with "the default".
    if (isNumber(value)) params[key] = value;
    else warnings.push(badValue(key, `${noNumber(value)}; kept ${rules.kept ?? asJson(params[key])}`));
  }
};

export const options: Step = ({ rules, bag, params, warnings }) => {
  for (const [key, allowed] of Object.entries(rules.options ?? {})) {
    const value = bag[key];
    if (value === undefined) continue;
    // The match is exact and the cast only satisfies the type check: where "on" is allowed, "On"
    // or true is reported and the starting value stays.
    if (allowed.includes(value as string)) params[key] = value;
    else {
      const detail = `expected one of ${allowed.join("|")}, got ${asJson(value)}; kept ${asJson(params[key])}`;
      warnings.push(badValue(key, detail));
    }
  }
};

/**
 * The own-property check matters because the keys come from stored data: a stray key named
 * "constructor" would otherwise find a member inherited from Object.prototype instead of a note.
 */
const ownNote = (notes: Readonly<Record<string, string>> | undefined, key: string) =>
  notes && Object.hasOwn(notes, key) ? notes[key] : undefined;

/** Reports what else the settings hold. */
export const strays: Step = ({ rules, bag, warnings }) => {
  // Keys that other steps read or that are known to do nothing. A special key is skipped whatever
  // it holds, so reporting a bad value is up to the step that reads it.
  const silent = new Set([
    ...rules.numbers,
    ...Object.keys(rules.options ?? {}),
    ...(rules.special ?? []),
    ...(rules.inert ?? []),
  ]);
  for (const key of Object.keys(bag)) {
    if (silent.has(key)) continue;
    // A leftover note comes before a lost one, and only a leftover marks the warning as inert:
    // motion on an orbit row is inert, rotationX on a field row isn't.
    const leftover = ownNote(rules.leftovers, key);
    warnings.push({
      kind: "dropped-param",
      key,
      detail: leftover ?? ownNote(rules.lost, key) ?? rules.unknown,
      ...(leftover && { inert: true }),
    });
  }
};

const curve =
  (isInherited: boolean): Step =>
  ({ rules, settings, params, warnings }) => {
    const name = typeof rules.curve === "function" ? rules.curve(params) : rules.curve!;
    // Taken before bezier is overwritten, so this is the curve that the conversion began with,
    // which for the tour depends on the variant.
    const standard = params.bezier as BezierEasing;
    params.bezier = convertFamilyEase(settings.bezier, warnings, { standard, name, isInherited });
  };

export const ownCurve = curve(false);
/** Without one a row moved by the curve of its mode. */
export const inheritedCurve = curve(true);

/** The one colour into which cards fade. */
export const fadeColour: Step = ({ settings, params, warnings }) => {
  // Has to run after the step that sets the fade. A fade of 0 counts as present, so depthFade is
  // consulted only where fade is null or undefined.
  const fade = params.fade ?? params.depthFade;
  params.fadeBg = fadeColourOf(settings, isNumber(fade) ? fade : 0, warnings);
};

// Whether only the card in front shows.

export const soloFlag: Step = ({ settings: { solo }, params, warnings }) => {
  if (typeof solo === "boolean") params.solo = solo;
  else if (solo !== undefined) warnings.push(badValue("solo", `${noFlag(solo)}; kept false`));
};

export const soloWord =
  (kept = ""): Step =>
  ({ settings: { solo }, params, warnings }) => {
    if (typeof solo === "boolean") params.solo = solo ? "on" : "off";
    else if (solo !== undefined) warnings.push(badValue("solo", noFlag(solo) + kept));
  };

export const soloLost =
  (detail: string, kept = ""): Step =>
  ({ settings: { solo }, warnings }) => {
    // True is a loss to report, false or absent needs no word, and anything else is a bad value.
    // Params are never touched.
    if (solo === true) warnings.push({ kind: "dropped-param", key: "solo", detail });
    else if (solo !== undefined && solo !== false) warnings.push(badValue("solo", noFlag(solo) + kept));
  };

// How much cards fade: among the parameters of the animation, beside them, or both.

const beside =
  (into: string, whenAbsent?: ImportWarning): Step =>
  ({ settings, params, warnings }) => {
    const { depthFade } = settings;
    if (isNumber(depthFade)) params[into] = depthFade;
    else if (depthFade !== undefined) warnings.push(badValue("depthFade", `${noNumber(depthFade)}; kept 0`));
    else if (whenAbsent) warnings.push({ ...whenAbsent });
  };

export const depthFade = beside("depthFade");

/**
 * Used only when depthFade is absent, not when it is malformed. This one object serves all rows,
 * so beside pushes a copy of it.
 */
export const fadeBeside = beside("fade", {
  kind: "fade-from-master",
  detail:
    "the row carries no depthFade; v1 showed whatever seeded its mode key's slot (the admin master's " +
    "authored fade, which is not 0 on 5 of the 16 orbit masters, 10 of the 25 ring3d masters and 3 " +
    "of the 5 carousel3d masters, or the person's own workspace value), which the import does not " +
    "read — kept the default",
});

export const fadeFirst: Step = (conversion) => {
  const { bag, params, warnings } = conversion;
  if (isNumber(bag.fade)) {
    params.fade = bag.fade;
    return;
  }
  if (bag.fade !== undefined) {
    const detail = `${noNumber(bag.fade)}; v1 falls back to the top-level depthFade seed, and so does the import`;
    warnings.push(badValue("fade", detail));
  }
  // Reached when the bag has no usable fade. A fade of "x" with a depthFade of 0.4 gives 0.4 and
  // one warning; if depthFade is malformed too, there are two warnings and the starting fade
  // stays.
  beside("fade")(conversion);
};

export const fadeOfTour: Step = ({ bag, settings, params, warnings }) => {
  // Unlike in fadeFirst, depthFade counts only when the bag has no fade at all; a malformed one is
  // reported and the starting value stays.
  if (bag.fade === undefined) {
    if (isNumber(settings.depthFade)) params.fade = settings.depthFade;
  } else if (isNumber(bag.fade)) params.fade = bag.fade;
  else warnings.push(badValue("fade", `${noNumber(bag.fade)}; kept 0`));
};

export const fadeOfGlobe: Step = ({ bag, settings: { depthFade: seed }, params, warnings }) => {
  // The globe lists fade among its numbers, so a fade in the bag has already been written or
  // reported by that step.
  if (bag.fade !== undefined || seed === undefined) return;
  if (isNumber(seed)) params.fade = seed;
  else {
    const detail = `params.fade is absent and the top-level depthFade is ${asJson(seed)}, not a number; kept 0`;
    warnings.push(badValue("depthFade", detail));
  }
};

// Which way it goes: a word among the parameters of the animation, 1 or -1 beside them, or both.

const isTurn = (value: unknown) => value === "forward" || value === "reverse";
const turnOfSeed = (seed: unknown) => (seed === -1 ? "reverse" : "forward");
const isSeed = (seed: unknown) => seed === 1 || seed === -1;
const SEED_NOTE = "v1 treats anything but -1 as forward";
const noSeed = (seed: unknown, kept: string) =>
  badValue(
    "direction",
    `expected the numeric seed 1 or -1, got ${asJson(seed)}; kept ${kept} (${SEED_NOTE})`,
  );

/** Rows of these families all carry the same number, which says nothing. */
export const constantDirection: Step = ({ rules, settings: { direction }, params, warnings }) => {
  if (direction === undefined || direction === 1) return;
  warnings.push({
    kind: "unexpected-direction",
    detail:
      `top-level direction is ${asJson(direction)}, not the constant 1 every ${rules.kind} row ` +
      `carries; params.direction (${asJson(params.direction)}) was used`,
  });
};

export const numericDirection: Step = ({ settings: { direction }, params, warnings }) => {
  if (isSeed(direction)) params.direction = direction;
  else if (direction !== undefined) warnings.push(noSeed(direction, "forward"));
};

const turnByWord =
  (isNoted: boolean): Step =>
  ({ bag, settings, params, warnings }) => {
    const [word, seed] = [bag.direction, settings.direction];
    if (isTurn(word)) {
      params.direction = word;
      // Noted for any usable word, even if the seed agrees with it or is absent.
      if (isNoted) {
        const detail =
          `params.direction is ${asJson(word)} and the top-level seed ${asJson(seed)}; v1 gives the text ` +
          "precedence, and so does the import";
        warnings.push({ kind: "shadowing-param", key: "direction", detail });
      }
      return;
    }
    if (word !== undefined) {
      const detail = `${asJson(word)} is not exactly forward or reverse, as v1 requires; the top-level seed was used`;
      warnings.push(badValue("direction", detail));
    }
    // Also runs when word and seed are both absent, so the starting direction gives way to
    // "forward". The word "Reverse" with a seed of -1 gives "reverse" and one warning, about the
    // word.
    params.direction = turnOfSeed(seed);
    if (seed !== undefined && !isSeed(seed)) warnings.push(noSeed(seed, '"forward"'));
  };

export const turn = turnByWord(false);
export const turnOfOrbit = turnByWord(true);

export const turnOrSeed: Step = ({ bag, settings, params, warnings }) => {
  const [word, seed] = [bag.direction, settings.direction];
  params.direction = isTurn(word) ? word : turnOfSeed(seed);
  // Warns once, and only if the seed is present and neither value is usable. The word "left" with
  // a seed of -1 gives "reverse" silently; with a seed of 5 it gives "forward" and a warning.
  if (isTurn(word) || seed === undefined || isSeed(seed)) return;
  const detail =
    `neither params.direction (${asJson(word)}) nor the top-level seed (${asJson(seed)}) is usable; ` +
    `kept "forward" (${SEED_NOTE})`;
  warnings.push(badValue("direction", detail));
};

/** Rows can hold the radius of another family beside that of the ring; the other one counted. */
export const ringRadius: Step = ({ bag, params, warnings }) => {
  const { radius, orbitRadius } = bag;
  // A radius of 3 beside an orbitRadius of 5 gives 3 and a warning, which is also pushed when
  // orbitRadius is absent. A radius that isn't a number is passed over and orbitRadius decides.
  if (isNumber(radius)) {
    params.orbitRadius = radius;
    const detail =
      `the row carries a leaked radius (${radius}) beside its orbitRadius (${asJson(orbitRadius)}); v1 ` +
      "uses the radius in preference, and so does the import";
    warnings.push({ kind: "shadowing-param", key: "radius", detail });
  } else if (isNumber(orbitRadius)) params.orbitRadius = orbitRadius;
  else if (orbitRadius !== undefined) {
    warnings.push(badValue("orbitRadius", `${noNumber(orbitRadius)}; kept ${asJson(params.orbitRadius)}`));
  }
};
