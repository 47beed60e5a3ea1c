import { isBelow } from "@contracts/orvel-paths";

/** Where Orvel's pages stand inside the application. */
const BASES = ["/orvel", "/orvel-solid"] as const;

/** The path under which the Orvel page at an address stands; null for other pages. */
export const orvelRouteBase = (path: string): string | null =>
  BASES.find((base) => isBelow(path, base)) ?? null;
