import { colorDifference } from "./colours";
import type { CheckIssue } from "./finding";

/** The colours and fonts of a project, those most used first. */
export interface BrandSummary {
  colors: readonly { hex: string; uses: number }[];
  fonts: readonly { family: string }[];
}

/** Colours that differ less are the same to the eye. */
export const SAME_COLOR = 24;

interface BrandRig {
  name: string;
  project: string;
  colors: readonly string[];
  fonts: readonly string[];
}

/** Identities that were designed before: a new brand must not wear one of them. */
const EVAL_BRAND_RIGS: readonly BrandRig[] = [
  {
    name: "RIG A",
    project: "velkEvalRig1837345470",
    colors: ["#15120f", "#e8e2d6", "#d9461b", "#c04526", "#f4f0e8"],
    fonts: ["archivo", "ibm plex mono"],
  },
  {
    name: "RIG B",
    project: "velkEvalRig1898565211",
    colors: ["#16110d", "#f2ede3", "#d93f1a", "#dcd3c2"],
    fonts: ["archivo", "ibm plex mono"],
  },
];

/** The past brand that a project looks like; null for none. */
function pastBrandMatch(
  projectId: string,
  { colors, fonts }: BrandSummary,
): { name: string; why: string } | null {
  for (const rig of EVAL_BRAND_RIGS) {
    if (rig.project === projectId) continue;
    const isKnown = ({ hex }: { hex: string }) =>
      rig.colors.some((color) => colorDifference(color, hex) <= SAME_COLOR);
    const same = colors.filter(isKnown).length;
    const faces = fonts.filter(({ family }) => rig.fonts.includes(family.toLowerCase())).length;
    if (same >= 2 && faces >= 1)
      return {
        name: rig.name,
        why: `${same} of its colours, ${faces > 1 ? "both typefaces" : "its typeface"}`,
      };
  }
  return null;
}

export function pastBrandIssue(projectId: string, brand: BrandSummary): CheckIssue[] {
  const match = pastBrandMatch(projectId, brand);
  if (!match) return [];
  return [
    {
      issue: `this project wears ${match.name}'s identity (${match.why}) — a past brand`,
      fix: "derive this brand's own palette and type pairing from its idea (colour + typography references only), then recolour/restyle every frame",
    },
  ];
}
