const counts = new WeakMap<object, number>();

/** All pictures of a film come onto one canvas: tells that it shows another one now. */
export const noteShownPicture = (canvas: object): void =>
  void counts.set(canvas, (counts.get(canvas) ?? 0) + 1);

/** Differs whenever a film's canvas shows another picture; the same for whatever shows only one. */
export const shownPictureOf = (source: object): number => counts.get(source) ?? 0;
