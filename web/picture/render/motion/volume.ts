/** A volume in decibels after its gain was multiplied; silence is minus infinity. */
export const scaleVolume = (decibels: number, gain: number): number =>
  gain === 1 ? decibels : decibels + 20 * Math.log10(Math.max(0, gain));
