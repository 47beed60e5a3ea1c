/*
 * Builds a lookup from a family's id to a converter that turns a row's untyped settings into a
 * full set of parameters plus warnings. A converter takes its starting parameters from the rules'
 * begin or from the family's defaults, then runs the rules' steps in order over one shared
 * conversion object. Unusable settings become warnings, and the starting values stand in for them.
 */
import { FAMILIES } from "@templates/families/index";
import type { FamilyConversion, FamilyConverter, ImportFamilyKind, ImportWarning } from "../record";
import { isObject, objectOr } from "../values";
import { FLAT_FAMILIES } from "./flat";
import type { Conversion, FamilyRules } from "./rules";
import { SPACE_FAMILIES } from "./space";
import { badValue } from "./steps";

function convertFamilySettings(family: string, rules: FamilyRules, stored: unknown): FamilyConversion {
  const warnings: ImportWarning[] = [];
  const notObject = (key: string, outcome: string) => {
    warnings.push(badValue(key, `not an object; ${outcome}`));
  };
  if (!isObject(stored)) notObject("settings", `converted to a default ${rules.name}`);
  const settings = objectOr(stored);
  const { params: initial, mergeBase } = rules.begin?.(settings, warnings) ?? {
    params: FAMILIES.get(family)!.defaults,
  };
  // Cloned because the steps write into params, while the starting values are shared by all rows
  // of the family.
  const params: Record<string, unknown> = structuredClone(initial);
  if (settings.params !== undefined && !isObject(settings.params))
    notObject("params", "every param defaulted");
  const conversion: Conversion = { rules, settings, bag: objectOr(settings.params), params, warnings };
  for (const step of rules.steps) step(conversion);
  return { family, params, warnings, ...(mergeBase && { mergeBase }) };
}

interface ConvertedFamily {
  kind: ImportFamilyKind;
  convertFamilySettings: FamilyConverter;
}

/** What turns a row's settings into the parameters of a family, by the family's id. */
export const V1_FAMILY_CONVERTERS: ReadonlyMap<string, ConvertedFamily> = new Map(
  Object.entries({ ...FLAT_FAMILIES, ...SPACE_FAMILIES }).map(([family, rules]) => [
    family,
    { kind: rules.kind, convertFamilySettings: (settings) => convertFamilySettings(family, rules, settings) },
  ]),
);
