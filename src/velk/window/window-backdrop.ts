/** A frosted layer behind the pages: blur in points, colour and alpha from 0 to 1. */
export interface BackdropRecipe {
  blur: number;
  red: number;
  green: number;
  blue: number;
  alpha: number;
}

export const MACOS_BACKDROP: BackdropRecipe = { blur: 80, red: 0.07, green: 0.07, blue: 0.07, alpha: 0.9 };
export const MACOS_BACKDROP_LIGHT: BackdropRecipe = {
  blur: 80,
  red: 0.98,
  green: 0.98,
  blue: 0.98,
  alpha: 0.82,
};

const RETRY_MS = 100;
const RETRIES = 10;

/** The native addon's operation; false while the layer cannot be put in place yet. */
export type SetBackdrop = (
  window: unknown,
  blur: number,
  red: number,
  green: number,
  blue: number,
  alpha: number,
) => boolean;

/** Answers the function that puts the present recipe onto the window. Without the addon it does nothing. */
export function createBackdropApplier<Window extends { gone: boolean; visible: boolean }>(
  getWindow: () => Window | null,
  setBackdrop: SetBackdrop | null,
  warn: (message: string) => void = console.warn,
  recipe: () => BackdropRecipe = () => MACOS_BACKDROP,
): () => void {
  let waiting: NodeJS.Timeout | undefined;
  return () => {
    clearTimeout(waiting);
    const window = getWindow();
    if (!setBackdrop || !window || window.gone || !window.visible) return;
    const { blur, red, green, blue, alpha } = recipe();
    const attempt = (retries: number) => {
      if (window.gone || !window.visible || getWindow() !== window) return;
      if (setBackdrop(window, blur, red, green, blue, alpha)) return;
      if (retries) waiting = setTimeout(attempt, RETRY_MS, retries - 1);
      else warn("[desktop] Native backdrop layer unavailable; keeping the macOS system material.");
    };
    attempt(RETRIES);
  };
}
