/*
 * Gathers the controls, presets and placing function of the parallax, and says how many cards to
 * show while there are no pictures.
 */
import type { TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import type { FamilyContents } from "../../registry/family";
import { PARALLAX } from "./family";
import { drawParallax01 } from "./place";
import { PARALLAX_PRESETS } from "./presets";

/** They decide where the cards are. */
const lockedSliders = ["density", "minSize", "maxSize", "travel", "depth"];
/**
 * Two cards for each step of density, within 6 and 40: a density of 2 gives 6 instead of 4, and 25
 * gives 40 instead of 50. Without a finite number it counts as 8.
 */
const parallaxPlaceholderCount = ({ density }: TemplateParams) =>
  clamp(2 * (typeof density === "number" && Number.isFinite(density) ? Math.round(density) : 8), 6, 40);

export const contents: FamilyContents = {
  controls: PARALLAX.controls,
  presets: PARALLAX_PRESETS,
  place: drawParallax01,
  lockedSliders,
  placeholders: parallaxPlaceholderCount,
};
