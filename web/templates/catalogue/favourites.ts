import { createSettingSignal, pageSettings } from "@engine/settings";
import type { Signal } from "solid-js";

interface Favourites {
  /** The newest first. */
  keys: string[];
  /** Changes that the person's account doesn't know of yet. */
  pending: { key: string; on: boolean }[];
}

const LONGEST_LOG = 300;

const isText = (value: unknown): value is string => typeof value === "string";

const read = ({ keys, pending }: Partial<Favourites>): Favourites => ({
  keys: Array.isArray(keys) ? keys.filter(isText) : [],
  pending: Array.isArray(pending) ? pending.filter((change) => isText(change?.key)) : [],
});

// The settings open with the first question: the module also loads where a page has none.
let signal: Signal<Favourites> | undefined;
const favourites = () =>
  (signal ??= createSettingSignal(
    pageSettings().define<Favourites>("favouriteTemplates", { keys: [], pending: [] }, (stored) =>
      read(stored ?? {}),
    ),
  ));

/** The templates that the person likes, the newest first. Reactive. */
export const favouriteTemplates = (): readonly string[] => favourites()[0]().keys;

export const isFavouriteTemplate = (key: string): boolean => favouriteTemplates().includes(key);

/** Answers whether it is a favourite now. */
export function toggleFavouriteTemplate(key: string): boolean {
  const [, setState] = favourites();
  const on = !isFavouriteTemplate(key);
  setState(({ keys, pending }) => {
    const others = keys.filter((other) => other !== key);
    return {
      keys: on ? [key, ...others] : others,
      pending: [...pending, { key, on }].slice(-LONGEST_LOG),
    };
  });
  return on;
}
