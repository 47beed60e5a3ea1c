/*
 * Describes the bento family: names, defaults and loop length are at hand at once, while painter
 * and presets wait behind a dynamic import. Importing contents statically would undo that, and
 * close a cycle, since contents imports bento01 from here.
 */
import type { TemplateParams } from "@document/world/templates";
import { numberedSlugs, type TemplateFamily } from "../../registry/family";
import { BENTO, readBento } from "./settings";
import { bentoCycleSeconds } from "./timing";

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
  defaults: BENTO.defaults,
  slugs: numberedSlugs("bento", 3),
  nameOf: (slug) => NAMES[slug],
  loopSec: bentoDurationOf,
  load: async () => (await import("./contents")).contents,
};
