/*
 * Turns the catalogue into the shelves that the gallery shows, and finds the neighbour of a
 * template. buildTemplateShelves first groups by tab and then sorts, so the sorting sees just what
 * the tab lets through. The favourites are the exception in both steps: they stay on one shelf
 * without a name, whatever the sort. namedShelves and stepTemplate work on what came out, the
 * shelves and their templates in a row. Nothing here keeps state or changes the lists it is given.
 */
import {
  browsableTemplates,
  type FeaturedTemplate,
  isNewTemplate,
  type TemplateKind,
  templateNewness,
} from "@templates/catalogue/listing";

/**
 * The ids are what the browser stores, and the first entry is its choice when nothing usable is
 * stored. Both hold for the sorts below too.
 */
export const TEMPLATE_KIND_TABS = [
  { id: "all", label: "All" },
  { id: "favourites", label: "Favourites" },
  { id: "motion", label: "Motion templates" },
  { id: "mockups", label: "Mockups" },
  { id: "typography", label: "Typography" },
] as const;
export type TemplateKindTab = (typeof TEMPLATE_KIND_TABS)[number]["id"];

export const TEMPLATE_SORTS = [
  { id: "collections", label: "Collections" },
  { id: "newest", label: "Newest" },
  { id: "alphabetical", label: "Alphabetical" },
] as const;
export type TemplateSort = (typeof TEMPLATE_SORTS)[number]["id"];

export interface TemplateShelf {
  /** "" for the only one of the favourites. */
  collection: string;
  templates: readonly FeaturedTemplate[];
}

const NEW_SHELF = "New";

/**
 * "all" and "favourites" have no entry, as neither is chosen by kind; both are dealt with before
 * this is asked.
 */
const KINDS: Partial<Record<TemplateKindTab, TemplateKind>> = {
  motion: "Motion template",
  mockups: "Mockup",
  typography: "Typography",
};

function groupTemplateShelves(tab: TemplateKindTab, favourites: readonly string[]): TemplateShelf[] {
  const all = browsableTemplates();
  if (tab === "favourites") {
    // Going through the favourites, not the catalogue, keeps their own order. A key that isn't
    // found gives an empty list, which flatMap drops.
    const templates = favourites.flatMap((key) => all.find((template) => template.key === key) ?? []);
    return templates.length ? [{ collection: "", templates }] : [];
  }
  // A Map keeps the order of insertion, so shelves stand in the order in which their collections
  // first turn up.
  const shelves = new Map<string, FeaturedTemplate[]>();
  for (const template of all) {
    if (tab !== "all" && template.kind !== KINDS[tab]) continue;
    const shelf = shelves.get(template.collection);
    if (shelf) shelf.push(template);
    else shelves.set(template.collection, [template]);
  }
  return [...shelves].map(([collection, templates]) => ({ collection, templates }));
}

/**
 * Digits compare as numbers, so 2 comes before 10, and neither case nor accents count.
 */
const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

function sortTemplateShelves(
  shelves: readonly TemplateShelf[],
  sort: TemplateSort,
  tab: TemplateKindTab,
): readonly TemplateShelf[] {
  if (sort === "collections") return shelves;
  if (sort === "alphabetical") {
    return shelves
      .map(({ collection, templates }) => ({
        collection,
        templates: templates.toSorted((a, b) => compare(a.name, b.name)),
      }))
      .sort((a, b) => compare(a.collection, b.collection));
  }
  // Newest first, from all shelves together; equally new ones keep their order.
  const fresh = shelves
    .flatMap(({ templates }) => templates.filter(({ key }) => isNewTemplate(key)))
    .sort((a, b) => templateNewness(b.key) - templateNewness(a.key));
  // What is new moves to the front rather than being shown twice, and a shelf left empty goes.
  const others = shelves
    .map(({ collection, templates }) => ({
      collection,
      templates: templates.filter(({ key }) => !isNewTemplate(key)),
    }))
    .filter(({ templates }) => templates.length);
  if (!fresh.length) return others;
  if (tab !== "favourites") return [{ collection: NEW_SHELF, templates: fresh }, ...others];
  // The favourites get no "New" shelf: two new and three others become one row of five.
  return [{ collection: "", templates: [...fresh, ...others.flatMap(({ templates }) => templates)] }];
}

/** What the gallery shows, shelf by shelf. */
export const buildTemplateShelves = (
  tab: TemplateKindTab,
  favourites: readonly string[],
  sort: TemplateSort,
): readonly TemplateShelf[] => sortTemplateShelves(groupTemplateShelves(tab, favourites), sort, tab);

/** The shelves that people can go to: those of collections, where there are several. */
export function namedShelves(shelves: readonly TemplateShelf[]): readonly TemplateShelf[] {
  const named = shelves.filter(({ collection }) => collection !== "" && collection !== NEW_SHELF);
  // With one named shelf there is nowhere else to go, so links would be of no use.
  return named.length > 1 ? named : [];
}

/**
 * The template before or behind one, in the order in which they are shown, and round its ends. One that isn't shown now
 * stands at the beginning of its collection.
 */
export function stepTemplate(
  order: readonly FeaturedTemplate[],
  current: FeaturedTemplate,
  step: 1 | -1,
): FeaturedTemplate {
  let index = order.findIndex(({ key }) => key === current.key);
  if (index < 0) index = order.findIndex(({ collection }) => collection === current.collection);
  // Chosen so that the step lands on an end: -1 + 1 is 0, the first, and 0 - 1 is -1, the last.
  if (index < 0) index = step > 0 ? -1 : 0;
  // The remainder brings 3 of 3 back to 0, and at() counts -1 from the end. An empty order gives
  // undefined, hence the current one.
  return order.at((index + step) % order.length) ?? current;
}
