import { isDesktopApp } from "@ground/page";
import { type Accessor, createRoot, createSignal } from "solid-js";

const PHONE = "(pointer: coarse) and (max-width: 1023px), (pointer: coarse) and (max-height: 639px)";

let isPhone: Accessor<boolean> | undefined;

/** A touch screen too small for the editor; follows turning and resizing. Never the desktop application. */
export function isPhoneBrowser(): boolean {
  if (isDesktopApp()) return false;
  isPhone ??= createRoot(() => {
    const media = matchMedia(PHONE);
    const [matches, setMatches] = createSignal(media.matches);
    media.addEventListener("change", () => setMatches(media.matches));
    return matches;
  });
  return isPhone();
}

/** Stands on a phone where a computer has the button that begins a project. */
export const USE_ON_COMPUTER = "Use this template in Studio on a computer.";
