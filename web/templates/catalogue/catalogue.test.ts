/*
 * Holds the collections, the families and the written listing against each other, then tries the
 * search and what only administrators are offered. The first tests compare whole sets of ids and
 * slugs, so a template added in one place and forgotten in another fails here. The last one
 * switches `setServesStaff`, which the module shares, and puts it back at the end.
 */
import { expect, test } from "vitest";
import { FAMILIES } from "../families/index";
import { setServesStaff } from "../registry/offers";
import { CATALOGUE, COLLECTIONS, describeShelves, searchCatalogue, templateShelves } from ".";
import type { ListedTemplate } from "./listing";
import listing from "./listing.json";

test("every family is in one collection, and every template has a key of its own", () => {
  const listed = COLLECTIONS.flatMap(({ families }) => families);
  // Anything but one mention is astray, so this catches a family that no collection names as well
  // as one named twice.
  const astray = [...FAMILIES.keys()].filter((id) => listed.filter((other) => other === id).length !== 1);
  expect(astray, "COLLECTIONS names each family once").toEqual([]);
  expect(new Set(CATALOGUE.map(({ key }) => key)).size).toBe(CATALOGUE.length);
});

test("the parts of a collection hold each of its templates once", () => {
  const parted = COLLECTIONS.filter(({ parts }) => parts);
  const held = parted.flatMap(({ families }) => families.flatMap((id) => FAMILIES.get(id)!.slugs));
  const elsewhere = COLLECTIONS.flatMap(({ templates = [] }) => templates);
  const inParts = templateShelves().filter(({ collection }) => parted.includes(collection));
  const found = inParts.flatMap(({ templates }) => templates.map(({ slug }) => slug));
  // Sorted lists, not sets: a slug that fits the beginnings of two parts appears twice and fails,
  // as does one that fits none. Slugs that a collection names singly are not expected here.
  expect(found.sort()).toEqual(held.filter((slug) => !elsewhere.includes(slug)).sort());
});

test("lists that don't load the templates show all of them alike", () => {
  // `edition` stands only in the written listing, so it is taken out before the two are compared.
  const written = listing.map((shelf) => ({
    ...shelf,
    templates: shelf.templates.map(({ edition: _, ...template }: ListedTemplate) => template),
  }));
  const remedy =
    "After a change of the templates, `node scripts/template-pictures.mjs` writes them down anew";
  expect(written, remedy).toEqual(describeShelves());
});

test.each([
  ["carousel 2", ["Carousel 02"]],
  ["CAR 02", ["Carousel 02"]],
  ["mosaic", ["Mosaic 01 — reveal", "Mosaic 01 — reveal 02"]],
  ["title good", ["Make good work"]],
  ["phone", ["iPhone 17 Pro 01"]],
  ["nothing like it", []],
])("a search for %s finds %o", (text, names) => {
  const found = searchCatalogue(text).map(({ name }) => name);
  // Only the first results must match; more may follow. With no names expected, `0 || undefined`
  // keeps the whole list, since a cut to zero would pass whatever was found.
  expect(found.slice(0, names.length || undefined)).toEqual(names);
});

test("only administrators are offered printed mockups; who has one keeps it", async () => {
  const { controls } = await FAMILIES.get("mockup01")!.load();
  const model = controls.flatMap((section) => section.controls).find(({ label }) => label === "Model");
  // The choices depend on the device at hand, so a printed card still lists its own model when the
  // other printed ones are withheld.
  const modelsOf = (device: string) =>
    model?.kind === "options"
      ? model
          .options({ device })
          .map(({ value }) => value)
          .filter((value) => value.startsWith("print"))
      : null;
  const found = () => searchCatalogue("business card").length;
  expect([found(), modelsOf("ipadpro"), modelsOf("printcard")]).toEqual([0, [], ["printcard"]]);
  setServesStaff(true);
  expect([found(), modelsOf("ipadpro")?.length]).toEqual([6, 5]);
  setServesStaff(false);
});
