interface InputWatch {
  scheduling?: { isInputPending?(): boolean };
}

let drawing: { isCutShort: boolean } | null = null;

/**
 * Draws, and answers whether the picture is whole. Without a graphics card some take many seconds, in which the page
 * hears nobody: when something is pressed they end early, and are to be drawn anew once the page had its turn.
 */
export function drawUnlessPressed(draw: () => void): boolean {
  const own = { isCutShort: false };
  drawing = own;
  try {
    draw();
  } finally {
    drawing = null;
  }
  return !own.isCutShort;
}

/**
 * Asked between the steps of a slow picture: whether to leave out the rest. `catchUp` waits for the steps so far,
 * where they are only noted down at first.
 */
export function isCutShort(catchUp: () => void): boolean {
  if (!drawing) return false;
  if (!drawing.isCutShort) {
    catchUp();
    drawing.isCutShort = (navigator as InputWatch).scheduling?.isInputPending?.() ?? false;
  }
  return drawing.isCutShort;
}
