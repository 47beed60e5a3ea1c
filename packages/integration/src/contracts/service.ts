/** Below these a page's own origin answers through the service program; every other path is a page or one of its files. */
const PLACES = [
  ...(["v1", "backend", "api", "analytics", "template-service", "template-media"] as const),
  ...(["stock-service", "releases", "orvel/api"] as const),
] as const;
export type ServicePath = `/${(typeof PLACES)[number]}/${string}` | "/__sign";
export const SERVICE_PATH = RegExp(`^/(${PLACES.join("|")})/|^/__sign$`);

export const isServicePath = (path: string): boolean => SERVICE_PATH.test(path);

/** What pages learn about the service before anybody signs in. Where none is, or an older one, much of it is missing. */
export interface ServiceStatus {
  configured: boolean;
  /** Names of the other accounts by which people can sign in. */
  providers: readonly string[];
  /** Whether mails leave the service. */
  mails: boolean;
  /** Whether somebody can write down what is said. */
  transcribes: boolean;
  /** Whether somebody can answer questions about films and sounds. */
  analyses: boolean;
  /** For each, the models that a maker elsewhere has, null for all of them; or null where Velk itself makes it. */
  makers: Readonly<Record<"pictures" | "films" | "speech", { models: readonly string[] | null } | null>>;
}

/** Goes with every page and its files, whichever program serves them. */
export const PAGE_HEADERS = {
  // Shared memory and precise timers need an isolated page.
  "Cross-Origin-Opener-Policy": "same-origin",
  "Cross-Origin-Embedder-Policy": "credentialless",
  "Cross-Origin-Resource-Policy": "same-origin",
  // In a frame of somebody else's page, clicks meant for that one would land here.
  "Content-Security-Policy": "frame-ancestors 'none'",
  // The address may hold the secret of a mailed link.
  "Referrer-Policy": "same-origin",
};
