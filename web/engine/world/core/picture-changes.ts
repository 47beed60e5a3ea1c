/**
 * An untouched editor draws its picture again only after something that may show in it. Changed components
 * count by themselves. What else changes a picture on its own (a decoded film frame, a loaded font, a blinking
 * caret) tells so here.
 */

let changes = 0;

export const notePictureChange = (): void => {
  changes++;
};

/** Goes up with each change. */
export const pictureChanges = (): number => changes;
