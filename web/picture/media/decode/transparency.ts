const maybeTransparent = new WeakSet<object>();

/** Notes that a picture may carry transparency, for drawing code that must treat it apart. */
export function markMayHaveAlpha(picture: object): void {
  maybeTransparent.add(picture);
}

export const mayHaveAlpha = (picture: object): boolean => maybeTransparent.has(picture);
