/*
 * Describes the transform that units start from as a flat record of numbers, and supplies the
 * tables and functions with which an editor shows and changes it. Besides the channels, a record
 * may carry two bit sets, `rows` for the groups shown and `muted` for the groups switched off. The
 * functions that add, remove, show or mute a group return a patch to merge into the record and
 * leave the input alone. `getMotionChannels` translates older-style motions with a single amount
 * into such a record.
 */
import { type AnimatorChannels, TextMotion } from "@document/world/core";

/** The pose that a transform gives its units before they arrive; they come to rest at the defaults. */
export interface TransformChannels extends Record<string, number> {
  opacity: number;
  x: number;
  y: number;
  scale: number;
  /** Degrees, about the axis that points at the viewer. */
  rotation: number;
  rotationX: number;
  rotationY: number;
  perspective: number;
  z: number;
  skewX: number;
  skewY: number;
  blur: number;
  tracking: number;
  /** Switches: 0 or 1. */
  mask: number;
  alternate: number;
  cut: number;
}

/**
 * The pose at rest. A channel at this value has no effect, and the same numbers serve to fill
 * gaps, to reset groups and to tell whether a group is in use.
 */
export const TRANSFORM_CHANNEL_DEFAULTS: Readonly<TransformChannels> = {
  opacity: 1,
  x: 0,
  y: 0,
  scale: 1,
  rotation: 0,
  rotationX: 0,
  rotationY: 0,
  perspective: 0,
  z: 0,
  skewX: 0,
  skewY: 0,
  blur: 0,
  tracking: 0,
  mask: 0,
  alternate: 0,
  cut: 0,
};

/**
 * Builds a new record. Null or no channels give the plain defaults, and extra keys such as `rows`
 * and `muted` pass through.
 */
export const makeChannelRecord = (channels?: AnimatorChannels | null): TransformChannels => ({
  ...TRANSFORM_CHANNEL_DEFAULTS,
  ...channels,
});

export interface TransformChannelField {
  key: keyof typeof TRANSFORM_CHANNEL_DEFAULTS & string;
  label: string;
  /** As shown: the stored value times the factor. */
  min: number;
  max: number;
  unit: string;
  /**
   * An opacity stored as 0.5 is shown as 50 with a factor of 100. An entered number has to be
   * divided by it before it is stored.
   */
  factor: number;
  textOnly?: boolean;
}
/**
 * The channel record has a string index, so any key compiles; it has to match a name in the
 * defaults exactly.
 */
const field = (
  key: string,
  label: string,
  min: number,
  max: number,
  unit: string,
  factor = 1,
): TransformChannelField => ({ key, label, min, max, unit, factor });

/** The numbers of a transform in the order of the editor; each goes in steps of 1. */
export const TRANSFORM_CHANNEL_FIELDS: readonly TransformChannelField[] = [
  field("opacity", "Opacity", 0, 100, "%", 100),
  field("x", "X", -10000, 10000, "px"),
  field("y", "Y", -10000, 10000, "px"),
  field("scale", "Scale", 0, 300, "%", 100),
  field("rotationX", "Rotate X", -180, 180, "°"),
  field("rotationY", "Rotate Y", -180, 180, "°"),
  field("rotation", "Rotate Z", -360, 360, "°"),
  field("perspective", "Perspective", 0, 100, "%"),
  field("z", "Depth", -10000, 10000, "px"),
  field("skewX", "Skew X", -60, 60, "°"),
  field("skewY", "Skew Y", -60, 60, "°"),
  field("blur", "Blur", 0, 60, "px"),
  { ...field("tracking", "Tracking", -40, 40, "px"), textOnly: true },
];

export interface TransformChannelGroup {
  key: string;
  label: string;
  channels: readonly string[];
  /** What adding the group sets. */
  added: AnimatorChannels;
  textOnly?: boolean;
  /** A switch, which no name mentions. */
  option?: boolean;
}

