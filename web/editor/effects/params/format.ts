import { defaultParamStep, type EffectParam } from "@picture/effects";

/** How a parameter's number is written in its field. */
export function formatEffectParam(param: EffectParam): (value: number) => string {
  const { unit = "", zero } = param;
  const step = defaultParamStep(param);
  const places = step >= 1 ? 0 : step >= 0.1 ? 1 : 2;
  return (value) => {
    const isZero = places === 0 ? Math.round(value) === 0 : value === 0;
    if (zero && isZero) return zero;
    return (places === 0 ? String(Math.round(value) || 0) : value.toFixed(places)) + unit;
  };
}

/** Documents keep some options as they were first written. */
const SPELLINGS = {
  olour: "olor",
  entre: "enter",
  Grey: "Gray",
  grey: "gray",
  neighbour: "neighbor",
  erised: "erized",
};
const OLD_SPELLING = new RegExp(Object.keys(SPELLINGS).join("|"), "g");

/** "floydFine" reads "Floyd Fine". */
export function humanizeOption(text: string): string {
  const spelled = text.replace(OLD_SPELLING, (part) => SPELLINGS[part as keyof typeof SPELLINGS]);
  const spaced = spelled.replace(/(\p{Ll})(?=\p{Lu})/gu, "$1 ");
  return spaced.charAt(0).toUpperCase() + spaced.slice(1);
}
