/** What a channel of sound measures, as amplitudes: 1 is full scale. */
export interface ChannelLevel {
  readonly rms: number;
  readonly peak: number;
}
export type StereoLevels = readonly [ChannelLevel, ChannelLevel];

export const SILENCE: StereoLevels = [
  { rms: 0, peak: 0 },
  { rms: 0, peak: 0 },
];

const METER_MIN_DB = -60;
const METER_MAX_DB = 3;

/** How far a meter is filled, in percent. */
export function meterPercent(amplitude: number): number {
  if (!(amplitude > 0)) return 0;
  const decibels = 20 * Math.log10(amplitude);
  const share = (decibels - METER_MIN_DB) / (METER_MAX_DB - METER_MIN_DB);
  return Math.min(1, Math.max(0, share)) * 100;
}

/** How far a mean level fills a meter. A tone counts as loud as its peak, so that both stand at the same mark. */
export const meanPercent = (rms: number): number => meterPercent(rms * Math.SQRT2);

/** Where the colours of a meter change, in percent. */
export const YELLOW_FROM = 60;
export const RED_FROM = 80;
const RED_PEAK_FROM = 90;

export const peakColor = (percent: number): string =>
  percent >= RED_PEAK_FROM
    ? "var(--color-destructive)"
    : percent >= YELLOW_FROM
      ? "var(--color-warning)"
      : "var(--color-success)";

/** The numbers of one message of the meter: rms and peak of each channel. One channel stands for both. */
export function readLevels(values: ArrayLike<number>): StereoLevels {
  const channel = (at: number): ChannelLevel => ({ rms: values[at] ?? 0, peak: values[at + 1] ?? 0 });
  const left = channel(0);
  return [left, values.length >= 4 ? channel(2) : left];
}

export const AUDIO_SECTION_MIN_DB = -60;
export const AUDIO_SECTION_MAX_DB = 12;

export const clampSectionVolume = (decibels: number): number =>
  Number.isFinite(decibels)
    ? Math.min(AUDIO_SECTION_MAX_DB, Math.max(AUDIO_SECTION_MIN_DB, decibels))
    : AUDIO_SECTION_MIN_DB;

/** The knob points straight up at 0 dB and turns this far to either side. */
const KNOB_REACH = 135;

export const volumeToAngle = (volume: number, min: number, max: number): number =>
  volume >= 0 ? Math.min(1, volume / max) * KNOB_REACH : -Math.min(1, volume / min) * KNOB_REACH;

export function angleToVolume(degrees: number, min: number, max: number): number {
  const angle = Math.min(KNOB_REACH, Math.max(-KNOB_REACH, degrees));
  return angle >= 0 ? (angle / KNOB_REACH) * max : (-angle / KNOB_REACH) * min;
}

export const FADER_DB = 60;

/** How far below its top a fader's handle stands, in percent. */
export const volumeToFader = (volume: number): number =>
  ((FADER_DB - Math.min(FADER_DB, Math.max(-FADER_DB, volume))) / (2 * FADER_DB)) * 100;

export const faderToVolume = (percent: number): number =>
  FADER_DB - (Math.min(100, Math.max(0, percent)) / 100) * 2 * FADER_DB;
