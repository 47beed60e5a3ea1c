import { formatDimensions } from "@ground/basics";
import { DEFAULT_TEMPLATE_SIZE } from "../programs/surroundings";
import { resolveFamilySlots } from "../registry/family";
import { type CatalogueEntry, catalogueEntry, loadPreset } from ".";

export interface TemplateFacts {
  /** "1080 × 1350, 9 s, takes 2 pictures" */
  summary: string;
  /** Names of what can be set in it, the first of them first. */
  settings: readonly string[];
}

const pictures = (count: number) =>
  Number.isFinite(count)
    ? `takes ${count} ${count === 1 ? "picture" : "pictures"}`
    : "takes any number of pictures";
const seconds = (length: number) => (length > 0 ? `${Math.round(length * 10) / 10} s` : "");
const listed = (...facts: string[]) => facts.filter(Boolean).join(", ");

async function describe(entry: CatalogueEntry): Promise<TemplateFacts> {
  if (entry.frame) {
    const { frame } = entry;
    const length = "seconds" in frame ? frame.seconds : 0;
    return { summary: listed(formatDimensions(frame.width, frame.height), seconds(length)), settings: [] };
  }
  const { family, slug } = entry;
  const [{ params, frame = DEFAULT_TEMPLATE_SIZE }, { controls }] = await Promise.all([
    loadPreset(entry),
    family.load(),
  ]);
  const slots = resolveFamilySlots(family, params);
  const shown = controls.flatMap((section) => section.controls.filter(({ when }) => when?.(params) ?? true));
  return {
    summary: listed(
      formatDimensions(frame.width, frame.height),
      family.isStill?.(slug) ? "" : seconds(family.loopSec(params)),
      slots > 0 ? pictures(slots) : "",
    ),
    settings: [...new Set(shown.flatMap(({ label }) => label || []))],
  };
}

/** What somebody wants to know of a template before they choose it; null for one that isn't there any more. */
export async function describeTemplate(key: string): Promise<TemplateFacts | null> {
  const entry = catalogueEntry(key);
  return entry ? describe(entry) : null;
}
