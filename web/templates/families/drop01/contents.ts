/*
 * Joins the controls and presets of the falling cards with their painter.
 */
import type { FamilyContents } from "../../registry/family";
import { openDrop } from "./draw";
import { GRAVITY } from "./family";
import { GRAVITY_PRESETS } from "./presets";

/** Each of their values takes a simulation. */
const lockedSliders = [
  "cardSize",
  "gravity",
  "bounce",
  "friction",
  "spin",
  "tilt",
  "gravityDir",
  "force",
  "sizeVariance",
];

export const contents: FamilyContents = {
  // Missing, zero or unreadable counts become 12, negative ones 1, and 2.9 becomes 2.
  positions: ({ count }) => Math.max(1, Math.trunc(Number(count)) || 12),
  controls: GRAVITY.controls,
  presets: GRAVITY_PRESETS,
  open: openDrop,
  lockedSliders,
};
