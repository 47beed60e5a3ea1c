/*
 * Runs each typed text through normalizing to a name, building the address from that name, and
 * normalizing the address again, per network.
 */
import { expect, it } from "vitest";
import { canonicalSocialUrl, normalizeSocialHandle, type SocialNetwork } from "./social";

// A bare "stories" is itself a name, but in instagram.com/stories/jane/123 the name is the part
// after it. Links that name no profile, such as a post's, give an empty name and an empty address.
it.each<[SocialNetwork, typed: string, name: string, address: string]>([
  ["instagram", " @ada ", "ada", "https://instagram.com/ada"],
  ["x", "twitter.com/ada/status/1?s=20", "ada", "https://x.com/ada"],
  ["x", "https://mobile.twitter.com/ada", "ada", "https://x.com/ada"],
  ["threads", "https://www.threads.com/@ada", "ada", "https://threads.net/@ada"],
  ["linkedin", "https://de.linkedin.com/in/ada-l/details", "ada-l", "https://www.linkedin.com/in/ada-l"],
  [
    "linkedin",
    "https://www.linkedin.com/company/acme/about/",
    "company/acme",
    "https://www.linkedin.com/company/acme",
  ],
  ["linkedin", "in/ada-l", "ada-l", "https://www.linkedin.com/in/ada-l"],
  ["instagram", "instagram.com/stories/jane/123", "jane", "https://instagram.com/jane"],
  ["instagram", "https://www.instagram.com/p/C1a2b3/", "", ""],
  ["instagram", "stories", "stories", "https://instagram.com/stories"],
  ["linkedin", "linkedin.com/pub/jane-doe/5/1/2", "", ""],
  ["x", "  ", "", ""],
])("finds the profile at %s in %s", (network, typed, name, address) => {
  expect(normalizeSocialHandle(typed, network)).toBe(name);
  // It is taken once as the field is left, and again as it is saved.
  expect(canonicalSocialUrl(name, network)).toBe(address);
  // The address must lead back to the same name, so "company/acme" has to keep its prefix or it
  // would turn into a person's /in/ address.
  expect(normalizeSocialHandle(address, network)).toBe(name);
});
