import type { TemplateParams } from "@document/world/templates";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { buildBentoFromPresets } from "./edits";
import { BENTO_BASE_DEFAULTS, type BentoParams, normalizeBentoParams } from "./state";
import { bentoCycleSeconds } from "./timing";

export const BENTO01_DEFAULTS = { ...BENTO_BASE_DEFAULTS, ...buildBentoFromPresets(["default-1", "4x4-09"]) };

export const readBento = (params: TemplateParams): BentoParams =>
  normalizeBentoParams(params, BENTO01_DEFAULTS);

const NAMES: Readonly<Record<string, string>> = {
  "bento-01": "Bento 01 — fade",
  "bento-02": "Bento 02 — push",
  "bento-03": "Bento 03 — morph",
};

const bentoDurationOf = (params: TemplateParams): number => bentoCycleSeconds(readBento(params));

export const bento01: TemplateFamily = {
  id: "bento01",
  label: "Bento",
  motion: "Pictures as blocks of a grid, which turns into other grids one after the other.",
  isSeamless: false,
  defaults: BENTO01_DEFAULTS,
  slugs: numberedSlugs("bento", 3),
  nameOf: (slug) => NAMES[slug],
  loopSec: bentoDurationOf,
  load: async () => (await import("./contents")).contents,
};
