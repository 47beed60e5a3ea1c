// What is known of all templates before any of them is loaded: the start page shows them without the editor's parts.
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
}

export interface ListedShelf {
  name: string;
  kind: TemplateKind;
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
const LISTING = (shelves as readonly ListedShelf[]).map(
  ({ name: collection, kind, isForStaff, templates }) => ({
    isForStaff,
    templates: templates.map((template): FeaturedTemplate => ({ ...template, kind, collection })),
  }),
);

const byKey = new Map(
  LISTING.flatMap(({ templates }) => templates.map((template) => [template.key, template])),
);
const newest = Math.max(1, ...[...byKey.values()].map(({ edition = 1 }) => edition));

const BROWSABLE = LISTING.flatMap(({ isForStaff, templates }) => (isForStaff ? [] : templates));

/** All that everybody is offered, in the catalogue's order. */
export const browsableTemplates = (): readonly FeaturedTemplate[] => BROWSABLE;

export const featuredTemplateBySlug = (key: string | null): FeaturedTemplate | null =>
  byKey.get(key ?? "") ?? null;

/** The templates of its collection, itself among them. */
export const collectionSiblings = ({ collection }: FeaturedTemplate): readonly FeaturedTemplate[] =>
  BROWSABLE.filter((other) => other.collection === collection);

export const hasPicture = (key: string): boolean => byKey.has(key);

export const templatePicture = (key: string): string => `/velk/templates/${key.replace("/", "-")}.webp`;

/** Width by height. */
export const templateTileRatio = ({ ratio = 3 / 4 }: ListedTemplate): number => ratio;

/** Higher for what came later. */
export const templateNewness = (key: string): number => byKey.get(key)?.edition ?? 1;

/** Whether it came with the last edition of the catalogue. */
export const isNewTemplate = (key: string): boolean => newest > 1 && templateNewness(key) === newest;
