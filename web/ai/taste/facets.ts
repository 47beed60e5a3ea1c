import { TASTE_ROLES, TASTE_SUBJECTS, type TasteFacet, type TasteItem } from "@contracts/taste";
import { tasteItems } from "./items";

export const FACETS: readonly { facet: TasteFacet; title: string }[] = [
  { facet: "discipline", title: "Subject" },
  { facet: "attribute", title: "Role" },
  { facet: "style", title: "Style" },
];

const KNOWN: Partial<Record<TasteFacet, readonly string[]>> = {
  discipline: TASTE_SUBJECTS,
  attribute: TASTE_ROLES,
};

/** The tags of a kind that there are: the known ones, and those that somebody has set. Reactive. */
export function slugsOf(facet: TasteFacet): string[] {
  const used = tasteItems().flatMap(({ tags }) =>
    tags.filter((tag) => tag.facet === facet).map(({ slug }) => slug),
  );
  return [...new Set([...(KNOWN[facet] ?? []), ...used.sort()])];
}

export function labelOfSlug(slug: string): string {
  const words = slug.replaceAll("-", " ");
  return slug === "ui" ? "UI" : words[0]!.toUpperCase() + words.slice(1);
}

/** What somebody typed as a tag; empty when nothing of it is left. */
export const slugFromText = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^a-z\d -]/g, "")
    .replace(/ +/g, "-")
    .replace(/^-+/, "")
    .slice(0, 41);

/** Whether an item's notes, credits, file name or tags hold all of the words. */
export function matchesWords({ why, credit, measures, tags }: TasteItem, query: string): boolean {
  const said = [why, credit, measures.file, ...tags.map(({ slug }) => slug)].join(" ").toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => said.includes(word));
}
