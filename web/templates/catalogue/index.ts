import type { ReadyFrame } from "../presentation/ready-frame";
import { FAMILIES } from "../registry/families";
import { presetName, type TemplateFamily, type TemplatePreset } from "../registry/family";
import { COLLECTIONS, type Collection } from "./collections";
import { hasPicture, type ListedShelf, templatePicture } from "./listing";

export { COLLECTIONS, type Collection, EDITION } from "./collections";
export { favouriteTemplates, isFavouriteTemplate, toggleFavouriteTemplate } from "./favourites";

interface Listed {
  /** Its slug; with its family where another family has a template of the same slug. */
  key: string;
  slug: string;
  name: string;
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

const ALL = listAll();

function listAll(): CatalogueEntry[] {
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
  entries: readonly CatalogueEntry[];
}

export const SHELVES: readonly Shelf[] = COLLECTIONS.flatMap((collection) => {
  const placeOf = ({ family }: CatalogueEntry) =>
    family ? collection.families.indexOf(family.id) : collection.families.length;
  const all = ALL.filter((entry) => isIn(collection, entry)).sort((a, b) => placeOf(a) - placeOf(b));
  const parts = collection.parts?.map(({ name, slugs }) => {
    const entries = all.filter(({ slug }) => slugs.some((beginning) => slug.startsWith(beginning)));
    return { name, collection, entries };
  });
  return parts ?? [{ name: collection.name, collection, entries: all }];
});

/** All templates, in the order in which they are listed everywhere. */
export const CATALOGUE: readonly CatalogueEntry[] = SHELVES.flatMap(({ entries }) => entries);

export const entriesOf = (collection: Collection): CatalogueEntry[] =>
  CATALOGUE.filter((entry) => isIn(collection, entry));

const byKey = new Map(CATALOGUE.map((entry) => [entry.key, entry]));

export const catalogueEntry = (key: string): CatalogueEntry | undefined => byKey.get(key);

/** The picture that was made of a template; null for one that is newer. */
export const pictureOf = ({ key }: CatalogueEntry): string | null =>
  hasPicture(key) ? templatePicture(key) : null;

/** Some templates are only for administrators. Reactive. */
export const isOffered = ({ family, slug }: CatalogueEntry): boolean => family?.isOffered?.(slug) ?? true;

/** Finds templates by the beginnings of words in their names and those of their collections. */
export function searchCatalogue(text: string): CatalogueEntry[] {
  const words = text.toLowerCase().split(/\s+/).filter(Boolean);
  const collectionOf = (entry: CatalogueEntry) => {
    const collection = COLLECTIONS.find((candidate) => isIn(candidate, entry));
    const part = collection?.parts?.find(({ slugs }) => slugs.some((start) => entry.slug.startsWith(start)));
    return [collection?.name, collection?.words, part?.words].join(" ");
  };
  return CATALOGUE.filter(isOffered).filter((entry) => {
    const parts = `${entry.name} ${entry.slug} ${collectionOf(entry)}`.toLowerCase().split(/[\s-]+/);
    // "2" finds "02" too.
    return words.every((word) => parts.some((part) => part.startsWith(word) || part === `0${word}`));
  });
}

export async function loadPreset({ slug, family }: FamilyEntry): Promise<TemplatePreset> {
  const preset = (await family.load()).presets.find((candidate) => candidate.slug === slug);
  if (!preset) throw new Error(`The family ${family.id} has no template ${slug}`);
  return preset;
}

/** What lists show that don't load the templates themselves. */
export const describeShelves = (): ListedShelf[] =>
  SHELVES.map(({ name, collection, entries }) => ({
    name,
    kind: collection.kind ?? "Motion template",
    ...(!entries.some(isOffered) && { isForStaff: true }),
    templates: entries.map(({ key, name, slug, family }) => ({
      key,
      name,
      ...(family?.tileRatio?.(slug) && { ratio: family.tileRatio(slug) }),
      ...(family?.isStill?.(slug) && { isStill: true }),
    })),
  }));
