/*
 * Checks how shelves are grouped, sorted and stepped through, against the real catalogue and not
 * made-up templates. The names and keys written here therefore have to exist there, and a change
 * of the catalogue can fail a test with the code untouched. Most cases build shelves for a tab and
 * a sort and compare names; the last one gives stepTemplate an order of its own.
 */
import {
  browsableTemplates,
  type FeaturedTemplate,
  featuredTemplateBySlug,
} from "@templates/catalogue/listing";
import { expect, test } from "vitest";
import { buildTemplateShelves, namedShelves, stepTemplate } from "./shelves";

const namesOf = (templates: readonly FeaturedTemplate[]) => templates.map(({ name }) => name);
const template = (key: string) => featuredTemplateBySlug(key)!;

test("each kind has its shelves, and all of them together hold every template once", () => {
  const all = buildTemplateShelves("all", [], "collections");
  expect(all.flatMap(({ templates }) => templates)).toEqual(browsableTemplates());
  const parts = (["motion", "mockups", "typography"] as const).map((tab) =>
    buildTemplateShelves(tab, [], "collections"),
  );
  // This counts shelves, not templates. A collection with templates of two kinds would be one
  // shelf under "all" but two among the parts.
  expect(parts.flat().length).toBe(all.length);
  const [, mockups, typography] = parts;
  expect(mockups!.map(({ collection }) => collection)).toContain("iPhone 18 Pro");
  // A single shelf leaves nothing to go to, so namedShelves gives none.
  expect([typography!.length, namedShelves(typography!)]).toEqual([1, []]);
});

test("favourites stand on one shelf as they came, without those that are gone", () => {
  // Two of these five don't come back: a key that is unknown, and "print-a4-01", which isn't among
  // the templates to browse.
  const favourites = ["globe-01", "no-longer-there", "print-a4-01", "instagram-profile-01", "carousel-01"];
  const shownBy = (sort: Parameters<typeof buildTemplateShelves>[2]) =>
    buildTemplateShelves("favourites", favourites, sort).map(({ templates }) => namesOf(templates));
  expect(shownBy("collections")).toEqual([["Globe 01", "Instagram Profile 01", "Carousel 01"]]);
  // Still one shelf: the new one moves to the front, and the other two keep the order in which
  // they were given.
  expect(shownBy("newest")).toEqual([["Instagram Profile 01", "Globe 01", "Carousel 01"]]);
  expect(buildTemplateShelves("favourites", ["no-longer-there"], "newest")).toEqual([]);
});

test("new templates come first, and a collection that has no others goes", () => {
  const [first, ...others] = buildTemplateShelves("motion", [], "newest");
  expect([first!.collection, namesOf(first!.templates)]).toEqual([
    "New",
    expect.arrayContaining(["Instagram Profile 01"]),
  ]);
  // All templates of "Profiles" are new, so its shelf is left empty and is dropped.
  expect(others.map(({ collection }) => collection)).not.toContain("Profiles");
  expect(others.flatMap(({ templates }) => templates)).not.toContain(first!.templates[0]);
});

test("names are sorted as people count", () => {
  const shelves = buildTemplateShelves("mockups", [], "alphabetical");
  const icons = shelves.find(({ collection }) => collection === "Home screens")!;
  // Plain text order would put "App icon 10" right after "App icon 1".
  expect(namesOf(icons.templates).slice(0, 3)).toEqual(["App icon 1", "App icon 2", "App icon 3"]);
});

test.each([
  ["the last leads to the first", "spin-01", 1, "globe-01"],
  ["the first leads to the last", "globe-01", -1, "spin-01"],
  ["one that isn't shown stands at the head of its collection", "orbit-01", 1, "carousel-01"],
  ["of a collection that isn't shown, one goes to the first", "pile-01", 1, "globe-01"],
  ["or to the last", "pile-01", -1, "spin-01"],
] as const)("%s", (_name, from, step, to) => {
  // Places 0, 1 and 2. "orbit-01" is taken to be at 0, the head of its collection, so a step leads
  // to 1.
  const order = ["globe-01", "carousel-01", "spin-01"].map(template);
  expect(stepTemplate(order, template(from), step)).toBe(template(to));
});
