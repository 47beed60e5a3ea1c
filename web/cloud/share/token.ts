/** What stands after "/view/" in the link to a shared project. */
export const isShareToken = (text: unknown): text is string =>
  typeof text === "string" && /^[\w-]{43}$/.test(text);

/** The link by which this page shows somebody else's project; null on all other pages. */
export function activeShareToken(): string | null {
  const [, token] = /^\/view\/([^/]+)$/.exec(location.pathname) ?? [];
  return isShareToken(token) ? token : null;
}
