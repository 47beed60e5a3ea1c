import { EXPORT_FRAME_RATES } from "@export/settings/presets";
import { V1_FAMILY_CONVERTERS } from "./families";
import { isWholeMultiple } from "./frame";
import type { ImportProblem, ImportWarningKind, V1ImportPlan } from "./record";

const VERIFIED_FAMILIES: ReadonlySet<string> = new Set([...V1_FAMILY_CONVERTERS.keys(), "mockup01"]);

/** Problems that leave the picture as it was. */
const TOLERATED: ReadonlySet<ImportWarningKind> = new Set([
  "custom-font",
  "natural-size-deferred",
  "shadowing-param",
]);

function isHarmless({ source, warning }: ImportProblem): boolean {
  const { kind, inert, from, to, key } = warning;
  if (source === "row" && key === "name") return true;
  if (kind === "dropped-param") return inert === true;
  // All pictures of the old rate are among those of the new one, at their times.
  if (kind === "fps-remapped") return isWholeMultiple(to!, from!);
  return TOLERATED.has(kind);
}

/** Whether a template looks as it did when it is built from its plan, and what speaks against it. */
export function checkImportPlan({
  template,
  fps,
  cards,
  warnings,
  importable,
}: V1ImportPlan): { eligible: true } | { eligible: false; reasons: string[] } {
  const reasons = importable ? [] : ["not-importable"];
  const family = "family" in template ? template.family : template.kind;
  if (!VERIFIED_FAMILIES.has(family)) reasons.push(`family-not-verified:${family}`);
  const harm = warnings.filter((problem) => !isHarmless(problem));
  if (harm.length) {
    reasons.push(`warned:${harm.map(({ source, warning }) => `${source}/${warning.kind}`).join()}`);
  }
  if (!EXPORT_FRAME_RATES.includes(fps)) reasons.push(`fps-not-storable:${fps}`);
  if (template.kind === "mockup-reel") {
    if (!cards) reasons.push("pre-manifest-defaults-unverified");
    else if (!cards.some(({ active }) => active) && template.shots.some(({ device }) => device === "story")) {
      reasons.push("no-visible-cards-defaults-unverified");
    }
  }
  return reasons.length ? { eligible: false, reasons } : { eligible: true };
}
