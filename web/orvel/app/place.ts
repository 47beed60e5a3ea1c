import { type Accessor, batch, createMemo, createSignal, onCleanup, onMount } from "solid-js";
import type { RawRecord } from "../client/compact";
import { type OrvelRoutes, readSegment } from "./routes";
import { createScrollHistory } from "./scroll-history";

/** How a view stands in the page's address. */
export interface ViewAddress {
  path(routes: OrvelRoutes): string;
  shows(path: string, routes: OrvelRoutes, query: URLSearchParams): boolean;
  /** The query's name that leads back from a picture or profile to this view, where its path is enough for that. */
  carry?: string;
  /** For a view that needs more: notes in a picture's address what the picture was opened from. */
  cover?(url: URL, routes: OrvelRoutes, viewerId: string): void;
  /** Turns such an address back into the view's own; false when it comes from elsewhere. */
  uncover?(url: URL, routes: OrvelRoutes): boolean;
}

/** How far the page and the list in it are scrolled. */
export interface ScrollPositions {
  feedTop: number;
  pageTop: number;
}

export interface OrvelPlace {
  readonly url: Accessor<URL>;
  /** The picture whose page is shown. */
  readonly mediaId: Accessor<string | null>;
  /** What an entry of the history holds. */
  state(): RawRecord;
  /** The address of a picture above the present view, or of the view itself. */
  mediaHref(id: string | null): string;
  /** Goes somewhere else in Orvel; each call writes one entry. */
  navigate(url: string, state?: RawRecord, options?: { replace?: boolean; carry?: boolean }): void;
  /** Somebody else has led the page to another of Orvel's addresses. */
  follow(): void;
  record(positions: ScrollPositions): void;
  remember(positions: ScrollPositions): void;
}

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
    /** The person went back or forward; told what the entry holds. */
    onReturn(state: RawRecord): void;
    /** For whoever else reads the page's address. */
    onNavigate?: (() => void) | undefined;
  },
): OrvelPlace {
  const entries = createScrollHistory(history, "orvel");
  const read = () => new URL(location.href);
  const [url, setUrl] = createSignal(read(), { equals: (a, b) => a.href === b.href });
  const state = (): RawRecord => (history.state as RawRecord | null) ?? {};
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

  const returned = () => {
    if (isTelling) return;
    entries.enter();
    batch(() => {
      setUrl(read());
      onReturn(state());
    });
  };
  onMount(() => {
    const before = history.scrollRestoration;
    history.scrollRestoration = "manual";
    entries.enter();
    addEventListener("popstate", returned);
    onCleanup(() => {
      removeEventListener("popstate", returned);
      history.scrollRestoration = before;
    });
  });

  return {
    url,
    mediaId: createMemo(() => readSegment(routes.match.media, url().pathname)),
    state,
    mediaHref(id) {
      const target = new URL(url());
      const below = views.filter(({ carry }) => carry && target.searchParams.get(carry) === "1");
      if (id) {
        const shown = views.find(({ shows }) => shows(target.pathname, routes, target.searchParams));
        shown?.cover?.(target, routes, viewerId());
        target.pathname = routes.media(id);
      } else {
        target.pathname = below[0]?.path(routes) ?? routes.home();
        views.find(({ uncover }) => uncover?.(target, routes));
      }
      carryOn(target, true);
      return hrefOf(target);
    },
    navigate(address, values = {}, { replace = false, carry = true } = {}) {
      const target = new URL(address, url());
      carryOn(target, carry);
      entries.navigate({ orvelImageSlice: true, ...values }, hrefOf(target), replace);
      setUrl(read());
      isTelling = true;
      try {
        onNavigate?.();
      } finally {
        isTelling = false;
      }
    },
    follow() {
      const { pathname } = location;
      const isHere = pathname === routes.base || pathname.startsWith(`${routes.base}/`);
      if (isHere && hrefOf(read()) !== hrefOf(url())) returned();
    },
    record: (positions) => entries.record({ ...positions }),
    remember: (positions) => entries.remember({ ...positions }),
  };
}
