/** Names of people at other networks. */
export type SocialNetwork = "instagram" | "x" | "threads" | "linkedin";

/** Their domains, the present one first, and what stands before a name in an address. */
const SOCIAL_NETWORKS: Record<SocialNetwork, { domains: string[]; path: string; www?: string }> = {
  instagram: { domains: ["instagram.com"], path: "/" },
  x: { domains: ["x.com", "twitter.com"], path: "/" },
  threads: { domains: ["threads.net", "threads.com"], path: "/@" },
  linkedin: { domains: ["linkedin.com"], path: "/in/", www: "www." },
};

/** Pages of others than people have a place of their own there, which belongs to the name. */
const isPlace = (piece: string | undefined) => /^(company|school|showcase)$/i.test(piece ?? "");

const pathOf = (name: string, network: SocialNetwork) =>
  network === "linkedin" && isPlace(name.split("/")[0]) ? "/" : SOCIAL_NETWORKS[network].path;

/** What stands before the field, so that a name is enough. */
export const socialInputPrefix = (network: SocialNetwork, name = ""): string =>
  SOCIAL_NETWORKS[network].domains[0] + pathOf(name, network);

/** What stands in addresses in the place of a name: nothing follows that tells whose it is, or the name does. */
const NO_NAMES: Partial<Record<SocialNetwork, { nameless: RegExp; before?: RegExp }>> = {
  instagram: { nameless: /^(p|reels?|tv|explore)$/i, before: /^stories$/i },
  linkedin: { nameless: /^(pub|posts|feed|jobs)$/i },
};

function pathOfProfile(text: string, network: SocialNetwork): string {
  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`;
  if (!URL.canParse(whole)) return text;
  const { hostname, pathname } = new URL(whole);
  const isKnown = SOCIAL_NETWORKS[network].domains.some((domain) => `.${hostname}`.endsWith(`.${domain}`));
  return isKnown ? pathname : text.replace(/^[a-z][a-z\d+.-]*:\/\/[^/]*/i, "");
}

/**
 * The bare name of whatever somebody typed or pasted: a name, with or without "@", or an address of the profile or of
 * something in it. A name stays as it is.
 */
export function normalizeSocialHandle(text: string, network: SocialNetwork): string {
  const pieces = pathOfProfile(text.trim(), network)
    .replace(/[?#].*$/s, "")
    .replace(/\s/g, "")
    .split("/")
    .filter(Boolean);
  const { nameless, before } = NO_NAMES[network] ?? {};
  if (pieces.length > 1 && nameless?.test(pieces[0]!)) return "";
  if (pieces.length > 1 && before?.test(pieces[0]!)) pieces.shift();
  if (network !== "linkedin") return (pieces[0] ?? "").replace(/^@+/, "").slice(0, 120);
  if (isPlace(pieces[0])) return pieces.slice(0, 2).join("/").slice(0, 120);
  return ((/^in$/i.test(pieces[0] ?? "") ? pieces[1] : pieces[0]) ?? "").slice(0, 120);
}

export function canonicalSocialUrl(text: string, network: SocialNetwork): string {
  const { domains, www = "" } = SOCIAL_NETWORKS[network];
  const name = normalizeSocialHandle(text, network);
  return name && `https://${www}${domains[0]}${pathOf(name, network)}${name}`;
}
