import type { OrvelRoot } from "./context";
import type { ViewAddress } from "./place";
import { type ProfileRoute, parseProfileRoute } from "./profile-route";
import type { OrvelRoutes } from "./routes";

/** What an address says of other views. */
const OTHERS = "q color type source owner id boardId boardSlug publicOnly profileId profileTab".split(" ");

export interface ProfileAddress extends ProfileRoute {
  /** The board that is shown; without one the whole library. */
  board?: string | undefined;
}

/** The address of a profile, with a path of its own also for a link that is of no use. */
export function profileHref(routes: OrvelRoutes, { identifier, tab, board }: ProfileAddress): string {
  const path = identifier === "" ? `${routes.profile()}/~` : routes.profile(identifier ?? undefined);
  const query = new URLSearchParams({ tab, ...(board && tab === "boards" && { board }) });
  return `${path}?${query}`;
}

/** Goes to a profile. */
export function openProfile(
  { place, routes }: Pick<OrvelRoot, "place" | "routes">,
  address: ProfileAddress,
  { replace = false }: { replace?: boolean } = {},
): void {
  const url = new URL(place.url());
  for (const name of [...OTHERS, "tab", "board"]) url.searchParams.delete(name);
  const target = new URL(profileHref(routes, address), url);
  for (const [name, value] of url.searchParams) target.searchParams.set(name, value);
  place.navigateOrvel(target.pathname + target.search, {}, { replace });
}

/** How profiles stand in the address, also below a picture that was opened from one. */
export const profileAddress: ViewAddress = {
  path: (routes) => routes.profile(),
  shows: (path, routes) => routes.match.profileAny.test(path),
  carry: null,
  cover(url, routes, viewerId) {
    const route = parseProfileRoute(url, routes);
    url.searchParams.delete("tab");
    url.searchParams.set("profileId", route?.identifier ?? viewerId);
    url.searchParams.set("profileTab", route?.tab ?? "boards");
  },
  uncover(url, routes) {
    const { searchParams } = url;
    const identifier = searchParams.get("profileId");
    if (identifier === null || searchParams.has("boardId")) return false;
    url.pathname = routes.profile(identifier);
    searchParams.set("tab", searchParams.get("profileTab") ?? "boards");
    searchParams.delete("profileId");
    searchParams.delete("profileTab");
    return true;
  },
};
