const maybeTransparent = new WeakSet<object>();

/** Notes that a picture may carry transparency, for drawing code that must treat it apart. */
export function markMaybeTransparent(picture: object): void {
  maybeTransparent.add(picture);
}

export const isMaybeTransparent = (picture: object): boolean => maybeTransparent.has(picture);