/** The rows of the editor. The place of a group is its bit in `rows` and `muted`. */
export const TRANSFORM_CHANNEL_GROUPS: readonly TransformChannelGroup[] = [
  { key: "position", label: "Position", channels: ["x", "y"], added: { y: -40 } },
  { key: "scale", label: "Scale", channels: ["scale"], added: { scale: 1.2 } },
  {
    key: "rotation",
    label: "Rotation",
    channels: ["rotation", "rotationX", "rotationY", "perspective", "z"],
    added: { rotation: 180 },
  },
  { key: "opacity", label: "Opacity", channels: ["opacity"], added: { opacity: 0 } },
  { key: "blur", label: "Blur", channels: ["blur"], added: { blur: 20 } },
  { key: "skew", label: "Skew", channels: ["skewX", "skewY"], added: { skewX: 20 } },
  { key: "tracking", label: "Tracking", channels: ["tracking"], added: { tracking: 10 }, textOnly: true },
  { key: "mask", label: "Mask", channels: ["mask"], added: { mask: 1 }, option: true },
  {
    key: "alternate",
    label: "Alternate",
    channels: ["alternate"],
    added: { alternate: 1 },
    textOnly: true,
    option: true,
  },
  { key: "cut", label: "Hard cut", channels: ["cut"], added: { cut: 1 }, option: true },
];

/**
 * Records without the field, or with a value that is not a finite number, count as having no bits
 * set.
 */
const bitsOf = (channels: AnimatorChannels, field: "rows" | "muted"): number =>
  Number.isFinite(channels[field]) ? channels[field] : 0;

function groupOf(key: string) {
  const place = TRANSFORM_CHANNEL_GROUPS.findIndex((group) => group.key === key);
  if (place < 0) throw new Error(`There is no channel group "${key}"`);
  // Position has bit 1, scale 2, rotation 4 and so on. Reordering the groups or inserting one
  // before the end would change what the bits in existing records mean.
  return { group: TRANSFORM_CHANNEL_GROUPS[place], bit: 1 << place };
}

/**
 * Covers all channels of the group, so x and y both return to 0 for position.
 */
const restOf = ({ channels }: TransformChannelGroup): AnimatorChannels =>
  Object.fromEntries(channels.map((key) => [key, TRANSFORM_CHANNEL_DEFAULTS[key]]));

/** Whether a channel record has the group as a row of the editor. */
export function hasChannelGroup(channels: AnimatorChannels, key: string): boolean {
  const { group, bit } = groupOf(key);
  // The bit keeps a row in place while its values are at rest, as right after `showChannelGroup`.
  if (bitsOf(channels, "rows") & bit) return true;
  return group.channels.some((name) => {
    const rest = TRANSFORM_CHANNEL_DEFAULTS[name];
    // A missing channel counts as resting, and the small tolerance keeps rounding noise from
    // making a row appear.
    return Math.abs((channels[name] ?? rest) - rest) > 1e-6;
  });
}

export const isChannelGroupMuted = (channels: AnimatorChannels, key: string): boolean =>
  (bitsOf(channels, "muted") & groupOf(key).bit) !== 0;

// These answer what changes in the record, not the whole of it.

export function addChannelGroup(channels: AnimatorChannels, key: string): AnimatorChannels {
  const { group, bit } = groupOf(key);
  const rows = bitsOf(channels, "rows") | bit;
  // Adding also lifts a mute, or the new values would have no effect. Channels of the group that
  // `added` leaves out keep their value: position sets y to -40 and does not touch x.
  return { ...group.added, rows, muted: bitsOf(channels, "muted") & ~bit };
}

export function removeChannelGroup(channels: AnimatorChannels, key: string): AnimatorChannels {
  const { group, bit } = groupOf(key);
  const rows = bitsOf(channels, "rows") & ~bit;
  // Clearing the bit is not enough: values away from rest would still make `hasChannelGroup` find
  // the group, so they are reset too.
  return { ...restOf(group), rows, muted: bitsOf(channels, "muted") & ~bit };
}

