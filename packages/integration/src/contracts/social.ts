/** Names of people at other networks. */
export type SocialNetwork = "instagram" | "x" | "threads" | "linkedin";

/** Their domains, the present one first, and what stands before a name in an address. */
const SOCIAL_NETWORKS: Record<SocialNetwork, { domains: string[]; path: string; www?: string }> = {
  instagram: { domains: ["instagram.com"], path: "/" },
  x: { domains: ["x.com", "twitter.com"], path: "/" },
  threads: { domains: ["threads.net", "threads.com"], path: "/@" },
  linkedin: { domains: ["linkedin.com"], path: "/in/", www: "www." },
};

/** What stands before the field, so that a name is enough. */
export const socialInputPrefix = (network: SocialNetwork): string =>
  SOCIAL_NETWORKS[network].domains[0] + SOCIAL_NETWORKS[network].path;

function pathOfProfile(text: string, network: SocialNetwork): string {
  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`;
  if (!URL.canParse(whole)) return text;
  const { hostname, pathname } = new URL(whole);
  return SOCIAL_NETWORKS[network].domains.includes(hostname.replace(/^www\./, "")) ? pathname : text;
}

/** The bare name of whatever somebody typed or pasted: a name, with or without "@", or an address. */
export function normalizeSocialHandle(text: string, network: SocialNetwork): string {
  const name = pathOfProfile(text.trim(), network)
    .replace(/^https?:\/\//i, "")
    .replace(/^www\./i, "")
    .replace(/^[^/]+\//, "")
    .replace(/[?#].*$/s, "")
    .replace(/^\/+|\/+$/g, "")
    .replace(/\s/g, "");
  return name.replace(network === "linkedin" ? /^in\//i : /^@+/, "").slice(0, 120);
}

export function canonicalSocialUrl(text: string, network: SocialNetwork): string {
  const { domains, path, www = "" } = SOCIAL_NETWORKS[network];
  const name = normalizeSocialHandle(text, network);
  return name && `https://${www}${domains[0]}${path}${name}`;
}
