let drawings = 0;

/**
 * Told by whoever draws what follows from more than a layer and its place, such as from what lies behind it or beyond the
 * view's edge. A picture with any such thing in it can't be moved along with the view.
 */
export const noteBoundDrawing = (): void => void drawings++;

/** Goes up with each of them. */
export const boundDrawings = (): number => drawings;

let readings = 0;

/** Told by whoever draws with what has been drawn around a layer so far. */
export const noteBackdropReading = (): void => void readings++;

/** Goes up with each of them. */
export const backdropReadings = (): number => readings;
