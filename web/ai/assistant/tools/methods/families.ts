import { FAMILIES } from "@templates/families/index";
import type { TemplateFamily } from "@templates/registry/family";

/** Families that are easily taken for something else. */
const FAMILY_NOTES: Readonly<Record<string, string>> = {
  stories01:
    'a stacked-card carousel, NOT Instagram Stories — for those see the "Instagram Story" presets of mockup01',
  mockup01:
    "device and app mockups (Instagram Story and Post, iPhone, MacBook, iPad, Dock, App Icon); to present posts, stories or an account use place_presentation instead — one call",
};

export const noteOf = ({ id }: TemplateFamily) =>
  Object.hasOwn(FAMILY_NOTES, id) ? FAMILY_NOTES[id] : undefined;
export const normalised = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, "");

/** The families that a word could mean; one alone when it is an id. */
export function findFamilies(asked: string): TemplateFamily[] {
  const exact = FAMILIES.get(asked);
  if (exact) return [exact];
  const word = normalised(asked).replace(/(es|s)$/, "");
  if (!word) return [];
  const all = [...FAMILIES.values()];
  const named = all.filter(
    ({ id, label }) => id.toLowerCase().includes(word) || normalised(label).includes(word),
  );
  // "Phone" is in what is said of the mockups.
  const told = (family: TemplateFamily) => normalised(`${family.motion} ${noteOf(family) ?? ""}`);
  return named.length ? named : all.filter((family) => told(family).includes(word));
}
