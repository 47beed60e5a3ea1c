/** A whole number that follows from a text. */
export function textHash(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) {
    hash = Math.imul(hash ^ text.charCodeAt(at), 16777619) >>> 0;
  }
  return hash;
}

/** Under this key a browser keeps something for one of the people who use it. */
export const userScopedStorageKey = (prefix: string, memberId: string | null | undefined): string =>
  prefix + textHash(memberId?.trim() || "anonymous").toString(36);
