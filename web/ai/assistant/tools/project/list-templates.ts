import { loadFamily } from "@templates/programs/settings";
import { FAMILIES } from "@templates/registry/families";
import type { TemplateFamily } from "@templates/registry/family";
import { PRESENTATION_LAYOUT_LIST } from "../presentation/layouts";
import { optionalStringArg, quoted } from "../protocol/arguments";
import { objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

/** Families that are easily taken for something else. */
const FAMILY_NOTES: Readonly<Record<string, string>> = {
  stories01:
    'a stacked-card carousel, NOT Instagram Stories — for those see the "Instagram Story" presets of mockup01',
  mockup01:
    "device and app mockups (Instagram Story and Post, iPhone, MacBook, iPad, Dock, App Icon); to present posts, stories or an account use place_presentation instead — one call",
};

const noteOf = ({ id }: TemplateFamily) => (Object.hasOwn(FAMILY_NOTES, id) ? FAMILY_NOTES[id] : undefined);
const normalised = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, "");
const summary = (family: TemplateFamily) => ({ label: family.label, presets: family.slugs.length });

/** The families that a word could mean; one alone when it is an id. */
function findFamilies(asked: string): TemplateFamily[] {
  const exact = FAMILIES.get(asked);
  if (exact) return [exact];
  const word = normalised(asked).replace(/(es|s)$/, "");
  if (!word) return [];
  return [...FAMILIES.values()].filter(
    ({ id, label }) => id.toLowerCase().includes(word) || normalised(label).includes(word),
  );
}

export const listTemplatesTool: Tool = {
  name: "list_templates",
  description:
    'The template families, animated systems such as carousels, marquees and mockups; with `family` the presets of one. An id such as "carousel01" or "marquee01" works, and so does a plain word such as "carousel".',
  inputSchema: objectSchema({ family: text() }),
  async run(_world, args) {
    const asked = optionalStringArg(args.family);
    const all = [...FAMILIES.values()];
    if (!asked)
      return toolTextResult([
        ...all.map((family) => ({ family: family.id, note: noteOf(family), ...summary(family) })),
        {
          family: "(not a family) Instagram presentation layouts",
          note: "place them with place_presentation {layout, images, …}",
          layouts: PRESENTATION_LAYOUT_LIST.map(({ name }) => name),
        },
      ]);
    const found = findFamilies(asked);
    if (found.length > 1)
      return toolTextResult({
        note: `${quoted(asked)} matches ${found.length} families — pick one by its id`,
        families: found.map((family) => ({ family: family.id, ...summary(family) })),
      });
    const [family] = found;
    if (!family) {
      const known = all.map(({ id, label }) => `${id} (${label})`).join(", ");
      throw new Error(`No family ${quoted(asked)}. Families: ${known}`);
    }
    const { presets } = await loadFamily(family);
    return toolTextResult({
      family: family.id,
      label: family.label,
      note: noteOf(family),
      presets: presets.map(({ slug, name }) => ({ slug, name })),
    });
  },
};
