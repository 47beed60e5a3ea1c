/*
 * Ties the bento's parts into the contents object that family.ts loads on demand: painter,
 * controls, presets and slot times. The helpers read the settings anew from the params they are
 * given, so they keep no state.
 */
import type { TemplateParams } from "@document/world/templates";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { openBento } from "./draw";
import { buildBentoFromPresets } from "./edits";
import { bento01 } from "./family";
import { BENTO, readBento } from "./settings";
import { bentoSlotTime } from "./timing";

const bentoPreset = presetsOf(bento01, BENTO);

const BENTO01_PRESETS = [
  bentoPreset("bento-01", 0, { ...buildBentoFromPresets(["default-1", "4x4-09"]), transition: "fade" }),
  bentoPreset("bento-02", 0, {
    ...buildBentoFromPresets(["6x6-hero-rail", "6x6-magazine"]),
    transition: "push",
    pushAxis: "left",
  }),
  bentoPreset("bento-03", 0, { ...buildBentoFromPresets(["4x4-windmill", "4x4-11"]), transition: "morph" }),
];

/**
 * Counts the blocks of all layouts together, not of one, and serves as both the positions and the
 * placeholders.
 */
const blockCount = (params: TemplateParams): number => readBento(params).blocks.length;

const slotTime = (params: TemplateParams, slot: number, time: number): number =>
  bentoSlotTime(readBento(params), slot, time);

export const contents: FamilyContents = {
  positions: blockCount,
  controls: BENTO.controls,
  presets: BENTO01_PRESETS,
  open: openBento,
  placeholders: blockCount,
  slotTime,
};
