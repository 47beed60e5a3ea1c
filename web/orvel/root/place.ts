import { type Accessor, batch, createMemo, createSignal, onCleanup, onMount } from "solid-js";
import { type ListPlace, START } from "./list-scroll";
import { type OrvelRoutes, readSegment } from "./routes";
import { createScrollHistory, type EntryValues } from "./scroll-history";

/** How a view stands in the page's address. */
export interface ViewAddress {
  path(routes: OrvelRoutes): string;
  shows(path: string, routes: OrvelRoutes, query: URLSearchParams): boolean;
  /** The query's name that leads back from a picture or profile to this view; null where its path isn't enough for that. */
  carry: string | null;
  /** For such a view: notes in a picture's address what the picture was opened from. */
  cover?(url: URL, routes: OrvelRoutes, viewerId: string): void;
  /** Turns such an address back into the view's own; false when it comes from elsewhere. */
  uncover?(url: URL, routes: OrvelRoutes): boolean;
}

/** How an entry of the history stands. */
export interface Places {
  /** The wall, also while something covers it. */
  feed?: ListPlace;
  /** What covers it. */
  page?: ListPlace;
  /** The view below the pictures that were opened from it. */
  view?: ListPlace;
}

export interface OrvelPlace {
  readonly url: Accessor<URL>;
  /** The picture whose page is shown. */
  readonly mediaId: Accessor<string | null>;
  /** What the present entry of the history holds. */
  state(): EntryValues;
  /** Where the person has left a part of it. */
  kept(part: keyof Places): ListPlace;
  /** The address of a picture above the present view, or of the view itself. */
  mediaHref(id: string | null): string;
  /** Goes somewhere else in Orvel, from its start on unless places are told; each call writes one entry. */
  navigateOrvel(
    url: string,
    places?: Places,
    /** `own` belongs to the new entry alone. */
    options?: { replace?: boolean; carry?: boolean; own?: EntryValues },
  ): void;
  /** Somebody else has led the page to another of Orvel's addresses. */
  follow(): void;
  /** Notes how the entry stands; it is written there once scrolling rests. */
  record(places: Places): void;
  /** The same at once. */
  remember(places: Places): void;
  /** Notes in this entry, and in those that follow, in which order a list was seen. */
  order(list: "wallSeed" | "feedStart", value: unknown): void;
}

const REST_MS = 150;
/** Of all entries that this page has seen, also while Orvel is closed. */
const snapshots = new Map<string, EntryValues>();

/** Places as an entry holds them: "feedTop" and "feedTiles". */
const written = (places: Places): EntryValues =>
  Object.fromEntries(
    Object.entries(places).flatMap(([part, { top, tiles }]) => [
      [`${part}Top`, top],
      [`${part}Tiles`, tiles],
    ]),
  );

const hrefOf = ({ pathname, search }: URL) => pathname + search;

/** Keeps what Orvel shows in the page's address, so that it can be reloaded, shared and left with the browser's keys. */
export function createOrvelPlace(
  routes: OrvelRoutes,
  views: readonly ViewAddress[],
  {
    viewerId,
    onReturn,
    onNavigate,
  }: {
    viewerId(): string;
    /** The person went back or forward. */
    onReturn(): void;
    /** For whoever else reads the page's address. */
    onNavigate?: (() => void) | undefined;
  },
): OrvelPlace {
  // Entries of another page load, which are still there, have other ids.
  const entries = createScrollHistory(history, `orvel-${crypto.randomUUID()}`, snapshots);
  const read = () => new URL(location.href);
  const [url, setUrl] = createSignal(read(), { equals: (a, b) => a.href === b.href });
  const state = (): EntryValues => (history.state as EntryValues | null) ?? {};
  let isTelling = false;

  /** Keeps on the way which views lie below. */
  function carryOn(target: URL, isCarrying: boolean): void {
    const now = url();
    for (const { carry, shows } of views) {
      if (!carry) continue;
      const isBelow = shows(now.pathname, routes, now.searchParams) || now.searchParams.get(carry) === "1";
      if (isCarrying && isBelow && !shows(target.pathname, routes, target.searchParams))
        target.searchParams.set(carry, "1");
      else target.searchParams.delete(carry);
    }
  }

  let rest: ReturnType<typeof setTimeout> | undefined;
  const orders: EntryValues = {};
  const valuesOf = (places: Places): EntryValues => ({ ...written(places), ...orders });

  const isHere = () => location.pathname === routes.base || location.pathname.startsWith(`${routes.base}/`);
  /** What the address of a picture says of the view that it was opened from. */
  const below = createMemo(() => {
    const target = new URL(url());
    const shown = views.find(({ shows }) => shows(target.pathname, routes, target.searchParams));
    shown?.cover?.(target, routes, viewerId());
    target.pathname = routes.media("-");
    carryOn(target, true);
    return target.search;
  });

  const returned = () => {
    clearTimeout(rest);
    if (isTelling || !isHere()) return;
    entries.enter();
    batch(() => {
      setUrl(read());
      onReturn();
    });
  };
  onMount(() => {
    const before = history.scrollRestoration;
    history.scrollRestoration = "manual";
    entries.enter();
    addEventListener("popstate", returned);
    onCleanup(() => {
      clearTimeout(rest);
      entries.write();
      removeEventListener("popstate", returned);
      history.scrollRestoration = before;
    });
  });

  return {
    url,
    mediaId: createMemo(() => readSegment(routes.match.media, url().pathname)),
    state,
    kept(part) {
      const { [`${part}Top`]: top, [`${part}Tiles`]: tiles } = state();
      return { top: Number(top) || 0, tiles: Array.isArray(tiles) ? tiles : undefined };
    },
    mediaHref(id) {
      if (id) return routes.media(id) + below();
      const target = new URL(url());
      const carried = views.find(({ carry }) => carry && target.searchParams.get(carry) === "1");
      target.pathname = carried?.path(routes) ?? routes.home();
      views.find(({ uncover }) => uncover?.(target, routes));
      carryOn(target, true);
      return hrefOf(target);
    },
    navigateOrvel(address, places = {}, { replace = false, carry = true, own = {} } = {}) {
      const target = new URL(address, url());
      carryOn(target, carry);
      clearTimeout(rest);
      const values = valuesOf({ feed: START, page: START, ...places });
      // A view that is opened from its start begins anew.
      if (!carry) values.feedStart ??= null;
      // "Back" would seem dead after a second press on the link of where somebody is.
      const isHere = hrefOf(target) === hrefOf(url());
      entries.navigate({ orvelImageSlice: true, ...own, ...values }, hrefOf(target), replace || isHere);
      setUrl(read());
      isTelling = true;
      try {
        onNavigate?.();
      } finally {
        isTelling = false;
      }
    },
    follow() {
      if (hrefOf(read()) !== hrefOf(url())) returned();
    },
    record(places) {
      entries.record(valuesOf(places));
      clearTimeout(rest);
      rest = setTimeout(entries.write, REST_MS, { orvelImageSlice: true });
    },
    remember(places) {
      clearTimeout(rest);
      entries.remember(valuesOf(places));
    },
    order(list, value) {
      orders[list] = value;
      entries.note({ [list]: value });
    },
  };
}
