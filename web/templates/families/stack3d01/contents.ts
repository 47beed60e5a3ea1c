/*
 * Hands out the controls, presets and on-demand scene of the 3D stack, with the bounded count as
 * its positions.
 */
import type { FamilyContents } from "../../registry/family";
import { cardsInSpace } from "../../scenes/cards";
import { readStack3d, STACK3D } from "./family";
import { STACK3D_PRESETS } from "./presets";

/**
 * Keys of STACK3D; they have to change along with it.
 */
const lockedSliders = ["visible", "pause"];

export const contents: FamilyContents = {
  positions: (params) => readStack3d(params).count,
  controls: STACK3D.controls,
  presets: STACK3D_PRESETS,
  open: cardsInSpace(async () => (await import("./arrange")).poseStack3dCards),
  lockedSliders,
};