/**
 * Only the row bit changes; values and mute stay as they are.
 */
export const showChannelGroup = (channels: AnimatorChannels, key: string): AnimatorChannels => ({
  rows: bitsOf(channels, "rows") | groupOf(key).bit,
});

export function setChannelGroupMuted(
  channels: AnimatorChannels,
  key: string,
  muted: boolean,
): AnimatorChannels {
  const { bit } = groupOf(key);
  const others = bitsOf(channels, "muted") & ~bit;
  // The values are not part of the patch, so lifting the mute later brings them back. The row bit
  // is set as well, so that a muted group keeps its row.
  return { rows: bitsOf(channels, "rows") | bit, muted: muted ? others | bit : others };
}

/** The record to evaluate: channels of muted groups stand at their defaults. */
export function applyMutedChannelGroups(channels: TransformChannels): TransformChannels {
  const muted = bitsOf(channels, "muted");
  // With nothing muted the caller gets its own record back and not a copy, so it should not write
  // to the result.
  if (!muted) return channels;
  const heard = { ...channels };
  TRANSFORM_CHANNEL_GROUPS.forEach((group, place) => {
    // With `muted` at 3, bits 1 and 2 are set, and x, y and scale go to their defaults in the
    // copy.
    if (muted & (1 << place)) Object.assign(heard, restOf(group));
  });
  return heard;
}

/** The groups of a record by name, three at most. */
export function describeChannels(channels: AnimatorChannels): string {
  // Muted groups are still named, since only rows and values are looked at. The names follow the
  // order of the table.
  const labels = TRANSFORM_CHANNEL_GROUPS.filter(
    ({ key, option }) => !option && hasChannelGroup(channels, key),
  ).map(({ label }) => label);
  if (!labels.length) return "Custom";
  const named = labels.slice(0, 3).join(" + ");
  return labels.length > 3 ? `${named} +${labels.length - 3}` : named;
}

/** The transform that expresses a motion; null for motions that no transform can. */
export function getMotionChannels(motion: TextMotion, amount: number): TransformChannels | null {
  // Each motion starts out invisible, because opacity 0 is laid under the channels it passes.
  const fade = (channels: AnimatorChannels = {}) => makeChannelRecord({ opacity: 0, ...channels });
  switch (motion) {
    case TextMotion.FADE:
      return fade();
    case TextMotion.SLIDE_UP:
      // The record holds where a unit starts, not where it goes: it begins at +amount and travels
      // back to 0. The opposite direction therefore has the opposite sign.
      return fade({ y: amount });
    case TextMotion.SLIDE_DOWN:
      return fade({ y: -amount });
    case TextMotion.SLIDE_LEFT:
      return fade({ x: amount });
    case TextMotion.SLIDE_RIGHT:
      return fade({ x: -amount });
    case TextMotion.SCALE:
      return fade({ scale: amount });
    case TextMotion.BLUR:
      return fade({ blur: amount });
    case TextMotion.ROTATE:
      return fade({ rotation: amount });
    case TextMotion.SPIN:
      return fade({ scale: 0, rotation: amount });
    case TextMotion.TWIST:
      return fade({ scale: 2, rotation: amount, x: -30, y: -30 });
    case TextMotion.RISE_SOFT:
      // The blur grows with the distance and stops at 10: an amount of 8 gives 4 + 2 = 6, and from
      // 24 on it is 10. Taking the absolute value makes negative distances blur just as much.
      return fade({ y: amount, blur: Math.min(10, 4 + 0.25 * Math.abs(amount)) });
    case TextMotion.TRACK_IN:
      return fade({ tracking: amount });
    default:
      // A reveal ends up here, and so does `MOVE`, which this function does not derive from an
      // amount. Callers have to handle null.
      return null;
  }
}
