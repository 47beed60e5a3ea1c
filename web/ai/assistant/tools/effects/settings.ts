/*
 * Checks the settings that a model gives against a look's own parameters and returns values ready
 * to be applied. Unknown and hidden keys are refused first, then each given value is read by the
 * kind of its parameter.
 */
import { isRecord } from "@contracts/values";
import type { EffectDefinition, EffectParam, EffectParams, EffectValue } from "@picture/effects";
import { colorToHex, quoted, requireNumberArg, velkParseColor } from "../protocol/arguments";

/**
 * Parsing and writing back gives every colour one notation. It takes a single parameter, so the
 * index that map also passes has no effect.
 */
const hex = (value: unknown) => colorToHex(velkParseColor(value));

function readValue({ key, kind, min, max, options }: EffectParam, value: unknown): EffectValue {
  switch (kind) {
    case "number":
      return requireNumberArg(value, key, [min ?? -1e6, max ?? 1e6]);
    case "bool":
      if (typeof value !== "boolean") throw new Error(`"${key}" must be true or false`);
      return value;
    case "color":
      return hex(value);
    case "colors":
      if (!Array.isArray(value) || !value.length) throw new Error(`"${key}" must be a list of colours`);
      // A list that is too long is cut, not refused: with max 3, five colours become the first
      // three. Without a max, slice keeps them all.
      return value.slice(0, max).map(hex);
    // The remaining kinds are choices. Capitals don't matter in the argument, but the option is
    // returned in its own spelling: "SOFT" would give "Soft".
    default: {
      const said = String(value).toLowerCase();
      const known = options?.find((option) => option.toLowerCase() === said);
      if (known === undefined) throw new Error(`"${key}" is one of ${options?.join(", ")}`);
      return known;
    }
  }
}

/** The settings that a model gives a look, each within what its panel allows. */
export function readEffectSettings({ label, params }: EffectDefinition, settings: unknown): EffectParams {
  if (!isRecord(settings)) return {};
  const shown = params.filter(({ hidden }) => !hidden);
  const unknown = Object.keys(settings).filter((key) => !shown.some((param) => param.key === key));
  if (unknown.length) {
    const known = shown.map(({ key }) => key).join(", ");
    throw new Error(`${quoted(label)} has no setting ${unknown.join(", ")}. Settings: ${known}`);
  }
  // Only keys that the settings themselves hold are read, so a missing one is left out and not
  // read as undefined. The result follows the order of the parameters.
  return Object.fromEntries(
    shown
      .filter(({ key }) => Object.hasOwn(settings, key))
      .map((param) => [param.key, readValue(param, settings[param.key])]),
  );
}
