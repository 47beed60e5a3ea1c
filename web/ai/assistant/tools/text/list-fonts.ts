/*
 * Answers which font families an assistant can choose, in three groups: used in the project,
 * bundled, and Google's. One search text filters all three, while the category narrows only the
 * last two. Only Google's list is cut to a page; its count is taken before the cut, so the
 * assistant can tell that there is more.
 */
import { BUILT_IN_FONTS, FONT_CATEGORIES, type FontCategory, loadGoogleFontCatalog } from "@document/fonts";
import { searchForm } from "@ground/basics";
import {
  optionalNumberArg,
  optionalStringArg,
  taughtWords,
  type Words,
  wordArg,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";
import { fontsUsedInProject } from "./fields";

const CATEGORIES: Words<FontCategory> = FONT_CATEGORIES.map(({ id }) => [id, id] as const);
/** "100–900" for all weights between, "400 700" for single ones. */
function weightsOf(weights: readonly (string | number)[]): string {
  // Project weights are strings and may come in any order, so they are made numbers, freed of
  // duplicates and sorted.
  const all = [...new Set(weights.map(Number))].sort((a, b) => a - b);
  // A range needs three weights or more in steps of 100: 300, 400, 500 give "300–500", but 400,
  // 500 stay "400 500" and 400, 500, 700 are listed for their gap.
  const isWhole = all.length > 2 && all.every((weight, at) => !at || weight - all[at - 1]! === 100);
  return isWhole ? `${all[0]}–${all.at(-1)}` : all.join(" ");
}

/** Families for one script, such as "Noto Serif Tamil", whose Latin letters another one has, too. */
const isForScript = (family: string) => /^Noto \w+ \w| (SC|TC|HK|JP|KR)$/.test(family);

const PAGE = 100;
const MOST_POPULAR = 40;

export const listFontsTool: Tool = {
  name: "list_fonts",
  kind: "reads",
  description:
    "The fonts to choose from: families used in the project (often the brand's), those that ship with Velk (always available, also in exports), and the rest of Google Fonts, about 1,800 more, fetched when used. Without a search only the 40 most popular of those are listed; `category` with `page` browses one kind, page 0 being the 100 most popular.",
  inputSchema: objectSchema({
    search: text(),
    category: { type: "string", enum: taughtWords(CATEGORIES) },
    page: number("with category"),
  }),
  async run(world, args) {
    const search = searchForm(optionalStringArg(args.search) ?? "");
    const category = wordArg(args.category, "category", CATEGORIES);
    // Rounded and never below 0: 1.6 asks for page 2, and -1 for page 0.
    const page = Math.max(0, Math.round(optionalNumberArg(args.page) ?? 0));
    const isFound = (family: string) => searchForm(family).includes(search);
    const used = [...fontsUsedInProject(world)].filter(([family]) => isFound(family));
    const bundled = Object.entries(BUILT_IN_FONTS).filter(
      ([family, font]) => isFound(family) && (!category || font.category === category),
    );
    // If the catalogue can't be loaded, the other two groups are still answered. The sort is
    // stable: families for one script go to the end, and both halves keep the catalogue's order.
    const google = [...(await loadGoogleFontCatalog().catch(() => new Map<string, never>())).values()]
      .filter((font) => isFound(font.family) && (!category || font.category === category))
      .sort((a, b) => Number(isForScript(a.family)) - Number(isForScript(b.family)));
    // Page 2 of a category starts at 200 and ends before 300. Without a category the page is
    // ignored and the list starts at its top.
    const first = category ? page * PAGE : 0;
    const shown = google.slice(first, first + (category || search ? PAGE : MOST_POPULAR));
    return toolTextResult({
      used_in_this_project: used.map(([family, weights]) => ({
        family,
        weights: weightsOf([...weights]),
        ...(Object.hasOwn(BUILT_IN_FONTS, family) && { bundled: true }),
      })),
      bundled_count: bundled.length,
      bundled: bundled.map(([family, { weights }]) => `${family}: ${weightsOf(weights)}`),
      google_fonts_count: google.length,
      ...(category && { page, pages: Math.ceil(google.length / PAGE) }),
      google_fonts: shown.map(
        ({ family, category: kind, weights, italics }) =>
          `${family}: ${category ? "" : `${kind}, `}${weightsOf(weights)}${italics.length ? ", italic" : ""}`,
      ),
    });
  },
};
