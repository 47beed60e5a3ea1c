/*
 * Derives the application's paths and the patterns that recognise them from one base, so that
 * links and address reading agree. A path's variable part is percent-encoded on the way out and
 * decoded again by readSegment.
 */
import { ORVEL_WEB_PATH_PREFIX } from "@contracts/orvel";

/**
 * Lower-case segments with no slash at the end: "/a-b/c" passes, "/a/" and "/a--b" fail. Nothing
 * in such a base is special in a regular expression, which lets pattern() insert it unescaped.
 */
const BASE = /^(?:\/[a-z\d]+(?:-[a-z\d]+)*)+$/;

/** Every path of the application that stands at `base`. */
export function createOrvelRoutes(base: string) {
  if (!BASE.test(base) || base.startsWith(`${ORVEL_WEB_PATH_PREFIX}/`)) {
    throw new Error("Invalid Orvel route base");
  }
  const at = (name: string, part?: string) => `${base}/${name}${part ? `/${encodeURIComponent(part)}` : ""}`;
  const pattern = (rest: string) => new RegExp(`^${base}${rest}`);
  return {
    base,
    home: () => base,
    media: (id: string) => at("media", id),
    boards: () => at("boards"),
    board: (slug: string) => at("boards", slug),
    feed: () => at("feed"),
    space: () => at("space"),
    search: () => at("search"),
    profile: (identifier?: string) => at("profile", identifier),
    match: {
      media: pattern("/media/([^/]+)$"),
      mediaPrefix: pattern("/media/"),
      board: pattern("/boards/([^/]+)$"),
      feed: pattern("/feed/?$"),
      space: pattern("/space/?$"),
      search: pattern("/search/?$"),
      profileOwn: pattern("/profile/?$"),
      profileOne: pattern("/profile/([^/]+)/?$"),
      profilePrefix: pattern("/profile/"),
      profileAny: pattern("/profile(?:/|$)"),
    },
  };
}
export type OrvelRoutes = ReturnType<typeof createOrvelRoutes>;

/** The part of a path that a pattern names, or null when it isn't there or can't be read. */
export function readSegment(pattern: RegExp, path: string): string | null {
  const [, part] = pattern.exec(path) ?? [];
  try {
    return part ? decodeURIComponent(part) : null;
  } catch {
    // Malformed escapes such as "%zz" make decodeURIComponent throw.
    return null;
  }
}
