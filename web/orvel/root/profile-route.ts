import { type OrvelRoutes, readSegment } from "./routes";

export interface ProfileRoute {
  /** An id or a name; null for one's own profile, an empty text for a link that is of no use. */
  identifier: string | null;
  tab: "boards" | "uploads";
}

const IDENTIFIER = /^@?[\w.-]{1,128}$/;
export const isProfileIdentifier = (value: unknown): value is string =>
  typeof value === "string" && IDENTIFIER.test(value);
export const normalizeProfileIdentifier = (identifier: string): string =>
  identifier.replace(/^@/, "").toLowerCase();

/** The profile that an address shows, also below an open picture. */
export function parseProfileRoute({ pathname, searchParams }: URL, routes: OrvelRoutes): ProfileRoute | null {
  const { match } = routes;
  const isOwn = match.profileOwn.test(pathname);
  const isOne = match.profileOne.test(pathname);
  const isAbove = match.media.test(pathname) && !searchParams.has("boardId") && searchParams.has("profileId");
  if (!isOwn && !isOne && !isAbove) {
    return match.profilePrefix.test(pathname) ? { identifier: "", tab: "boards" } : null;
  }
  const told = isOne ? readSegment(match.profileOne, pathname) : searchParams.get("profileId");
  const identifier = isOwn ? null : isProfileIdentifier(told) ? normalizeProfileIdentifier(told) : "";
  const tab = searchParams.get(isAbove ? "profileTab" : "tab");
  return { identifier, tab: tab === "uploads" ? "uploads" : "boards" };
}
