/*
 * Answers in three ways, depending on how many families the given word matches. Without a word it
 * lists all families and the presentation layouts, with several matches it asks for a choice, and
 * with one it loads the family and describes its presets. To keep the answer short, traits that
 * all presets share are said once and the rest are grouped. A sheet of pictures follows the text
 * when one could be made.
 */
import type { TemplateParams } from "@document/world/templates";
import { templatePicture } from "@templates/catalogue/listing";
import { FAMILIES } from "@templates/families/index";
import { DEFAULT_TEMPLATE_SIZE } from "@templates/programs";
import { loadFamily } from "@templates/programs/settings";
import type { FamilyContents, TemplateFamily, TemplatePreset } from "@templates/registry/family";
import { contactSheet } from "../methods/contact-sheet";
import { findFamilies, normalised, noteOf } from "../methods/families";
import { PRESENTATION_LAYOUT_LIST } from "../presentation/layouts";
import { optionalStringArg, quoted } from "../protocol/arguments";
import { objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

const summary = ({ label, motion, slugs }: TemplateFamily) => ({ label, motion, presets: slugs.length });

const MOST_PICTURED = 24;

/** What there is to know of a preset before it is placed. */
function describePreset(
  family: TemplateFamily,
  { placeholders }: FamilyContents,
  { params: own, frame = DEFAULT_TEMPLATE_SIZE }: TemplatePreset,
) {
  // A preset's own settings win over the family's defaults, and the functions below need the
  // merged set.
  const params: TemplateParams = { ...family.defaults, ...own };
  const slots = family.slots?.(params);
  const shape = family.slotShape?.(params, 0);
  // The loop is rounded to two decimals, so 12.3456 becomes 12.35. A family without a fixed number
  // of slots says "any number", with the best count taken from its placeholders, then from
  // `count`.
  return {
    loop_seconds: Math.round(family.loopSec(params) * 100) / 100,
    pictures: slots ?? `any number, best ${placeholders?.(params) ?? params.count ?? "8 or more"}`,
    picture_shape: shape ? `${Math.round(shape.width)}×${Math.round(shape.height)}` : "any",
    frame: `${frame.width}×${frame.height}`,
  };
}

/** A preset's slug, with its name where that says more. */
const called = ({ slug, name }: TemplatePreset): string =>
  normalised(name) === normalised(slug) ? slug : `${slug} (${name})`;

/** The presets by what they have in common, and what all of them share said once. */
function describePresets(family: TemplateFamily, contents: FamilyContents) {
  // Stays in step with `contents.presets`: the loop below finds a preset's traits by its index.
  const told = contents.presets.map((preset) => ({
    ...describePreset(family, contents, preset),
    moves: !family.isStill?.(preset.slug),
  }));
  // Plain comparison is enough because the traits are strings, numbers and booleans; an object
  // would never count as shared.
  const isShared = ([key, value]: [string, unknown]) => told.every((one) => one[key as "frame"] === value);
  const shared = Object.entries(told[0] ?? {}).filter(isShared);
  const names = new Set(shared.map(([key]) => key));
  const groups = new Map<string, string[]>();
  for (const [at, preset] of contents.presets.entries()) {
    // The traits that differ, written as JSON, are the key of the group. If two presets loop for 8
    // seconds and a third for 12, the first two share one entry and the third gets its own. Traits
    // are built in the same order each time, so equal ones give equal text.
    const own = JSON.stringify(Object.entries(told[at]!).filter(([key]) => !names.has(key)));
    groups.set(own, [...(groups.get(own) ?? []), called(preset)]);
  }
  // When the presets agree in everything, one group remains that holds only slugs.
  return {
    ...Object.fromEntries(shared),
    presets: [...groups].map(([own, slugs]) => ({
      ...Object.fromEntries(JSON.parse(own)),
      slugs: slugs.join(", "),
    })),
  };
}

/** The presets that a sheet shows: all, or the first of each kind where there are too many. */
function pictured(presets: readonly TemplatePreset[]): readonly TemplatePreset[] {
  // Drops a number at the end, so "row-01" and "row-02" are both of the kind "row".
  const kindOf = ({ slug }: TemplatePreset) => slug.replace(/-\d+$/, "");
  const kinds = presets.filter(
    (preset, at) => at === presets.findIndex((one) => kindOf(one) === kindOf(preset)),
  );
  // Up to 24 presets are all shown. With 30 presets of 5 kinds the sheet shows 5, and more than 24
  // kinds are cut off at 24.
  return (presets.length > MOST_PICTURED ? kinds : presets).slice(0, MOST_PICTURED);
}

export const listTemplatesTool: Tool = {
  name: "list_templates",
  kind: "reads",
  description:
    'The template families, animated systems such as carousels, marquees and mockups, with what moves in each; with `family` the presets of one: how long a loop is, how many pictures of which shape it takes, and a sheet that shows them. An id such as "carousel01" or "marquee01" works, and so does a plain word such as "carousel".',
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
    // At most one family is left by now; none at all gives undefined and leads to the error with
    // the known ids.
    const [family] = found;
    if (!family) {
      const known = all.map(({ id, label }) => `${id} (${label})`).join(", ");
      throw new Error(`No family ${quoted(asked)}. Families: ${known}`);
    }
    const contents = await loadFamily(family);
    const result = toolTextResult({
      family: family.id,
      label: family.label,
      motion: family.motion,
      note: noteOf(family),
      ...describePresets(family, contents),
    });
    const shown = pictured(contents.presets);
    const sheet = await contactSheet(
      shown.map(({ slug }) => ({ address: templatePicture({ key: slug }) ?? "", label: slug })),
      6,
    );
    // Without a sheet the text goes out alone.
    if (sheet) result.content.push(sheet);
    return result;
  },
};
