// What is known of all templates before any of them is loaded: the start page shows them without the editor's parts.
import { stillAddress } from "../registry/family";
import { type ArrivedPreset, arrivedTemplates, layArrivals } from "./arrivals";
import shelves from "./listing.json";

export type TemplateKind = "Motion template" | "Mockup" | "Typography";

export interface ListedTemplate {
  key: string;
  name: string;
  /** Width by height of its picture, where it isn't that of most. */
  ratio?: number;
  /** Nothing moves in it. */
  isStill?: boolean;
  /** The edition of the catalogue that brought it; missing for the first. */
  edition?: number;
  /** What an administrator added without a release. */
  arrived?: ArrivedPreset;
}

export interface ListedShelf {
  name: string;
  kind: TemplateKind;
  /** Ids of the families that have templates on it. */
  families: readonly string[];
  /** Only administrators are offered its templates. */
  isForStaff?: boolean;
  templates: readonly ListedTemplate[];
}

/** A template with what it belongs to. */
export interface FeaturedTemplate extends ListedTemplate {
  kind: TemplateKind;
  collection: string;
}

/** All templates that have a picture, as `scripts/template-pictures.mjs` wrote them down. */
const LISTING = (shelves as readonly ListedShelf[]).map((shelf) => ({
  ...shelf,
  templates: shelf.templates.map(
    (template): FeaturedTemplate => ({ ...template, kind: shelf.kind, collection: shelf.name }),
  ),
}));
/** The edition that brought each of them. */
const PICTURED = new Map(
  LISTING.flatMap(({ templates }) => templates.map(({ key, edition = 1 }) => [key, edition])),
);
const newest = Math.max(1, ...PICTURED.values());

function listArrived(arrived: ArrivedPreset): FeaturedTemplate {
  const { name: collection, kind } = LISTING.find(({ name }) => name === arrived.shelf)!;
  // What came without a release is newer than all that came with one.
  const edition = PICTURED.get(arrived.slug) ?? newest + 1;
  return { key: arrived.slug, name: arrived.name, kind, collection, edition, arrived };
}

function listAll() {
  const all = layArrivals(LISTING, listArrived);
  // Drafts are worked on in the editor. Here administrators see what everybody does.
  const forAll = layArrivals(LISTING, (arrived) => (arrived.isDraft ? null : listArrived(arrived)));
  return {
    of: arrivedTemplates(),
    byKey: new Map(all.flat().map((template) => [template.key, template])),
    browsable: forAll.flatMap((templates, at) => (LISTING[at]!.isForStaff ? [] : templates)),
  };
}
let listed = listAll();
const now = () => (listed.of === arrivedTemplates() ? listed : (listed = listAll()));

/** All that everybody is offered, in the catalogue's order. Reactive, like all that tells of templates here. */
export const browsableTemplates = (): readonly FeaturedTemplate[] => now().browsable;

export const featuredTemplateBySlug = (key: string | null): FeaturedTemplate | null =>
  now().byKey.get(key ?? "") ?? null;

/** The templates of its collection, itself among them. */
export const collectionSiblings = ({ collection }: FeaturedTemplate): readonly FeaturedTemplate[] =>
  browsableTemplates().filter((other) => other.collection === collection);

/** The address of its picture; null where none was made. */
export function templatePicture({ key, arrived }: Pick<ListedTemplate, "key" | "arrived">): string | null {
  if (arrived) return arrived.poster ?? null;
  return PICTURED.has(key) ? stillAddress(key) : null;
}

/** Width by height. */
export const templateTileRatio = ({ ratio = 3 / 4 }: ListedTemplate): number => ratio;

/** Higher for what came later. */
export const templateNewness = (key: string): number => now().byKey.get(key)?.edition ?? 1;

/** Whether it came with the last edition of the catalogue, or since. */
export const isNewTemplate = (key: string): boolean => templateNewness(key) >= Math.max(2, newest);
