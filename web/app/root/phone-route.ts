import { isFeatureOff } from "@ground/settings";

export type PhoneRouteClass = "fits" | "studio" | "recorder" | "blocked";

const PHONE_FIT_PATHS = [
  "/",
  "/home",
  "/stock",
  "/auth/callback",
  "/reset-password/confirm",
  "/confirm-email",
];
const PHONE_STUDIO_PATHS = [
  "/studio",
  "/projects",
  "/projects/team",
  "/templates",
  "/library",
  "/production",
];

/** What a phone shows in a route's place. */
export function phoneRouteClass(path: string, orvelFits: boolean): PhoneRouteClass {
  const plain = path.replace(/\/+$/, "") || "/";
  if (PHONE_FIT_PATHS.includes(plain)) return "fits";
  if (PHONE_STUDIO_PATHS.includes(plain)) return "studio";
  if (plain === "/record" && !isFeatureOff("home.launcher-recorder")) return "recorder";
  if (/^\/orvel(-entry|-solid)?(\/|$)/.test(plain)) return orvelFits ? "fits" : "blocked";
  // Other addresses lead to no page, and the one that says so fits everywhere.
  return plain === "/taste" ? "blocked" : "fits";
}
