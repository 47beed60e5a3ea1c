import type { TemplateParams } from "@document/world/templates";
import { readParamTracks } from "@templates/draw/tracks";
import type { ManifestParam } from "@templates/registry/controls";
import type { FamilyContents, TemplateFamily } from "@templates/registry/family";
import { colorToHex, quoted, requireNumberArg, velkParseColor } from "../protocol/arguments";

const LONGEST_TEXT = 2000;
/** Characters of a setting that has several values, such as the stops of a camera. */
const LARGEST_SETTING = 10_000;

const keysOf = (control: ManifestParam): string[] =>
  Object.entries(control).flatMap(([name, value]) =>
    /^key|Key$/.test(name) && typeof value === "string" ? value : [],
  );

/** What a value sets, as if it had been chosen in the template's panel. */
function readSetting(
  control: ManifestParam | undefined,
  key: string,
  value: unknown,
  params: TemplateParams,
): TemplateParams {
  switch (control?.kind) {
    case "slider": {
      const number = requireNumberArg(value, key, [control.min, control.max]);
      return control.write ? { ...control.write(number, params) } : { [key]: number };
    }
    case "pair":
      return { [key]: requireNumberArg(value, key, [control.min, control.max]) };
    case "options": {
      const choices = control.options(params).map((option) => option.value);
      const choice = [...choices, ...(control.alsoTakes ?? [])].find(
        (known) => known.toLowerCase() === String(value).toLowerCase(),
      );
      if (choice === undefined) throw new Error(`"${key}" must be one of ${choices.join(", ")}`);
      return control.write ? { ...control.write(choice, params) } : { [key]: choice };
    }
    case "toggle":
      if (typeof value !== "boolean") throw new Error(`"${key}" must be true or false`);
      return { [key]: value };
    case "color":
      if (key !== control.key) break;
      return { [key]: colorToHex(velkParseColor(value)) };
    case "fill":
      if (key !== control.colorKey && key !== control.color2Key) break;
      return { [key]: colorToHex(velkParseColor(value)) };
    case "text":
      if (typeof value !== "string" || value.length > LONGEST_TEXT)
        throw new Error(`"${key}" must be a text of at most ${LONGEST_TEXT} characters`);
      return { [key]: value };
  }
  const known = params[key];
  const isOther = known !== undefined && known !== null && typeof known !== typeof value;
  if (isOther || JSON.stringify(value).length > LARGEST_SETTING)
    throw new Error(`"${key}" can't be ${quoted(value)}`);
  return { [key]: value };
}

/** What the first control sets that takes the value: a finish has a list of its own, and a field for any colour. */
function readWithAny(
  controls: readonly ManifestParam[],
  key: string,
  value: unknown,
  params: TemplateParams,
): TemplateParams {
  if (!controls.length) return readSetting(undefined, key, value, params);
  const refused: unknown[] = [];
  for (const control of controls) {
    try {
      return readSetting(control, key, value, params);
    } catch (error) {
      refused.push(error);
    }
  }
  throw refused[0];
}

/**
 * The settings that a model wants to change, each within what the template's panel allows. Those that are as they were
 * go through unseen: models often send back all that they were told.
 */
export function readTemplateSettings(
  family: TemplateFamily,
  { controls }: FamilyContents,
  shown: TemplateParams,
  given: Record<string, unknown>,
): TemplateParams {
  const params = { ...family.defaults, ...shown };
  const all = controls.flatMap((section) => section.controls);
  let changed: TemplateParams = {};
  // From the top of the panel on: another device has other settings.
  const placeOf = ([key]: [string, unknown]) => all.findIndex((one) => keysOf(one).includes(key));
  for (const [key, value] of Object.entries(given).sort((a, b) => placeOf(a) - placeOf(b))) {
    // Without it the header stands as it does.
    if (key === "postHeader" && value === false) continue;
    const now: unknown = Object.hasOwn(params, key) ? params[key] : undefined;
    if (value === undefined || JSON.stringify(value) === JSON.stringify(now)) continue;
    const known = all.filter((one) => keysOf(one).includes(key));
    if ((!known.length && now === undefined) || key.startsWith("__")) {
      const names = all.flatMap(keysOf).join(", ");
      throw new Error(`No setting ${quoted(key)} in this template. Settings: ${names}`);
    }
    const next = { ...params, ...changed };
    const seen = known.filter((control) => control.when?.(next) ?? true);
    changed = { ...changed, ...readWithAny(seen.length ? seen : known, key, value, next) };
  }
  const tracks = readParamTracks({ ...params, ...changed });
  const held = Object.keys(given).find((key) => Object.hasOwn(changed, key) && Object.hasOwn(tracks, key));
  if (held)
    throw new Error(
      `"${held}" moves by keyframes, which count instead of what it is set to. Change them in paramTracks (get_template), or give paramTracks without "${held}" as well, so that it stands still`,
    );
  return changed;
}
