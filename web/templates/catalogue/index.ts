import { searchForm } from "@ground/basics";
import { FAMILIES } from "../families/index";
import type { ReadyFrame } from "../presentation/ready-frame";
import { presetName, type TemplateFamily, type TemplatePreset } from "../registry/family";
import { type ArrivedPreset, arrivedTemplates, layArrivals, REEL_FAMILY } from "./arrivals";
import { arrivedReel } from "./arrived-reel";
import { COLLECTIONS, type Collection } from "./collections";
import { fitPreset } from "./fit";
import { type ListedShelf, templatePicture } from "./listing";

export { COLLECTIONS, type Collection, EDITION } from "./collections";
export { favouriteTemplates, isFavouriteTemplate, toggleFavouriteTemplate } from "./favourites";

interface Listed {
  /** Its slug; with its family where another family has a template of the same slug. */
  key: string;
  slug: string;
  name: string;
  /** What an administrator added without a release. */
  arrived?: ArrivedPreset;
}

/** A template that its family draws. What is set with it comes with `loadPreset`. */
export interface FamilyEntry extends Listed {
  family: TemplateFamily;
  frame?: undefined;
}

/** A frame with layers of its own. */
export interface FrameEntry extends Listed {
  family?: undefined;
  frame: ReadyFrame;
}

/** One template that can be placed. */
export type CatalogueEntry = FamilyEntry | FrameEntry;

const BUILT_IN = listBuiltIn();

function listBuiltIn(): CatalogueEntry[] {
  const keys = new Set<string>();
  const drawn = [...FAMILIES.values()].flatMap((family) =>
    family.slugs.map((slug) => {
      const key = keys.has(slug) ? `${family.id}/${slug}` : slug;
      keys.add(key);
      return { key, slug, name: family.nameOf?.(slug) ?? presetName(family.label, slug), family };
    }),
  );
  const frames = COLLECTIONS.flatMap((collection) => collection.frames ?? []);
  return [
    ...drawn,
    ...frames.map((frame) => ({ key: frame.slug, slug: frame.slug, name: frame.name, frame })),
  ];
}

function isIn(collection: Collection, { slug, family, frame }: CatalogueEntry): boolean {
  if (frame) return collection.frames?.includes(frame) === true;
  const own = COLLECTIONS.find(({ templates }) => templates?.includes(slug));
  return own ? own === collection : collection.families.includes(family.id);
}

/** Templates that stand together: a collection, or a part of one. */
export interface Shelf {
  name: string;
  collection: Collection;
  /** Other words that people search its templates by. */
  words?: string;
  templates: readonly CatalogueEntry[];
}

const BUILT_IN_SHELVES: readonly Shelf[] = COLLECTIONS.flatMap((collection) => {
  const placeOf = ({ family }: CatalogueEntry) =>
    family ? collection.families.indexOf(family.id) : collection.families.length;
  const all = BUILT_IN.filter((entry) => isIn(collection, entry)).sort((a, b) => placeOf(a) - placeOf(b));
  const parts = collection.parts?.map(({ name, words, slugs }) => {
    const templates = all.filter(({ slug }) => slugs.some((beginning) => slug.startsWith(beginning)));
    return { name, collection, words, templates };
  });
  return parts ?? [{ name: collection.name, collection, templates: all }];
});

/** All templates of the application itself, in the order in which they are listed everywhere. */
export const CATALOGUE: readonly CatalogueEntry[] = BUILT_IN_SHELVES.flatMap(({ templates }) => templates);

/** A template that came without a release, as it is listed; null for one of an unknown family. */
export function entryOfArrival(arrived: ArrivedPreset): CatalogueEntry | null {
  const { slug, name } = arrived;
  const listed = { key: slug, slug, name, arrived };
  if (arrived.family === REEL_FAMILY) return { ...listed, frame: arrivedReel(arrived) };
  const family = FAMILIES.get(arrived.family);
  return family ? { ...listed, family } : null;
}

function listAll() {
  const all = layArrivals(BUILT_IN_SHELVES, entryOfArrival);
  return {
    of: arrivedTemplates(),
    shelves: BUILT_IN_SHELVES.map((shelf, at): Shelf => ({ ...shelf, templates: all[at]! })),
    byKey: new Map(all.flat().map((entry) => [entry.key, entry])),
  };
}
let listed = listAll();
const now = () => (listed.of === arrivedTemplates() ? listed : (listed = listAll()));

/** All templates that there are by now, shelf by shelf. Reactive, like all that tells of templates here. */
export const templateShelves = (): readonly Shelf[] => now().shelves;

export const catalogueEntry = (key: string): CatalogueEntry | undefined => now().byKey.get(key);

/** The picture that was made of a template; null for one that is newer. */
export const pictureOf: (entry: CatalogueEntry) => string | null = templatePicture;

/** Some templates are only for administrators, and so are those that are added to their shelf. Reactive. */
export function isOffered({ family, slug, arrived }: CatalogueEntry): boolean {
  const beside = arrived && BUILT_IN_SHELVES.find(({ name }) => name === arrived.shelf)?.templates[0];
  return family?.isOffered?.(beside?.slug ?? slug) ?? true;
}

/**
 * Finds templates by the beginnings of words in their names and those of their collections. Those whose own name has the
 * words come first: "phone" means an iPhone before a post that is shown on one.
 */
export function searchCatalogue(text: string): CatalogueEntry[] {
  const words = searchForm(text).split(/\s+/).filter(Boolean);
  const isNamed = ({ name }: CatalogueEntry) => words.every((word) => searchForm(name).includes(word));
  const found = templateShelves().flatMap(({ collection, words: ofShelf, templates }) => {
    const around = [collection.name, collection.words, ofShelf].join(" ");
    return templates.filter(isOffered).filter((entry) => {
      const parts = searchForm(`${entry.name} ${entry.slug} ${around}`).split(/[\s-]+/);
      // "2" finds "02" too.
      return words.every((word) => parts.some((part) => part.startsWith(word) || part === `0${word}`));
    });
  });
  return [...found.filter(isNamed), ...found.filter((entry) => !isNamed(entry))];
}

export async function loadPreset({ slug, family, arrived }: FamilyEntry): Promise<TemplatePreset> {
  const contents = await family.load();
  if (arrived) return fitPreset(family, contents, arrived);
  const preset = contents.presets.find((candidate) => candidate.slug === slug);
  if (!preset) throw new Error(`The family ${family.id} has no template ${slug}`);
  return preset;
}

/** What lists show that don't load the templates themselves. */
export const describeShelves = (): ListedShelf[] =>
  BUILT_IN_SHELVES.map(({ name, collection, templates }) => ({
    name,
    kind: collection.kind ?? "Motion template",
    families: [
      ...new Set(templates.flatMap(({ family }) => family?.id ?? [])),
      ...(collection.kind === "Typography" ? [REEL_FAMILY] : []),
    ],
    ...(!templates.some(isOffered) && { isForStaff: true }),
    templates: templates.map(({ key, name, slug, family }) => ({
      key,
      name,
      ...(family?.tileRatio?.(slug) && { ratio: family.tileRatio(slug) }),
      ...(family?.isStill?.(slug) && { isStill: true }),
    })),
  }));
