import type { TemplateParams } from "@document/world/templates";
import { clampRound } from "@ground/basics";
import type { FamilyContents } from "../../registry/family";
import { openScrapbook } from "./draw";
import { SCRAPBOOK, scrapbookTimeline } from "./family";
import { SCRAPBOOK_PRESETS } from "./presets";

/** They decide how many steps and pieces there are. */
const lockedSliders = ["stepFps", "period", "bands", "cols", "rows", "lead"];
const placeholders = ({ count }: TemplateParams) =>
  typeof count === "number" && Number.isFinite(count) ? clampRound(count, 2, 12) : 4;

/** A board has a place for each of its pieces, a deck for each of its cards. */
function positions(params: TemplateParams): number {
  const { isBoard, pieces, count } = scrapbookTimeline(params);
  return isBoard ? Math.min(pieces, count) : count;
}

export const contents: FamilyContents = {
  positions,
  controls: SCRAPBOOK.controls,
  presets: SCRAPBOOK_PRESETS,
  open: openScrapbook,
  lockedSliders,
  placeholders,
};
