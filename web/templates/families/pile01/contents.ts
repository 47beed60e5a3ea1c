/*
 * Gathers the controls, presets and painter of the pile, and takes the positions of its cards from
 * the timeline.
 */
import type { FamilyContents } from "../../registry/family";
import { openPile } from "./draw";
import { PILE_PRESETS } from "./presets";
import { PILE } from "./settings";
import { pileTimeline } from "./timeline";

/** It decides how long the loop is. */
const lockedSliders = ["exitLength"];

export const contents: FamilyContents = {
  positions: (params) => pileTimeline(params).cards,
  lockedSliders,
  controls: PILE.controls,
  presets: PILE_PRESETS,
  open: openPile,
};
