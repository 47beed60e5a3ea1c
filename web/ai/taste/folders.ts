/*
 * Turns the name of a folder into tags for the pictures in it: subjects as “discipline”, roles as
 * “attribute”. A name found in the table of exact names takes its tags from there; otherwise
 * patterns look for words in it. Subjects come before roles in the result, and a name that says
 * nothing gives no tags.
 */
import type { TasteFacet, TasteTag } from "@contracts/taste";

interface Category {
  subject: string;
  roles: readonly string[];
}

const category = (subject: string, ...roles: string[]): Category => ({ subject, roles });

/** What pictures from a folder of exactly this name are. */
const TASTE_FOLDER_CATEGORIES: Readonly<Record<string, Category>> = {
  layouts: category("layout", "design"),
  "colour palette": category("colour", "design"),
  "business cards": category("stationery", "design"),
  packaging: category("packaging", "design"),
  guidelines: category("guidelines", "design"),
  logos: category("logo", "design"),
  peripherals: category("peripherals", "design"),
  "social media layouts": category("social", "design"),
  "logo presentation": category("logo", "presentation"),
  "typography presentation": category("typography", "presentation"),
  "colour palette presentation": category("colour", "presentation"),
  "social media presentation": category("social", "presentation"),
  "ways to present posters": category("poster", "presentation"),
  "icon presentation": category("icon", "presentation"),
  "brand reels": category("visual-system", "presentation", "motion"),
  "flexible system": category("visual-system", "presentation", "motion"),
  "brand overview": category("visual-system", "presentation", "motion"),
  "type animations": category("typography", "motion"),
  "path visualization": category("typography", "motion"),
};

/**
 * The patterns expect lower case. Their order counts: when more subjects match than are kept, the
 * upper ones win.
 */
const SUBJECT_WORDS: readonly (readonly [RegExp, string])[] = [
  [/logo|mark|monogram/, "logo"],
  [/\bicons?\b/, "icon"],
  [/typo|type|font|letter/, "typography"],
  [/colou?r|palette/, "colour"],
  [/layout|grid|editorial/, "layout"],
  [/social|instagram|story|stories|\bposts?\b/, "social"],
  [/poster/, "poster"],
  [/packag/, "packaging"],
  [/peripheral|business card|stationery|letterhead|merch/, "peripherals"],
  [/guideline/, "guidelines"],
  [/system|identity|brand/, "visual-system"],
  [/illustrat/, "illustration"],
  [/\bui\b|interface|app|website/, "ui"],
  [/device/, "device"],
];
/**
 * “reel” stands in both patterns, so a folder of reels gets both roles.
 */
const ROLE_WORDS: readonly (readonly [RegExp, string])[] = [
  [/present|showcase|mockup|reel|case stud/, "presentation"],
  [/anim|motion|reel|visuali[sz]|video|kinetic/, "motion"],
];
/**
 * “Logo and icon grid” matches logo, icon and layout, and keeps the first two.
 */
const MOST_SUBJECTS = 2;

const matches = (words: typeof SUBJECT_WORDS, name: string) =>
  words.filter(([pattern]) => pattern.test(name)).map(([, slug]) => slug);

/**
 * Marks a tag as set by a person, which is why it carries no confidence.
 */
export const humanTag = (facet: TasteFacet, slug: string): TasteTag => ({
  facet,
  slug,
  source: "human",
  confidence: null,
});

/** The tags that the name of a folder gives to what lies in it. */
export function facetsFromFolderName(folder: string | null): TasteTag[] {
  const name = (folder ?? "").trim().toLowerCase();
  // Looks at own keys only; a folder named “constructor” would otherwise find what every object
  // inherits.
  const known = Object.hasOwn(TASTE_FOLDER_CATEGORIES, name) ? TASTE_FOLDER_CATEGORIES[name] : undefined;
  const subjects = known ? [known.subject] : matches(SUBJECT_WORDS, name).slice(0, MOST_SUBJECTS);
  const said = known?.roles ?? matches(ROLE_WORDS, name);
  // A subject without a role counts as design: “Instagram stories” gives social and design, while
  // “Poster animations” gives poster and motion. Without a subject nothing is added, so “Holiday
  // 2024” stays without tags.
  const roles = said.length || !subjects.length ? said : ["design"];
  return [
    ...subjects.map((slug) => humanTag("discipline", slug)),
    ...roles.map((slug) => humanTag("attribute", slug)),
  ];
}
