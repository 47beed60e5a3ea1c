let drawings = 0;

/**
 * Told by whoever draws what follows from more than a layer and its place, such as from what lies behind it or beyond the
 * view's edge. A picture with any such thing in it can't be moved along with the view.
 */
export const noteBoundDrawing = (): void => void drawings++;

/** Goes up with each of them. */
export const boundDrawings = (): number => drawings;
