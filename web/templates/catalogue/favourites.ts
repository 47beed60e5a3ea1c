import { createSettingSignal, pageSettings } from "@engine/settings";
import type { Signal } from "solid-js";

interface Favourites {
  /** The newest first. */
  slugs: string[];
  /** Changes that the person's account doesn't know of yet. */
  pending: { slug: string; on: boolean }[];
}

const LONGEST_LOG = 300;

const isText = (value: unknown): value is string => typeof value === "string";

const read = ({ slugs, pending }: Partial<Favourites>): Favourites => ({
  slugs: Array.isArray(slugs) ? slugs.filter(isText) : [],
  pending: Array.isArray(pending) ? pending.filter((change) => isText(change?.slug)) : [],
});

// The settings open with the first question: the module also loads where a page has none.
let signal: Signal<Favourites> | undefined;
const favourites = () =>
  (signal ??= createSettingSignal(
    pageSettings().define<Favourites>("favouriteTemplates", { slugs: [], pending: [] }, (stored) =>
      read(stored ?? {}),
    ),
  ));

/** The templates that the person likes, the newest first. Reactive. */
export const favouriteTemplates = (): readonly string[] => favourites()[0]().slugs;

export const isFavouriteTemplate = (slug: string): boolean => favouriteTemplates().includes(slug);

/** Answers whether it is a favourite now. */
export function toggleFavouriteTemplate(slug: string): boolean {
  const [, setState] = favourites();
  const on = !isFavouriteTemplate(slug);
  setState(({ slugs, pending }) => {
    const others = slugs.filter((other) => other !== slug);
    return {
      slugs: on ? [slug, ...others] : others,
      pending: [...pending, { slug, on }].slice(-LONGEST_LOG),
    };
  });
  return on;
}
