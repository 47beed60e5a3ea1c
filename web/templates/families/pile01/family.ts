/*
 * Describes the pile family to the registry, with its loop length worked out from the same
 * timeline that places the cards.
 */
import type { TemplateParams } from "@document/world/templates";
import type { TemplateFamily } from "../../registry/family";
import { PILE } from "./settings";
import { PILE_TICKS_PER_SECOND, pileTimeline } from "./timeline";

const pileLoopSeconds = (params: TemplateParams): number =>
  pileTimeline(params).total / PILE_TICKS_PER_SECOND;

export const pile01: TemplateFamily = {
  id: "pile01",
  label: "Pile",
  motion: "Cards that drop onto a pile one by one and leave it again.",
  isSeamless: true,
  defaults: PILE.defaults,
  slugs: ["pile-01", "pile-02", "pile-03", "pile-06", "pile-07"],
  loopSec: pileLoopSeconds,
  // Fetched only on call, so importing the family does not load the contents with it.
  load: async () => (await import("./contents")).contents,
};
