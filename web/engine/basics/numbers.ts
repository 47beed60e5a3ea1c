export const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

/** The rest after dividing, which is never below 0. */
export const modulo = (value: number, by: number) => ((value % by) + by) % by;
