import { version } from "../../../package.json";

const given = import.meta.env as Record<string, string | undefined>;
const optional = (name: string): string | null => given[name]?.trim() || null;

/** What this build is, as it was told when it was made. */
export const BUILD = {
  version,
  /** A short commit id, or "unknown". */
  commit: optional("VITE_BUILD_COMMIT") ?? "unknown",
  /** ISO time. */
  time: optional("VITE_BUILD_TIME"),
} as const;

/** Who the application is to people. A page that isn't set has no link anywhere. */
export const APP_IDENTITY = {
  name: "Velk",
  /** Of links that open the desktop application. */
  scheme: "velk",
  /** What the product is; by default the pages' own start. */
  homePage: optional("VITE_HOME_PAGE"),
  downloadPage: optional("VITE_DOWNLOAD_PAGE"),
  updatesPage: optional("VITE_UPDATES_PAGE"),
  supportAddress: optional("VITE_SUPPORT_ADDRESS"),
  privacyPage: optional("VITE_PRIVACY_PAGE"),
  termsPage: optional("VITE_TERMS_PAGE"),
} as const;

/** The origin of the service behind the pages; without one it is the pages' own. */
export const SERVICE_ORIGIN = optional("VITE_SERVICE_ORIGIN");

/** Where the maker counts installations and what people do; null tells nobody. Errors go there, too. */
export const ANALYTICS_URL = optional("VITE_ANALYTICS_URL");

/** The domain at which people at large open the pages, and one that serves previews of them. */
export const PRODUCTION_DOMAIN = optional("VITE_PRODUCTION_DOMAIN");
export const PREVIEW_DOMAIN = optional("VITE_PREVIEW_DOMAIN");

/** Sites that only keep pictures for others, separated by blanks: nobody looks for pictures by them. */
export const IMAGE_STORES = (
  optional("VITE_IMAGE_STORES") ??
  "pinimg.com cloudfront.net amazonaws.com googleusercontent.com cdninstagram.com fbcdn.net"
)
  .toLowerCase()
  .split(/\s+/);
/** Whether Orvel takes pictures to search by. */
export const IMAGE_SEARCH_ENTRY_ENABLED = optional("VITE_IMAGE_SEARCH") === "on";
