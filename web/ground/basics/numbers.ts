export const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

export const clamp01 = (value: number) => clamp(value, 0, 1);

/** The nearest whole number within two others. */
export const clampRound = (value: number, low: number, high: number) => clamp(Math.round(value), low, high);

/** Rises from 0 to 1 between two values, slowly at either end. */
export const smoothStep = (from: number, to: number, value: number) => {
  const share = clamp((value - from) / (to - from), 0, 1);
  return share * share * (3 - 2 * share);
};

/** The rest after dividing, which is never below 0. */
export const positiveModulo = (value: number, by: number) => ((value % by) + by) % by;

export const toHundredths = (value: number) => Math.round(value * 100) / 100;

/** As clocks and dates show a number: "05" */
export const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, "0");
